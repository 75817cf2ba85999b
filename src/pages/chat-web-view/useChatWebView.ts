import { onScopeDispose, ref, watch } from 'vue'
import { sameAccount } from '@/base/lateAnswers'
import { handleSessionExpired } from '@/base/login/authCoordinator'
import { guardPageAccess } from '@/base/login/loginGuard'
import { useSessionStore } from '@/base/login/session'
import { switchTabPage } from '@/base/navigation/tabPages'
import { CHAT_PAGE, USER_PAGE } from '@/base/pagePath'
import { resolveClientPlatform } from '@/base/request/clientPlatform'
import { getRequestToken } from '@/base/request/request'
import { after } from '@/host/clock'
import { back, onPageLoad, onPageShow, setTitle } from '@/host/pages'
import { toast } from '@/host/ui'
import {
  appendSafeAreaTop,
  hideChatQuery,
  readAuthExpiredMessage,
  resolveChatWebViewUrl,
} from '@/shared/chat/chatAddress'
import { chatSceneTitles } from '@/shared/chat/chatScenes'
import { clearChatSession, renewChatLogin } from '@/shared/chat/chatSession'
import { unsentEra } from '@/shared/chat/unsentKeys'

export function useChatWebView() {
  const status = ref<'loading' | 'ready' | 'error'>('loading')
  /** "" when there is nothing to show */
  const address = ref('')
  /** a new number makes the embedded page anew */
  const attempt = ref(0)

  /** The login that the chat runs under: only this one can have expired in it. */
  let token = ''

  onPageLoad(({ src }) => {
    token = getRequestToken()
    const chat = token ? resolveChatWebViewUrl(src, token, resolveClientPlatform()) : undefined
    if (!chat) {
      status.value = 'error'
      toast({ title: '客服地址无效' })
      return
    }
    setTitle(chatSceneTitles[chat.scene])
    address.value = hideChatQuery(appendSafeAreaTop(chat.url))
  })

  /** A login that ended on a page above the chat: the same buyer's next one goes on where he was. */
  const isSameAccount = sameAccount()
  const session = useSessionStore()
  watch(
    () => session.token,
    (renewed) => {
      if (token && renewed && isSameAccount() && renewChatLogin(renewed)) token = renewed
    },
  )
  onPageShow(() => void (address.value && guardPageAccess(CHAT_PAGE)))

  /** A frame that was still opening may have left its login after the buyer's was forgotten. */
  const era = unsentEra()
  onScopeDispose(() => after(0, () => unsentEra() !== era && clearChatSession()))

  function handleChatWebViewMessage(messages: unknown[]): void {
    const contents = messages.map((message) =>
      typeof message === 'object' && message !== null && 'data' in message ? message.data : message,
    )
    if (contents.some(readAuthExpiredMessage)) void handleSessionExpired(true, token)
  }

  let isLeaving = false
  async function leaveChatWebView(): Promise<void> {
    if (isLeaving) return
    isLeaving = true
    try {
      await back()
    } catch {
      switchTabPage(USER_PAGE)
    }
  }

  return {
    status,
    address,
    attempt,
    handleChatWebViewMessage,
    leaveChatWebView,
    retry() {
      status.value = 'loading'
      attempt.value++
    },
  }
}
