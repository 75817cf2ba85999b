import { promptLogin } from '@/base/login/authCoordinator'
import { openPage } from '@/base/navigation/router'
import { USER_PAGE } from '@/base/pagePath'
import { resolveClientPlatform } from '@/base/request/clientPlatform'
import { getRequestToken } from '@/base/request/request'
import { errorMessageOr } from '@/host/error'
import { toast } from '@/host/ui'
import { buildChatUrl, type ChatLaunchContext } from './chatAddress'

/** Opens the chat with a shop, a buyer or the platform; false when it did not open and the buyer knows why. */
export async function openCustomerService(context: ChatLaunchContext): Promise<boolean> {
  const token = getRequestToken()
  if (!token) {
    await promptLogin({ reason: 'missing', redirectUrl: USER_PAGE })
    return false
  }
  try {
    const src = buildChatUrl(context, token, resolveClientPlatform())
    await openPage('/pages/chat-web-view/index', { src })
    return true
  } catch (failure) {
    toast({ title: errorMessageOr(failure, '客服暂不可用') })
    return false
  }
}
