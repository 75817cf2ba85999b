import { bootstrapChatSession, type ChatLaunchContext } from '../launch/launch'
import { chatAPI, type ChatLoginSession, type PrepareSendResult } from './chatAPI'
import type { ChatConversation } from './conversations'

/** The conversation to open; none for the list. */
export function resolveLaunchConversation(context: ChatLaunchContext): Promise<ChatConversation | undefined> {
  switch (context.scene) {
    case 'merchant-support':
      return chatAPI.getOrCreateMerchantConversation(context.shopId ?? '')
    case 'recruit-direct':
      return chatAPI.getOrCreateRecruitConversation(context.peerBuyerId ?? '')
    case 'platform-support':
      return chatAPI.getOrCreatePlatformConversation()
    case 'conversation-list':
      return Promise.resolve(undefined)
  }
}

interface FirstAnswers {
  session?: Promise<ChatLoginSession>
  conversation?: Promise<ChatConversation | undefined>
  /** of that conversation, once the server has made it ready at the gateway */
  prepared?: Promise<PrepareSendResult | undefined>
}
let answers: FirstAnswers = {}

/** Every opening needs these, so they are on their way while the page sets itself up. */
export function askFirst(): void {
  try {
    const { context } = bootstrapChatSession()
    const conversation = resolveLaunchConversation(context)
    const prepared = conversation.then((one) => one && chatAPI.prepareSend(one.id))
    answers = { conversation, prepared, session: chatAPI.createLoginSession() }
    for (const answer of Object.values(answers)) answer.catch(() => {}) // whoever takes it sees it fail
  } catch {
    // what is wrong with the launch the entry view finds out and tells
  }
}

/** Each is there once: what is asked for again is asked anew. */
export function takeFirst<K extends keyof FirstAnswers>(name: K): FirstAnswers[K] {
  const answer = answers[name]
  answers = { ...answers, [name]: undefined }
  return answer
}
