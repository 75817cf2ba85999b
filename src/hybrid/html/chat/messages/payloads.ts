/** What a message says. Ids are texts, amounts are yuan. */

export interface TextPayload {
  kind: 'text'
  text: string
}
interface Media {
  name: string
  mediaType: string
  /** bytes */
  size: number
  preview: string
}
/** An upload of a buyer or a merchant: shown through temporary links. */
interface OssMedia extends Media {
  provider: 'ali-oss'
  objectKey: string
  width: number
  height: number
}
export interface OssImagePayload extends OssMedia {
  kind: 'oss-image'
}
export interface OssVideoPayload extends OssMedia {
  kind: 'oss-video'
  durationMillis: number
}
/** Only received. */
export interface RemoteMediaPayload extends Media {
  kind: 'remote-image' | 'remote-video'
  url: string
}
export interface ProductCardPayload {
  kind: 'product'
  id: string
  supplierId: string
  shopId: string
  spuName: string
  coverUrl?: string
  minPrice: number
  status: number
  preview: string
}
export interface OrderCardPayload {
  kind: 'order'
  /** "" in cards of an older form */
  orderId: string
  subOrderId: string
  subOrderNo: string
  orderNo: string
  buyerId: string
  supplierId: string
  shopId: string
  shopName: string
  itemTitle: string
  itemImage?: string
  itemCount: number
  actualPayAmount: number
  createdTime: string
  fulfillStatus: number
  fulfillStatusName: string
  preview: string
}
export interface AftersaleCardPayload {
  kind: 'aftersale'
  aftersaleId: string
  aftersaleNo: string
  orderNo: string
  subOrderId: string
  buyerId: string
  supplierId: string
  shopId: string
  shopName: string
  aftersaleType: number
  aftersaleTypeText: string
  refundAmount: number
  actualRefundAmount?: number
  status: number
  statusText: string
  spuId: string
  skuId: string
  spuName: string
  skuSpec: string
  skuImage?: string
  quantity: number
  itemCount: number
  createdTime: string
  preview: string
}
export interface UnsupportedPayload {
  kind: 'unsupported'
  preview: string
}

export type CardPayload = ProductCardPayload | OrderCardPayload | AftersaleCardPayload
export type ChatPayload =
  TextPayload | OssImagePayload | OssVideoPayload | RemoteMediaPayload | CardPayload | UnsupportedPayload

/** 1 text, 2 image, 3 file, 4 product, 5 order, 6 video, 7 after-sales case */
export type ChatMessageType = 1 | 2 | 3 | 4 | 5 | 6 | 7

export const messageTypeOf: Record<ChatPayload['kind'], ChatMessageType> = {
  text: 1,
  'oss-image': 2,
  'remote-image': 2,
  unsupported: 3,
  product: 4,
  order: 5,
  'oss-video': 6,
  'remote-video': 6,
  aftersale: 7,
}

/** One line for a message in the list of conversations. */
export const previewFor = (payload: ChatPayload): string => (payload.kind === 'text' ? payload.text : payload.preview)
