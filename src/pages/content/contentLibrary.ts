import { listOf, readCountedPage, type PageAnswer, type PageResult } from '@/base/lists/paging'
import { resolveContentMediaUrl } from '@/base/media/cdn'
import { fileExtensionOf } from '@/base/media/fileNames'
import { httpClient, quiet } from '@/base/request/request'
import { toNumberOrNull, toText, toTrimmedText } from '@/base/values'
import { families } from '@/config/families'
import type { ProductSummary } from '@/shared/product/products'

const PUBLISHER = '麦禾坊内容团队'

export interface ContentCategory {
  id: string
  name: string
  icon: string
  parentId?: string
  children?: ContentCategory[]
}
export interface ContentMaterial {
  id: string
  title: string
  coverUrl: string
  type: 'image'
  publisher: string
  categoryId?: string
  categoryName?: string
  status: 'published' | 'pending'
  publicVisible: boolean
  createdAt?: string
}
/** Fit for the product cards. */
export interface ContentProduct extends Omit<ProductSummary, 'skus'> {
  skus?: ProductSummary['skus']
  name: string
  image: string
  price?: number | null
}
export interface ContentSection {
  id: string
  /** 1 image, 2 video */
  contentImageUrls: { type: 1 | 2; url: string }[]
  titleImage: string
  productDisplayType: 1 | 2 | 3
  products: ContentProduct[]
}
export interface ContentMedia {
  id?: string
  kind: 'image' | 'video'
  url: string
  poster?: string
  sort?: number
}
export interface ContentAttachment {
  id?: string
  name: string
  attachmentUrl?: string
  url: string
  objectKey?: string
  /** lower case, without the dot */
  extension: string
  /** "1.50M" */
  sizeText?: string
}
export interface ContentDetail extends Omit<ContentMaterial, 'categoryId'> {
  categoryId: string
  backgroundColor?: string
  backgroundUrl: string
  description?: string
  publisherAvatar: string
  media: ContentMedia[]
  contents: ContentSection[]
  products: ContentProduct[]
  attachments: ContentAttachment[]
  /** the same under the name the server uses */
  attachmentUrl: ContentAttachment[]
}
export interface ContentDownloadItem {
  id?: string
  kind: 'attachment'
  name: string
  url: string
  objectKey?: string
  extension: string
}
export interface ContentDownloadManifest {
  contentId: string
  items: ContentDownloadItem[]
}

interface ServerCategory {
  id?: unknown
  categoryName?: string
  name?: string
  categoryImageUrl?: string
  icon?: string
  parentId?: unknown
  children?: ServerCategory[] | null
}
interface ServerMaterial {
  id?: unknown
  materialTitle?: string
  title?: string
  mainImageUrl?: string
  coverUrl?: string
  mainCategoryName?: string
  categoryId?: unknown
  categoryName?: string
  status?: unknown
  publicVisible?: boolean
  createdTime?: string
  createdAt?: string
}
type ServerProduct = Partial<Omit<ContentProduct, 'id' | 'mainImages'>> & { id?: unknown; mainImages?: unknown }
interface ServerSection {
  id?: unknown
  contentImageUrls?: (string | { type?: unknown; url?: string })[] | null
  titleImage?: string
  productDisplayType?: unknown
  products?: ServerProduct[] | null
}
interface ServerAttachment {
  id?: unknown
  md5?: string
  name?: string
  fileName?: string
  attachmentUrl?: unknown
  url?: string
  objectKey?: string
  extension?: string
  suffix?: string
  size?: unknown
  sizeText?: string
}
interface ServerDetail extends ServerMaterial {
  backgroundColor?: string
  backgroundUrl?: string
  description?: string
  contents?: ServerSection[] | null
  media?: ContentMedia[] | null
  products?: ServerProduct[] | null
  attachmentUrl?: string | ServerAttachment | (string | ServerAttachment)[] | null
  attachments?: ServerAttachment[] | null
}

const optionalText = (value: unknown) => toText(value) || undefined

export function isPublishedContent(status: unknown): boolean {
  return status === 'published' || Number(status) === 1
}

function normalizeCategory(category: ServerCategory): ContentCategory {
  return {
    id: toText(category.id),
    name: category.categoryName || category.name || '',
    icon: resolveContentMediaUrl(category.categoryImageUrl || category.icon),
    parentId: optionalText(category.parentId),
    ...(category.children && { children: category.children.map(normalizeCategory) }),
  }
}

/** What a row of the list and the head of the detail have in common. */
function normalizeMaterial(material: ServerMaterial) {
  const isPublished = isPublishedContent(material.status)
  return {
    id: toText(material.id),
    title: material.materialTitle || material.title || '',
    coverUrl: resolveContentMediaUrl(material.mainImageUrl || material.coverUrl),
    type: 'image' as const,
    categoryName: material.categoryName,
    status: isPublished ? ('published' as const) : ('pending' as const),
    publicVisible: isPublished && material.publicVisible !== false,
  }
}

export function normalizeContentProduct(product: ServerProduct): ContentProduct {
  const image = resolveContentMediaUrl(product.image)
  const mainImages = Array.isArray(product.mainImages)
    ? product.mainImages.map(resolveContentMediaUrl).filter(Boolean)
    : [image].filter(Boolean)
  return {
    ...product,
    id: toText(product.id),
    spuName: product.spuName || product.name || '',
    name: product.name || product.spuName || '',
    mainImages,
    image: image || (mainImages[0] ?? ''),
    minPrice: product.minPrice ?? product.price ?? undefined,
    price: product.price ?? product.minPrice,
  }
}

export function normalizeContentBlock(block: ServerSection, index: number): ContentSection {
  const displayType = Number(block.productDisplayType)
  return {
    id: toText(block.id, String(index)),
    contentImageUrls: listOf(block.contentImageUrls)
      .map((entry) => (typeof entry === 'string' ? { url: entry } : entry))
      .map((entry): { type: 1 | 2; url: string } => ({
        type: 'type' in entry && Number(entry.type) === 2 ? 2 : 1,
        url: resolveContentMediaUrl(entry.url),
      }))
      .filter(({ url }) => url),
    titleImage: resolveContentMediaUrl(block.titleImage),
    productDisplayType: displayType === 2 || displayType === 3 ? displayType : 1,
    products: listOf(block.products).map(normalizeContentProduct),
  }
}

const MEBIBYTE = 1024 * 1024

export function normalizeContentAttachment(attachment: ServerAttachment, defaultName = '素材附件'): ContentAttachment {
  const attachmentUrl = toTrimmedText(attachment.attachmentUrl) || undefined
  const url = attachmentUrl ?? resolveContentMediaUrl(attachment.url || attachment.objectKey)
  const givenName = attachment.name || attachment.fileName
  const extension = (attachment.extension || attachment.suffix || fileExtensionOf(givenName) || fileExtensionOf(url))
    .replace(/^\./, '')
    .toLowerCase()
  const size = toNumberOrNull(attachment.size)
  return {
    id: optionalText(attachment.id),
    name: givenName || defaultName + (extension && `.${extension}`),
    attachmentUrl,
    url,
    objectKey: attachment.objectKey,
    extension,
    sizeText: size !== null && size >= 0 ? `${(size / MEBIBYTE).toFixed(2)}M` : attachment.sizeText,
  }
}

function readAttachments(detail: ServerDetail, id: string, title: string): ContentAttachment[] {
  const defaultName = `${title || '素材'}附件`
  const idOf = (entry: ServerAttachment, index: number) => entry.id ?? `${id}-attachment-${index}`
  const given = detail.attachmentUrl ? [detail.attachmentUrl].flat() : []
  if (!given.length) {
    return listOf(detail.attachments).map((entry, i) =>
      normalizeContentAttachment({ ...entry, id: idOf(entry, i) }, defaultName),
    )
  }
  return given
    .map((entry) => (typeof entry === 'string' ? { url: entry } : entry))
    .map((entry: ServerAttachment, i) =>
      normalizeContentAttachment(
        {
          ...entry,
          id: entry.id ?? entry.md5 ?? idOf(entry, i),
          attachmentUrl: toTrimmedText(entry.attachmentUrl) || resolveContentMediaUrl(entry.url),
          name: entry.name || entry.fileName,
        },
        given.length > 1 ? `${defaultName}${i + 1}` : defaultName,
      ),
    )
    .filter(({ url }) => url)
}

/** Images and videos of all sections, in order. */
function mediaOfSections(sections: ContentSection[]): ContentMedia[] {
  return sections.flatMap((section, i) =>
    section.contentImageUrls.map(({ type, url }, j) => ({
      id: `${section.id}-${j}`,
      kind: type === 2 ? ('video' as const) : ('image' as const),
      url,
      sort: 1000 * i + j,
    })),
  )
}

function normalizeDetail(detail: ServerDetail): ContentDetail {
  const head = normalizeMaterial(detail)
  const contents = listOf(detail.contents).map(normalizeContentBlock)
  const attachments = readAttachments(detail, head.id, head.title)
  return {
    ...head,
    publisher: PUBLISHER,
    categoryId: toText(detail.categoryId),
    createdAt: detail.createdTime || detail.createdAt,
    backgroundColor: detail.backgroundColor,
    backgroundUrl: resolveContentMediaUrl(detail.backgroundUrl),
    description: detail.description,
    publisherAvatar: '',
    media: (detail.media ?? mediaOfSections(contents)).map((item) => ({
      ...item,
      url: resolveContentMediaUrl(item.url),
      poster: resolveContentMediaUrl(item.poster),
    })),
    contents,
    products: detail.products ? detail.products.map(normalizeContentProduct) : contents.flatMap((s) => s.products),
    attachments,
    attachmentUrl: attachments,
  }
}

export interface ContentQuery {
  page: number
  size: number
  keyword?: string
  categoryId?: string
  mainCategoryId?: string
}
type MaterialPage = PageAnswer<ServerMaterial>

export const contentLibraryApi = {
  async getCategories(parentId?: string): Promise<ContentCategory[]> {
    const path = `${families.content}/material-category/listByParentId`
    const query = parentId ? { parentId } : undefined
    return listOf(await httpClient.get<ServerCategory[] | null>(path, query, quiet)).map(normalizeCategory)
  },

  async getPublicPage({ page, size, ...filter }: ContentQuery): Promise<PageResult<ContentMaterial>> {
    const body = {
      pageNum: page,
      pageSize: size,
      count: true,
      materialTitle: filter.keyword || undefined,
      categoryId: optionalText(filter.categoryId),
      mainCategoryId: optionalText(filter.mainCategoryId),
    }
    const path = `${families.content}/materials/findByPage`
    const answer = await httpClient.post<MaterialPage & { data?: MaterialPage }>(path, body, quiet)
    return readCountedPage(answer?.list ? answer : answer?.data, body, (material) => ({
      ...normalizeMaterial(material),
      publisher: material.mainCategoryName || PUBLISHER,
      categoryId: optionalText(material.categoryId),
      createdAt: material.createdTime,
    }))
  },

  async getDetail(id: string): Promise<ContentDetail> {
    const path = `${families.content}/materials/getById`
    const answer = await httpClient.get<ServerDetail & { data?: ServerDetail }>(path, { id }, quiet)
    return normalizeDetail(answer.data ?? answer)
  },

  async getDownloadManifest(id: string): Promise<ContentDownloadManifest> {
    const detail = await contentLibraryApi.getDetail(id)
    return {
      contentId: detail.id,
      items: detail.attachments
        .filter(({ url }) => url)
        .map(({ id, name, url, objectKey, extension }) => ({
          id,
          kind: 'attachment',
          name,
          url,
          objectKey,
          extension,
        })),
    }
  },
}
