/*
 * Builds the cards that a chat message can carry and answers the buyer's routes for single cards
 * and for the lists to choose from. The card builders look things up by id alone and don't ask who
 * is calling, so the order and after-sales routes compare the card's buyer with the caller
 * afterwards. cardOf tries an id as a product, then as a part of an order, and takes what is left
 * for an after-sales case, so an id that nobody knows ends in that builder's refusal. The lists
 * share one optional shop filter and keep no state here.
 */
import { defineFamily, page, Refusal, type Call } from '../kit'
import { casesOf, recordOf } from './aftersale'
import { cartOf } from './cart'
import { minPrice, sku, specName, spu } from './catalog'
import { ownConversation, type Content } from './chat'
import { favoriteSpuIds } from './favorite'
import { part, partsOf, record } from './order'
import { shop } from './shop'

/** What a buyer can show in a chat: cards of products, orders and after-sales cases, and the lists to pick them from. */

function known<T>(found: T | undefined, missing: string): T {
  // The caller's own message becomes the refusal, and the code after the call can rely on a
  // defined value.
  if (!found) throw new Refusal(missing)
  return found
}

/**
 * The product's status goes into the card as it is and nothing is refused for it, whereas the
 * product lists below leave out whatever isn't at status 4.
 */
export function productCard(spuId: string) {
  const found = known(spu(spuId), '商品不存在')
  const { id, shopId, spuName, mainImages, status } = found
  // With || an empty supplier id falls back to the shop id too, which ?? would let through.
  const supplierId = shop(shopId)?.supplierId || shopId // a card names somebody in any case
  return {
    messageType: 4,
    version: 1,
    status,
    id,
    supplierId,
    shopId,
    spuName,
    coverUrl: mainImages[0] ?? '',
    minPrice: minPrice(found),
    preview: `[商品] ${spuName}`,
  }
}

/**
 * The part gives the order id, and record needs both ids. The buyer id stays in the card because
 * the route checks it.
 */
export function orderCard(subOrderId: string) {
  const { orderId } = known(part(subOrderId), '订单不存在')
  const of = record(orderId, subOrderId)
  const [first] = of.items
  const { orderNo, subOrderNo, buyerId, supplierId, shopId, shopName, actualPayAmount, createdTime } = of
  // Statuses 10 and 11 both become 9, and any other passes unchanged, so 7 stays 7. Name and image
  // come from the first item, while the count adds up quantities: items of 2 and 3 give 5.
  return {
    messageType: 5,
    version: 1,
    orderId,
    subOrderId,
    subOrderNo,
    orderNo,
    buyerId,
    supplierId: supplierId || shopId,
    shopId,
    shopName,
    itemTitle: first?.spuName ?? '',
    itemImage: first?.skuImage ?? '',
    itemCount: of.items.reduce((sum, { quantity }) => sum + quantity, 0),
    actualPayAmount,
    createdTime,
    // the chat has a table of its own
    fulfillStatus: { 10: 9, 11: 9 }[of.orderStatus as number] ?? of.orderStatus,
    fulfillStatusName: of.orderStatusText,
    preview: `[订单] ${subOrderNo}`,
  }
}

export function aftersaleCard(id: string) {
  const of = known(casesOf((one) => one.id === id)[0], '售后单不存在')
  const { subOrderId, buyerId } = of
  const { aftersaleNo, orderNo, items, ...one } = recordOf(of)
  // A missing part or shop doesn't stop the card: the defaults leave its fields empty. The part's
  // items are needed again below, where the case's orderItemId leads to the product id.
  const { shopId = '', items: bought = [] } = part(subOrderId) ?? {}
  const { shopName = '', supplierId = '' } = shop(shopId) ?? {}
  const [first] = items
  return {
    messageType: 7,
    version: 1,
    aftersaleId: id,
    aftersaleNo,
    orderNo,
    subOrderId,
    buyerId,
    supplierId: supplierId || shopId,
    shopId,
    shopName,
    aftersaleType: one.aftersaleType,
    aftersaleTypeText: one.aftersaleTypeText,
    refundAmount: one.refundAmount,
    actualRefundAmount: one.actualRefundAmount,
    status: one.status,
    statusText: one.statusText,
    createdTime: one.createdTime,
    spuId: bought.find((item) => item.id === first?.orderItemId)?.spuId ?? '',
    skuId: first?.skuId ?? '',
    spuName: first?.spuName ?? '',
    skuSpec: first?.skuSpec ?? '',
    skuImage: first?.skuImage ?? '',
    quantity: first?.quantity ?? 0,
    itemCount: items.length,
    preview: `[售后] ${aftersaleNo}`,
  }
}

/** A card as a message carries it. */
export function cardContent(card: { preview: string }): Content {
  // The preview doubles as the plain text of the message; the whole card, preview included,
  // travels as JSON bytes in a single record.
  return { text: card.preview, records: [Buffer.from(JSON.stringify(card))] }
}

/** The card of whatever has this id. */
export const cardOf = (id: string): Content =>
  cardContent(spu(id) ? productCard(id) : part(id) ? orderCard(id) : aftersaleCard(id))

/**
 * Without a shopId in the call every shop passes.
 */
const ofShop = (c: Call) => (shopId: string) => !c.has('shopId') || c.text('shopId') === shopId

function products(c: Call, skuOrSpuIds: readonly string[]) {
  // Repeated ids collapse, but two SKUs of one product stay two entries, each with its own
  // specName. An id is tried as a SKU first and then as a product.
  return [...new Set(skuOrSpuIds)].flatMap((id) => {
    const one = sku(id)
    const found = one?.spu ?? spu(id)
    // An unknown id has no status and is dropped here as well.
    if (found?.status !== 4 || !ofShop(c)(found.shopId)) return []
    const { id: spuId, spuName, mainImages, skus } = found
    // A product id has no SKU of its own to show, so the first one stands in.
    const shown = one ?? skus[0]
    return {
      spuId,
      spuName,
      mainImage: mainImages[0] ?? '',
      minPrice: minPrice(found),
      specName: shown ? specName(shown) : '',
    }
  })
}

const bought = (c: Call) => partsOf(c.buyer.id).filter(({ shopId }) => ofShop(c)(shopId))

export default defineFamily({
  name: 'chatCards',
  routes: {
    'GET apis/im/buyer/chat/conversations/:id/product-cards/:spuId'(c) {
      ownConversation(c)
      return productCard(c.text('spuId'))
    },
    'GET apis/im/buyer/chat/conversations/:id/order-cards/:subOrderId'(c) {
      ownConversation(c)
      const card = orderCard(c.text('subOrderId'))
      // Somebody else's order gets the same words as one that doesn't exist.
      if (card.buyerId !== c.buyer.id) throw new Refusal('订单不存在')
      return card
    },
    'GET apis/im/buyer/chat/conversations/:id/aftersale-cards/:aftersaleId'(c) {
      ownConversation(c)
      const card = aftersaleCard(c.text('aftersaleId'))
      if (card.buyerId !== c.buyer.id) throw new Refusal('售后单不存在')
      return card
    },
    'GET apis/order/buyer/aftersales/cardList'(c) {
      // A case knows its part of an order but not the shop, so the filter has to go through the
      // part.
      const shopOf = (subOrderId: string) => part(subOrderId)?.shopId ?? ''
      const own = casesOf((one) => one.buyerId === c.buyer.id && ofShop(c)(shopOf(one.subOrderId)))
      // Paging comes before recordOf, so records are built for the requested page and not for the
      // whole list.
      const { list, ...numbers } = page(c, own)
      return { ...numbers, list: list.map(recordOf).map((one) => ({ ...one, itemCount: one.items.length })) }
    },
    'GET apis/order/buyer/cart/productList': (c) =>
      products(
        c,
        cartOf(c.buyer.id).map(({ skuId }) => skuId),
      ),
    'GET apis/user/buyer/favorites/productList': (c) => products(c, favoriteSpuIds(c.buyer.id)),
    'GET apis/order/buyer/purchased/productList': (c) =>
      products(
        c,
        bought(c).flatMap(({ items }) => items.map(({ spuId }) => spuId)),
      ),
    'GET apis/order/buyer/purchased/orderList'(c) {
      const { list, ...numbers } = page(c, bought(c))
      return {
        ...numbers,
        list: list.map((one) => {
          const { subOrderNo, orderStatusText, actualPayAmount, createdTime, items } = record(one.orderId, one.id)
          const [first] = items
          return {
            subOrderId: one.id,
            subOrderNo,
            orderStatusText,
            createdTime,
            displayAmount: actualPayAmount,
            spuName: first?.spuName ?? '',
            skuImage: first?.skuImage ?? '',
            skuSpec: first?.skuSpec ?? '',
            quantity: items.reduce((sum, { quantity }) => sum + quantity, 0),
          }
        }),
      }
    },
  },
})
