import { after, now, random } from '@/host/clock'
import { isRefusal } from '../gateway/ChatTransport'
import { targetOf } from '../gateway/pelkoAdapter'
import type { PelkoManager } from '../gateway/PelkoManager'
import { localId, toChatMessage, type ChatMessage } from '../messages/message'
import { encodeMessagePayload } from '../messages/payloadCodec'
import { messageTypeOf, previewFor, type ChatPayload } from '../messages/payloads'
import { chatAPI, type PrepareSendResult } from '../server/chatAPI'
import type { MessageBook } from './messageBook'
import type { Outbox, Outgoing } from './outbox'
import { withMember, type ChatState, type KnownConversation } from './state'

/** ms after which an answer of the gateway is missed: it comes at once or hardly ever. */
const PATIENCE = 8000

const newClientMessageId = () => globalThis.crypto?.randomUUID?.() ?? `${now()}-${random()}`

interface Parts {
  state: ChatState
  manager: PelkoManager
  book: MessageBook
  outbox: Outbox
  /** Looks at the server's record: what is in doubt may stand there. */
  lookAgain: () => void
}

export function createSending({ state, manager, book, outbox, lookAgain }: Parts) {
  const preparing = new Map<string, Promise<PrepareSendResult>>()
  /** Of each conversation the send that the next one waits for. */
  const turns = new Map<string, Promise<void>>()

  async function prepare({ id, transportType }: KnownConversation): Promise<PrepareSendResult> {
    const result = await chatAPI.prepareSend(id)
    const isGroup = transportType === 2
    const target = isGroup ? result.pelkoGroupId : result.peerPelkoUserId
    if (!result.readyToSend || !target) throw new Error('会话暂未准备完成')
    book.change(id, { pelkoGroupId: isGroup ? target : undefined, peerPelkoUserId: isGroup ? undefined : target })
    state.preparedSendByConversation = withMember(state.preparedSendByConversation, id, result)
    return result
  }

  /** The connection stands, and the server has made the conversation ready at the gateway. */
  async function ensureSendReady(conversation: KnownConversation): Promise<PrepareSendResult> {
    const { id } = conversation
    const prepared = () => {
      const known = state.preparedSendByConversation[id]
      const target = targetOf(state.conversationsById[id] ?? conversation)
      return known && target && [known.pelkoGroupId, known.peerPelkoUserId].includes(target) ? known : undefined
    }
    const running = prepared() ?? preparing.get(id) ?? prepare(conversation)
    if (running instanceof Promise) {
      preparing.set(id, running)
      const forget = () => void preparing.delete(id)
      running.then(forget, forget)
    }
    const [result] = await Promise.all([running, manager.ensureConnected()])
    return result
  }

  async function attempt(outgoing: Outgoing, onSent: () => void): Promise<void> {
    const { conversationId, clientMessageId, text, records } = outgoing
    const conversation = state.conversationsById[conversationId]
    if (!conversation) throw new Error('会话暂未准备完成')
    await ensureSendReady(conversation)
    const { transportType } = conversation
    const targetId = targetOf(state.conversationsById[conversationId] ?? conversation)
    const transport = manager.activeTransport
    onSent()
    const answer = await transport.sendMessage({ transportType, targetId, text, records: [...records] })
    outbox.confirm(outgoing, answer.id)
    // it keeps the id of its copy, so that what is drawn stays: a picture would load again
    const sent = { ...toChatMessage(answer, conversationId, manager.userId), clientMessageId }
    book.addMessages(conversationId, [sent], [clientMessageId])
  }

  /** Resolves when the message is known to have arrived, by its answer or by the history. */
  async function deliver(outgoing: Outgoing): Promise<void> {
    for (let isFirst = true; ; isFirst = false) {
      let isOnItsWay = false
      let stopWaiting = () => {}
      try {
        return await attempt(outgoing, () => {
          isOnItsWay = true
          stopWaiting = after(PATIENCE, () => {
            outgoing.isInDoubt = true
            lookAgain()
          })
        })
      } catch (failure) {
        const mayHaveArrived = isOnItsWay && !isRefusal(failure)
        const reason = failure instanceof Error ? failure.message : ''
        if (isFirst && !mayHaveArrived && /group|member|permission|群组|成员|权限/i.test(reason)) {
          const { conversationId } = outgoing
          state.preparedSendByConversation = withMember(state.preparedSendByConversation, conversationId, undefined)
          continue
        }
        outgoing.isInDoubt = mayHaveArrived
        throw failure
      } finally {
        stopWaiting()
      }
    }
  }

  /** Shows the message at once, and sends it after `before`. Fails when nobody can say that the message has arrived. */
  function sendPayload(conversationId: string, payload: ChatPayload, before?: Promise<void>): Promise<void> {
    const clientMessageId = newClientMessageId()
    const text = previewFor(payload)
    const records = encodeMessagePayload(payload)
    const sentAfter = book.newestKnown(conversationId)
    const local: ChatMessage = {
      messageId: localId(clientMessageId),
      clientMessageId,
      conversationId,
      text,
      payload,
      sequenceId: '',
      // below all that is there already, whatever the clocks say
      deliveryDate: new Date(Math.max(manager.serverTime, sentAfter?.deliveryDate.getTime() ?? 0)),
      senderId: manager.userId,
      messageType: messageTypeOf[payload.kind],
      sendState: 'sending',
      isSelf: true,
    }
    return new Promise((resolve, reject) => {
      const outgoing: Outgoing = {
        clientMessageId,
        conversationId,
        text,
        records,
        sentAfter,
        isInDoubt: false,
        onFound: resolve,
      }
      outbox.add(outgoing)
      book.addMessages(conversationId, [local])
      const send = () => deliver(outgoing)
      const delivery = before ? before.then(send, send) : send()
      delivery.then(resolve, (failure: unknown) => {
        book.markFailed(conversationId, clientMessageId)
        if (outgoing.isInDoubt) lookAgain()
        else outbox.remove(outgoing)
        reject(failure)
      })
    })
  }

  /** After what is being sent to this conversation: messages arrive in the order in which they were chosen. */
  function inTurn(conversationId: string, send: () => Promise<void>): Promise<void> {
    const turn = (turns.get(conversationId) ?? Promise.resolve()).then(send, send)
    turns.set(conversationId, turn)
    return turn
  }

  /** `make` prepares what is sent, an upload or a card; it goes to this conversation wherever the buyer is by then. */
  const sendMade = (conversation: KnownConversation, make: () => Promise<ChatPayload>): Promise<void> =>
    inTurn(conversation.id, async () => {
      await ensureSendReady(conversation)
      await sendPayload(conversation.id, await make())
    })

  return {
    ensureSendReady,
    sendMade,
    sendText(id: string, text: string): Promise<void> {
      const turn = sendPayload(id, { kind: 'text', text }, turns.get(id))
      turns.set(id, turn)
      return turn
    },
    clear(): void {
      preparing.clear()
      turns.clear()
    },
  }
}
