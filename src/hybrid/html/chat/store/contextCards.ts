import type { CardPayload } from '../messages/payloads'
import { OffShelfError } from '../server/cards'
import { chatAPI } from '../server/chatAPI'
import type { Failures } from './failures'
import type { ChatState } from './state'

export type CardKind = 'product' | 'order' | 'aftersale'

interface Source {
  /** where the state holds the card, whether it loads, and its id in the launch context */
  card: 'contextProductCard' | 'contextOrderCard' | 'contextAftersaleCard'
  loading: 'contextProductLoading' | 'contextOrderLoading' | 'contextAftersaleLoading'
  id: 'spuId' | 'subOrderId' | 'aftersaleId'
  name: string
  load: (conversationId: string, id: string) => Promise<CardPayload>
  failure: string
  refusal: string
}

export const cardSources: Record<CardKind, Source> = {
  product: {
    card: 'contextProductCard',
    loading: 'contextProductLoading',
    id: 'spuId',
    name: '商品',
    load: chatAPI.getProductCard,
    failure: '商品信息加载失败',
    refusal: '当前会话不支持商品卡片',
  },
  order: {
    card: 'contextOrderCard',
    loading: 'contextOrderLoading',
    id: 'subOrderId',
    name: '订单',
    load: chatAPI.getOrderCard,
    failure: '订单信息加载失败',
    refusal: '当前会话不支持订单卡片',
  },
  aftersale: {
    card: 'contextAftersaleCard',
    loading: 'contextAftersaleLoading',
    id: 'aftersaleId',
    name: '售后单',
    load: chatAPI.getAftersaleCard,
    failure: '售后单信息加载失败',
    refusal: '当前会话不支持售后单卡片',
  },
}

/** What the buyer came from, ready to be shown to the shop. */
export function createContextCards(state: ChatState, failures: Failures) {
  const set = (source: Source, card: CardPayload | undefined, isLoading: boolean) =>
    Object.assign(state, { [source.card]: card, [source.loading]: isLoading })

  return {
    async load(kind: CardKind): Promise<CardPayload | undefined> {
      const source = cardSources[kind]
      const { activeConversationId: id, launchContext } = state
      const wanted = launchContext?.[source.id]
      const isOfShop = id !== undefined && state.conversationsById[id]?.conversationType === 1
      set(source, undefined, isOfShop && !!wanted)
      failures.end(kind)
      if (!isOfShop || !wanted) return undefined
      const isCurrent = () => state.activeConversationId === id
      try {
        const card = await source.load(id, wanted)
        if (isCurrent()) set(source, card, false)
        return card
      } catch (failure) {
        if (isCurrent()) {
          set(source, undefined, false)
          if (!(failure instanceof OffShelfError)) failures.tell(kind, failure, source.failure)
        }
        return undefined
      }
    },
    forget(): void {
      for (const source of Object.values(cardSources)) set(source, undefined, false)
    },
  }
}
