import { after, now, random } from '@/host/clock'
import { isHidden, takeTabTurn } from '@/host/frame/kit'
import { isRefusal } from '../gateway/ChatTransport'
import { targetOf } from '../gateway/pelkoAdapter'
import type { PelkoManager } from '../gateway/PelkoManager'
import { localId, toChatMessage, type ChatMessage } from '../messages/message'
import { messageTypeOf, type ChatPayload } from '../messages/payloads'
import { chatAPI, type PrepareSendResult } from '../server/chatAPI'
import { takeFirst } from '../server/firstAnswers'
import { UnmadeError, type Failures } from './failures'
import type { MessageBook } from './messageBook'
import { toOutgoing, type Outbox, type Outgoing, type Unsent } from './outbox'
import { withMember, type ChatState, type KnownConversation } from './state'

/** ms after which an answer of the gateway is missed: it comes at once or hardly ever. */
const PATIENCE = 8000
/** ms: what the gateway takes late stands in its record by then */
const SECOND_LOOK = 5000
/** ms within which a buyer has not read of a failure: a browser that leaves a page ends its requests just before */
const UNREAD = 1000

const newClientMessageId = () => globalThis.crypto?.randomUUID?.() ?? `${now()}-${random()}`

interface Parts {
  state: ChatState
  failures: Failures
  manager: PelkoManager
  book: MessageBook
  outbox: Outbox
  /** Looks at the server's record: what is in doubt may stand there. */
  look: () => void
  /** False when the messages could not be loaded. */
  loadHistory: (conversationId: string) => Promise<boolean>
}

export function createSending({ state, failures, manager, book, outbox, look, loadHistory }: Parts) {
  const preparing = new Map<string, Promise<PrepareSendResult>>()
  /** Of each conversation the send that the next one waits for. */
  const turns = new Map<string, Promise<void>>()
  /** What could not be made just now */
  let unread: ChatState['uploads'] = []

  async function prepare({ id, transportType }: KnownConversation): Promise<PrepareSendResult> {
    const early = await takeFirst('prepared')
    const result = early?.conversationId === id ? early : await chatAPI.prepareSend(id)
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

  /** Nobody has answered for it: the server's record tells what became of it. The buyer waits for two looks. */
  function lookFor(outgoing: Outgoing): void {
    if (outgoing.fate === 'doubt' || !outbox.has(outgoing)) return
    outgoing.fate = 'doubt'
    look()
    after(SECOND_LOOK, () => {
      outgoing.isOverdue = true
      look()
    })
    after(SECOND_LOOK + PATIENCE, () => !isHidden() && outbox.giveUp([outgoing])) // no look comes to an end
  }

  /** Fails when the message can't have arrived. */
  async function deliver(outgoing: Outgoing): Promise<void> {
    for (let isFirst = true; ; isFirst = false) {
      let stopWaiting = () => {}
      try {
        await attempt(outgoing, () => {
          outgoing.fate = 'out'
          stopWaiting = after(PATIENCE, () => lookFor(outgoing))
        })
        return
      } catch (failure) {
        if (outgoing.fate !== 'waiting' && !isRefusal(failure)) return lookFor(outgoing)
        outgoing.fate = 'waiting'
        const reason = failure instanceof Error ? failure.message : ''
        if (!isFirst || !/group|member|permission|群组|成员|权限/i.test(reason)) throw failure
        const { conversationId } = outgoing
        state.preparedSendByConversation = withMember(state.preparedSendByConversation, conversationId, undefined)
      } finally {
        stopWaiting()
      }
    }
  }

  const copyOf = (outgoing: Outgoing, sendState: 'sending' | 'failed'): ChatMessage => ({
    messageId: localId(outgoing.clientMessageId),
    clientMessageId: outgoing.clientMessageId,
    conversationId: outgoing.conversationId,
    text: outgoing.text,
    payload: outgoing.payload,
    sequenceId: '',
    deliveryDate: outgoing.sentAt,
    senderId: manager.userId,
    messageType: messageTypeOf[outgoing.payload.kind],
    sendState,
    isSelf: true,
  })

  /**
   * Shows the message at once, and sends it after `before`. Resolves when it is known to have arrived, by its answer or by
   * the history; fails when it has not, or nobody can say. `onArrived` hears of it even after that.
   */
  function sendPayload(
    conversationId: string,
    payload: ChatPayload,
    { before, onArrived }: { before?: Promise<void>; onArrived?: () => void } = {},
  ): Promise<void> {
    const sentAfter = book.newestKnown(conversationId)
    // below all that is there already, whatever the clocks say
    const sentAt = new Date(Math.max(manager.serverTime, sentAfter?.deliveryDate.getTime() ?? 0))
    const clientMessageId = newClientMessageId()
    return new Promise((resolve, reject) => {
      let told: unknown
      const fail = (failure: unknown) => {
        told = failure
        book.setSendState(conversationId, clientMessageId, 'failed')
        reject(failure)
      }
      const onFound = () => {
        resolve()
        failures.takeBack(told)
        onArrived?.()
      }
      const outgoing = toOutgoing(
        { clientMessageId, conversationId, payload, sentAt, sentAfter },
        { fate: 'waiting', onFound, onMissing: () => fail(new Error('发送失败')) },
      )
      outbox.add(outgoing)
      book.addMessages(conversationId, [copyOf(outgoing, 'sending')])
      const send = () => deliver(outgoing)
      const delivery = before ? before.then(send, send) : send()
      delivery.catch(fail)
    })
  }

  /** After what is being sent to this conversation: messages arrive in the order in which they were chosen. */
  function sendInTurn(conversationId: string, send: () => Promise<void>): Promise<void> {
    const turn = (turns.get(conversationId) ?? Promise.resolve()).then(send, send)
    turns.set(conversationId, turn)
    return turn
  }

  /** It is taken back when the message is found to have arrived. */
  function failureOf(outgoing: Outgoing): Error {
    const failure = new Error('发送失败')
    const { onFound } = outgoing
    outgoing.onFound = () => {
      onFound()
      failures.takeBack(failure)
    }
    return failure
  }

  /**
   * Sends what has failed once more, unless it has arrived after all. While nobody can say, it stays as it is, and this fails.
   * A doubled tab may offer it too: they take turns, and each looks first. Only whoever has the turn here asks for that one,
   * or the two would wait for each other.
   */
  async function sendAgain(conversationId: string, clientMessageId: string): Promise<void> {
    const outgoing = outbox.of(conversationId).find((one) => one.clientMessageId === clientMessageId)
    if (!outgoing) return
    book.setSendState(conversationId, clientMessageId, 'sending')
    const endTurn = await takeTabTurn(`chat ${conversationId}`)
    try {
      outgoing.fate = 'doubt'
      const isKnown = await loadHistory(conversationId)
      if (!outbox.has(outgoing)) return
      if (!isKnown) {
        book.setSendState(conversationId, clientMessageId, 'failed')
        throw failureOf(outgoing)
      }
      outbox.remove(outgoing)
      book.addMessages(conversationId, [], [clientMessageId])
      await sendPayload(conversationId, outgoing.payload, { onArrived: outgoing.onFound })
    } finally {
      endTurn()
    }
  }

  /** `make` prepares what is sent, an upload or a card; it goes to this conversation wherever the buyer is by then. */
  function sendMade(
    conversation: KnownConversation,
    name: string,
    make: () => Promise<ChatPayload>,
    onArrived?: () => void,
  ): Promise<void> {
    const { id } = conversation
    const upload = { conversationId: id, name }
    const forget = () => void (state.uploads = state.uploads.filter((one) => one !== upload))
    state.uploads = [...state.uploads, upload]
    const fail = (failure: unknown) => {
      forget()
      unread = [...unread, upload]
      after(UNREAD, () => (unread = unread.filter((one) => one !== upload)))
      throw new UnmadeError(name, failure)
    }
    // whoever sends a card anew that stands there as failed means that one, and it may have arrived
    const failed = book.messagesOf(id).filter(({ sendState }) => sendState === 'failed')
    const send = async () => {
      const payload = await ensureSendReady(conversation).then(make).catch(fail)
      forget()
      const content = JSON.stringify(payload)
      const same = failed.find((one) => JSON.stringify(one.payload) === content)
      return same?.clientMessageId ? sendAgain(id, same.clientMessageId) : sendPayload(id, payload, { onArrived })
    }
    return sendInTurn(id, send)
  }

  return {
    ensureSendReady,
    /** What dies with the page, since it is no message yet. */
    unmade: (): ChatState['uploads'] => [...state.uploads, ...unread],
    sendMade,
    /** It is shown at once, and goes out when its turn comes. */
    sendText(id: string, text: string): Promise<void> {
      const turn = sendPayload(id, { kind: 'text', text }, { before: turns.get(id) })
      turns.set(id, turn)
      return turn
    },
    sendAgain(id: string, clientMessageId: string): Promise<void> {
      book.setSendState(id, clientMessageId, 'sending')
      return sendInTurn(id, () => sendAgain(id, clientMessageId))
    },

    /**
     * What the buyer left unsent, and a page that is gone: it stands there as failed when the history doesn't hold it. It may
     * have arrived even if it never went out there: a doubled tab holds it too, and may have sent it.
     */
    takeUp(conversationId: string, messages: readonly Unsent[]): void {
      const taken = messages.map((unsent) => {
        const show = () => book.addMessages(conversationId, [copyOf(outgoing, 'failed')])
        const outgoing: Outgoing = toOutgoing(unsent, { fate: 'doubt', onFound() {}, onMissing: show })
        outbox.add(outgoing)
        return outgoing
      })
      void loadHistory(conversationId).then(() => taken.forEach((one) => outbox.has(one) && one.onMissing()))
      if (taken.length) after(SECOND_LOOK, look)
    },

    clear(): void {
      preparing.clear()
      turns.clear()
    },
  }
}
