import { computed, nextTick, onScopeDispose, ref, shallowRef, watch } from 'vue'
import { isHidden, on, showAlert } from '@/host/frame/kit'
import { resolveChatPageTitle, setHostPageTitle } from '../launch/hostBridge'
import { isSameFile } from '../media/localFiles'
import type { ChatMessage } from '../messages/message'
import { useChatStore } from '../store/chatStore'
import { cardSources, type CardKind } from '../store/contextCards'
import { UnmadeError } from '../store/failures'
import { goBack, openPicker as picker } from './leaveChat'
import type { MessageList } from './useMessageList'

const CARDS: readonly CardKind[] = ['product', 'order', 'aftersale']
const LAUNCH_IDS = { product: 'spuId', order: 'subOrderId', aftersale: 'aftersaleId' } as const

/** One conversation: what it shows, and everything that can be sent to it. */
export function useChatView(conversationId: string, list: Pick<MessageList, 'scrollToBottom' | 'scrollToMessage'>) {
  const store = useChatStore()
  const { state, activeConversation, activeMessages, canSend, failures, unsent } = store

  const text = ref('')
  const sends = ref(0)
  const isSending = computed(() => sends.value > 0)
  const isToolsOpen = ref(false)
  const hiddenCards = shallowRef<readonly CardKind[]>([])
  let isLeft = false

  const title = computed(() => resolveChatPageTitle(activeConversation.value, state.launchContext?.scene))
  watch(title, setHostPageTitle, { immediate: true })

  const isCardAllowed = computed(() => [1, 4].includes(activeConversation.value?.conversationType ?? 0))

  function tellLost(): void {
    const lost = unsent.takeLost(conversationId)
    if (lost.length) showAlert(lost.map((name) => `${name}发送失败`).join('\n'))
  }

  async function load(): Promise<void> {
    isToolsOpen.value = false
    picker.value = undefined
    const opening = store.openConversation(conversationId)
    text.value = text.value || unsent.draftOf(conversationId)
    const isOpen = await opening
    if (!isLeft) tellLost()
    if (!isOpen || isLeft) return
    const wanted = CARDS.filter((kind) => state.launchContext?.[LAUNCH_IDS[kind]])
    await Promise.all(wanted.map(store.loadContextCard))
  }
  void load()
  onScopeDispose(() => {
    isLeft = true
    picker.value = undefined
    store.leaveConversation()
  })

  /** Nothing else offers them again: their failure stands until they are sent once more, whatever is sent meanwhile. */
  let failedFiles: readonly File[] = []
  const failedMessages = () => activeMessages.value.filter(({ sendState }) => sendState === 'failed')
  /** The shown failure doesn't speak of these. */
  let failedBefore: readonly ChatMessage[] = []
  const justFailed = () =>
    failedMessages().filter(({ messageId }) => !failedBefore.some((one) => one.messageId === messageId))

  /** Every send goes this way. Its failure is shown where the buyer looks. */
  async function runChatSend(name: string, send: () => Promise<void>, file?: File): Promise<boolean> {
    sends.value++
    failures.end('send')
    failures.end('pick')
    try {
      const sending = send()
      failedBefore = failedMessages() // one that is sent again counts anew
      await sending
      await nextTick()
      if (!isLeft) list.scrollToBottom()
      return true
    } catch (failure) {
      const isLostFile = file !== undefined && failure instanceof UnmadeError && failure.mayComeOff
      if (isLostFile) failedFiles = [...failedFiles, file]
      if (isLeft) tellElsewhere(name)
      else {
        failures.tell(isLostFile ? 'file' : picker.value ? 'pick' : 'send', failure, '发送失败')
        void showFailed()
      }
      return false
    } finally {
      sends.value--
    }
  }

  /** The buyer may be in another conversation by now, or among all of them. */
  function tellElsewhere(name: string): void {
    showAlert(`${resolveChatPageTitle(state.conversationsById[conversationId])}：${name}发送失败`)
  }

  /** Further up in the conversation it would look sent to him. */
  async function showFailed(): Promise<void> {
    const [last] = justFailed().slice(-1)
    await nextTick()
    if (last?.clientMessageId) list.scrollToMessage(last.clientMessageId)
  }

  watch(text, (typed) => unsent.keepDraft(conversationId, typed), { flush: 'sync' })
  /** Another chat of this conversation may have lain over this one: the buyer goes on where he was there. */
  function goOn(): void {
    if (isHidden()) return
    text.value = unsent.draftOf(conversationId)
    tellLost()
  }
  onScopeDispose(on('visibility', goOn))
  const hasText = computed(() => text.value.trim() !== '')

  /** Without an open conversation the text stays where it is. */
  function sendText(): void {
    if (!hasText.value || isSending.value || !activeConversation.value) return
    const typed = text.value
    text.value = ''
    void runChatSend('消息', () => store.sendText(typed))
  }

  /** What is chosen while something else is being sent waits for its turn. */
  function sendFile(file: File): void {
    const [send, name] = file.type.startsWith('video/') ? [store.sendVideo, '视频'] : [store.sendImage, '图片']
    void runChatSend(name, () => send(file), file)
  }

  /** One that has failed and is chosen anew is sent by that. */
  async function takeFromFailed(file: File): Promise<void> {
    for (const failed of failedFiles) {
      if (await isSameFile(failed, file)) failedFiles = failedFiles.filter((one) => one !== failed)
    }
    if (!failedFiles.length && !isLeft) failures.end('file')
  }

  /** Loads the conversation anew, and sends once more what the shown failure speaks of. */
  function tryAgain(): void {
    const files = failedFiles
    failedFiles = []
    const messages = failures.has('send') ? justFailed() : []
    void load()
    messages.forEach((message) => void runChatSend('消息', () => store.sendAgain(message)))
    files.forEach(sendFile)
  }

  const hideCard = (kind: CardKind): void => {
    hiddenCards.value = [...hiddenCards.value, kind]
  }

  /** Enter came with another key. */
  let isBreakWanted = false

  return {
    text,
    hasText,
    isSending,
    isToolsOpen,
    picker,
    isCardAllowed,
    title,
    tryAgain,
    sendText,
    sendFile,
    hideCard,
    canSendNow: computed(() => canSend.value && !isSending.value),
    isCardShown: (kind: CardKind): boolean => !hiddenCards.value.includes(kind),

    /** Enter sends. It never does while an input method still offers words: there it takes the chosen one. */
    onEnter(event: KeyboardEvent): void {
      const { shiftKey, ctrlKey, altKey, metaKey } = event
      isBreakWanted = shiftKey || ctrlKey || altKey || metaKey
      if (event.isComposing || event.keyCode === 229 || isBreakWanted) return
      event.preventDefault()
      sendText()
    },
    /** A word was still underlined, but the keyboard didn't take the Enter for it: then it sends too. */
    onBeforeInput(event: InputEvent): void {
      if (event.inputType !== 'insertLineBreak' || isBreakWanted) return
      event.preventDefault()
      sendText()
    },
    onFileChosen(event: Event): void {
      const chooser = event.target as HTMLInputElement
      const [file] = chooser.files ?? []
      chooser.value = '' // the same file may be chosen again
      if (!file) return
      void takeFromFailed(file)
      sendFile(file)
    },
    openPicker(kind: CardKind): void {
      if (!isCardAllowed.value) return
      isToolsOpen.value = false
      failures.end('pick')
      failures.end('shop')
      picker.value = { kind }
    },
    /** Cards for a shop are of this shop; the platform may see them all. */
    async findPickerShop(): Promise<string | undefined> {
      if (activeConversation.value?.conversationType !== 1) return undefined
      const shopId = await store.findShopId()
      if (shopId) return shopId
      const missing = new Error('店铺信息缺失，无法查询卡片')
      picker.value = undefined
      failures.tell('shop', missing, '')
      throw missing
    },
    async sendPicked(kind: CardKind, id: string): Promise<void> {
      const from = picker.value
      if (!(await runChatSend(cardSources[kind].name, () => store.sendSelectedCard(kind, id)))) return
      if (picker.value === from) picker.value = undefined
      hideCard(kind)
    },
    sendAgain(message: ChatMessage): void {
      if (!isSending.value) void runChatSend('消息', () => store.sendAgain(message))
    },
    async sendCard(kind: CardKind): Promise<void> {
      if (isSending.value) return
      const hide = () => hideCard(kind)
      if (await runChatSend(cardSources[kind].name, () => store.sendContextCard(kind, hide))) hide()
    },
    goBack,
  }
}
