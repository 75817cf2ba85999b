import { promptLogin } from '@/base/login/authCoordinator'
import { openPage } from '@/base/navigation/router'
import { CHAT_PAGE, USER_PAGE } from '@/base/pagePath'
import { resolveClientPlatform } from '@/base/request/clientPlatform'
import { getRequestToken } from '@/base/request/request'
import { after } from '@/host/clock'
import { errorMessageOr } from '@/host/error'
import { expectFrame } from '@/host/frame/frameFiles'
import { whenIdle } from '@/host/idle'
import { expectPage } from '@/host/pages'
import { toast } from '@/host/ui'
import { buildChatUrl, chatEmbeddedPage, type ChatLaunchContext } from './chatAddress'

/** ms after a page's first picture: until then it has the line for itself */
const LATER = 1500

let isExpected = false
/** In the setup of a page from which many go on to the chat: its files come while the buyer reads. */
export function expectCustomerService(): void {
  if (isExpected) return
  isExpected = true
  const fetchFiles = () =>
    Promise.all([expectPage(CHAT_PAGE), expectFrame(chatEmbeddedPage)]).catch(() => (isExpected = false))
  whenIdle(() => after(LATER, () => whenIdle(() => void fetchFiles())))
}

/** Opens the chat with a shop, a buyer or the platform; false when it did not open and the buyer knows why. */
export async function openCustomerService(context: ChatLaunchContext): Promise<boolean> {
  const token = getRequestToken()
  if (!token) {
    await promptLogin({ reason: 'missing', redirectUrl: USER_PAGE })
    return false
  }
  try {
    const src = buildChatUrl(context, token, resolveClientPlatform())
    await openPage(CHAT_PAGE, { src })
    return true
  } catch (failure) {
    toast({ title: errorMessageOr(failure, '客服暂不可用') })
    return false
  }
}
