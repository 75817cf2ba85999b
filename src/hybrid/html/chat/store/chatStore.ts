import { computed } from 'vue'
import { newestWins } from '@/base/runningLoads'
import { after } from '@/host/clock'
import { isHidden } from '@/host/frame/kit'
import { targetOf } from '../gateway/pelkoAdapter'
import type { PelkoManager } from '../gateway/PelkoManager'
import { pelkoManager } from '../gateway/PelkoManager'
import type { ChatLaunchContext } from '../launch/launch'
import { uploadChatImage, uploadChatVideo } from '../media/upload'
import { failureText, toChatMessage, type ChatMessage, type ChatTransportMessage } from '../messages/message'
import type { CardPayload } from '../messages/payloads'
import { chatAPI } from '../server/chatAPI'
import type { ChatConversation, ChatConversationDetail } from '../server/conversations'
import { resolveLaunchConversation, takeFirst } from '../server/firstAnswers'
import { cardSources, createContextCards, type CardKind } from './contextCards'
import { createConversationList } from './conversationList'
import { createFailures } from './failures'
import { createHistory } from './history'
import { createMessageBook } from './messageBook'
import { createOutbox } from './outbox'
import { createReadMarks } from './readMarks'
import { createRecovery } from './recovery'
import { createSending } from './sending'
import { createState, emptyState, type KnownConversation } from './state'
import { createUnsent } from './unsent'

/** ms that the first view waits for its messages: drawing it twice would keep a cheap phone busy for longer */
const PATIENCE = 50

/** All that the chat page knows and does; the views show it and call it. */
export function createChatStore(manager: PelkoManager = pelkoManager) {
  const state = createState()
  const failures = createFailures(state)
  const book = createMessageBook(state, () => manager.connection)
  const outbox = createOutbox()

  let generation = 0
  const isCurrent = () => {
    const mine = generation
    return () => mine === generation
  }
  const sending = createSending({
    state,
    failures,
    manager,
    book,
    outbox,
    look: () => void recovery.recover(),
    loadHistory: (id) => history.loadHistoryOf(id),
  })
  const { ensureSendReady } = sending
  const history = createHistory({ state, failures, manager, book, outbox, ensureSendReady, isCurrent })
  const list = createConversationList({ state, failures, book, isCurrent })
  const recovery = createRecovery({ state, failures, manager, outbox, history, list, isCurrent })
  const readMarks = createReadMarks(state, book)
  const contextCards = createContextCards(state, failures)
  const unsent = createUnsent({ manager, outbox, sending })
  const openings = newestWins()

  const activeConversation = computed(() =>
    state.activeConversationId === undefined ? undefined : state.conversationsById[state.activeConversationId],
  )

  // --- live messages

  function findConversationIdForMessage({ groupId, senderId, recipientId }: ChatTransportMessage): string | undefined {
    const peer = senderId === manager.userId ? recipientId : senderId
    const found = Object.values(state.conversationsById).find(({ pelkoGroupId, peerPelkoUserId }) =>
      groupId ? pelkoGroupId === groupId : peerPelkoUserId !== undefined && peerPelkoUserId === peer,
    )
    return found?.id
  }

  const unsubscribe = manager.subscribe((message) => {
    const id = findConversationIdForMessage(message)
    if (id === undefined) return list.refreshSometimes()
    if (!message.recalledIds) return book.addMessages(id, [toChatMessage(message, id, manager.userId)])
    book.takeBack(id, message.recalledIds)
    list.refreshSometimes() // it knows what was said last before
  })

  // --- opening

  /** While the gateway still takes the login, the server makes the conversation ready there. */
  async function prepareLaunchConversation(context: ChatLaunchContext): Promise<ChatConversation | undefined> {
    const conversation = await (takeFirst('conversation') ?? resolveLaunchConversation(context))
    if (!conversation) return undefined
    book.upsertConversations([conversation])
    ensureSendReady(conversation).catch(() => {}) // whoever needs it asks again
    return conversation
  }

  /** The newest, and what the buyer left unsent among them. */
  function loadMessages(id: string): Promise<boolean> {
    unsent.restore(id)
    return history.loadHistoryOf(id)
  }

  /** The conversation that the chat was opened for, when its messages have come before its view. */
  let loadedFirst: string | undefined

  /** Answers the conversation to open, none for the list. Only what keeps the chat from working makes it fail. */
  async function initialize(context: ChatLaunchContext): Promise<KnownConversation | undefined> {
    const isValid = isCurrent()
    state.launchContext = context
    failures.clear()
    manager.takeBack()
    const firstPage = context.scene === 'conversation-list' ? list.load(1, true) : undefined
    try {
      const [conversation] = await Promise.all([prepareLaunchConversation(context), manager.ensureConnected()])
      await firstPage
      if (!isValid()) return undefined
      recovery.begin()
      if (conversation) {
        const patience = new Promise<false>((resolve) => after(PATIENCE, () => resolve(false)))
        const isLoaded = await Promise.race([loadMessages(conversation.id), patience])
        if (!isValid()) return undefined
        if (isLoaded) loadedFirst = conversation.id
      }
      return conversation && state.conversationsById[conversation.id]
    } catch (failure) {
      throw new Error(failureText(failure, '聊天初始化失败'), { cause: failure })
    }
  }

  async function loadBuyerProfile(detail: ChatConversationDetail, isValid: () => boolean): Promise<void> {
    const own = { nickname: detail.buyerNickname, avatarUrl: detail.buyerAvatarUrl }
    state.buyerProfile = own
    if (own.nickname && own.avatarUrl) return
    const profile = await chatAPI.getBuyerProfile().catch(() => ({ nickname: '', avatarUrl: '' }))
    if (!isValid()) return
    state.buyerProfile = {
      nickname: own.nickname || profile.nickname,
      avatarUrl: own.avatarUrl || profile.avatarUrl,
    }
  }

  function takeDetail(detail: ChatConversationDetail, isWanted: () => boolean): void {
    const known = state.conversationsById[detail.id]
    const isElsewhere = known && (known.transportType !== detail.transportType || targetOf(known) !== targetOf(detail))
    if (isElsewhere) book.forgetMessages(detail.id)
    book.upsertConversations([detail])
    failures.end('detail')
    void loadBuyerProfile(detail, isWanted)
  }

  /** The last one that was asked for, unless it has failed. */
  let detailLoad: Promise<ChatConversationDetail> | undefined
  async function loadDetail(id: string, isWanted: () => boolean): Promise<ChatConversationDetail> {
    const load = (detailLoad = chatAPI.getConversationDetail(id))
    try {
      const detail = await load
      if (isWanted()) takeDetail(detail, isWanted)
      return detail
    } catch (failure) {
      if (detailLoad === load) detailLoad = undefined
      throw failure
    }
  }

  /** Of the open conversation. The list doesn't know it: then the detail is waited for, and asked for anew if it failed. */
  async function findShopId(): Promise<string | undefined> {
    const { id, shopId } = openForSending('会话暂未准备完成')
    const known = shopId ?? state.launchContext?.shopId
    return known ?? (await (detailLoad ?? loadDetail(id, () => state.activeConversationId === id))).shopId
  }

  /** True when the buyer still wants it once it is there. A conversation of the list shows at once what is known. */
  async function openConversation(id: string): Promise<boolean> {
    const isWanted = openings.start()
    failures.clear()
    contextCards.forget()
    state.activeConversationId = state.conversationsById[id] ? id : undefined
    const early = state.activeConversationId && (loadedFirst === id || loadMessages(id))
    loadedFirst = undefined
    try {
      const detail = await loadDetail(id, isWanted)
      if (!isWanted()) return false
      state.activeConversationId = detail.id
      await early
      if (!isWanted()) return false
      if (!early || !state.messagesByConversation[detail.id]) await loadMessages(detail.id)
      return isWanted()
    } catch (failure) {
      if (isWanted()) failures.tell('detail', failure, '会话详情加载失败')
      return false
    }
  }

  function leaveConversation(): void {
    openings.cancel()
    state.activeConversationId = undefined
    state.historyLoading = false
    failures.clear() // what went wrong there says nothing about the list
  }

  // --- sending

  function openForSending(refusal: string): KnownConversation {
    if (!activeConversation.value) throw new Error(refusal)
    return activeConversation.value
  }

  async function sendFile(file: File, kind: 'image' | 'video', refusal: string): Promise<void> {
    const conversation = openForSending(refusal)
    if (!file.type.startsWith(`${kind}/`)) throw new Error(refusal)
    const [name, upload] = kind === 'image' ? ['图片', uploadChatImage] : ['视频', uploadChatVideo]
    await sending.sendMade(conversation, name, () => upload(file, () => manager.serverTime))
  }

  async function sendSelectedCard(kind: CardKind, id: string): Promise<void> {
    const { name, refusal, load } = cardSources[kind]
    const conversation = openForSending(refusal)
    if (conversation.conversationType === 2) throw new Error(refusal)
    await sending.sendMade(conversation, name, () => load(conversation.id, id))
  }

  /** The card of what the buyer came from. `onArrived` also hears of one that had counted as failed. */
  async function sendContextCard(kind: CardKind, onArrived?: () => void): Promise<void> {
    const { name, card, failure } = cardSources[kind]
    const conversation = openForSending(failure)
    const payload: CardPayload | undefined = state[card] ?? (await contextCards.load(kind))
    if (!payload) throw new Error(failure)
    await sending.sendMade(conversation, name, async () => payload, onArrived)
  }

  return {
    state,
    activeConversation,
    activeMessages: computed(() => state.messagesByConversation[state.activeConversationId ?? ''] ?? []),
    canSend: computed(
      () =>
        !!state.preparedSendByConversation[state.activeConversationId ?? '']?.readyToSend &&
        manager.state.value === 'connected',
    ),
    isPushedOut: manager.isPushedOut,
    initialize,
    loadConversationPage: list.load,
    openConversation,
    leaveConversation,
    findShopId,
    failures,
    loadHistory: (isOlder = false): Promise<boolean> =>
      state.activeConversationId === undefined
        ? Promise.resolve(false)
        : history.loadHistoryOf(state.activeConversationId, isOlder),
    loadContextCard: contextCards.load,
    /** Fails without an open conversation: the text is still the buyer's then. */
    async sendText(text: string): Promise<void> {
      if (text.trim()) await sending.sendText(openForSending('会话暂未准备完成').id, text.trim())
    },
    sendImage: (file: File) => sendFile(file, 'image', '请选择图片文件'),
    sendVideo: (file: File) => sendFile(file, 'video', '请选择视频文件'),
    sendContextCard,
    sendSelectedCard,
    async sendAgain({ conversationId, clientMessageId }: ChatMessage): Promise<void> {
      if (clientMessageId) await sending.sendAgain(conversationId, clientMessageId)
    },
    /** Something is on its way, in whichever conversation: a page that goes now may take it along. */
    isSending: computed(
      () =>
        state.uploads.length > 0 ||
        Object.values(state.messagesByConversation).some((list) => list.some((one) => one.sendState === 'sending')),
    ),
    unsent,
    markRead: readMarks.markRead,
    /** Makes sure of the connection. A chat that another phone has taken stays there. */
    recover: recovery.recover,
    /**
     * The buyer is at this phone again, and wants the chat here. Another one of this tab may have lain over it, and left
     * something in its conversation.
     */
    comeBack(): Promise<void> {
      if (isHidden()) return Promise.resolve()
      manager.takeBack()
      if (state.activeConversationId !== undefined) unsent.restore(state.activeConversationId)
      return recovery.recover()
    },
    async clear(): Promise<void> {
      generation++
      openings.cancel()
      for (const part of [failures, book, outbox, sending, history, list, recovery, readMarks, unsent]) part.clear()
      loadedFirst = undefined
      emptyState(state)
      await manager.reset()
    },
    /** The page goes away. */
    dispose(): void {
      unsubscribe()
      recovery.dispose()
    },
  }
}
export type ChatStore = ReturnType<typeof createChatStore>

let store: ChatStore | undefined
export const useChatStore = (): ChatStore => (store ??= createChatStore())
