/*
 * Runs the whole chat store against a simulated platform, which it reaches through Line
 * connections and a faked page, all on fake time. Each test gets a fresh platform, page and store,
 * causes trouble by setting fields of the platform or cutting its connections, and then compares
 * what the buyer would see. Nothing that waits for a timer moves by itself: such a call is started
 * first, settle() moves the clock, and its promise is awaited after that. Some tests put another
 * store into the shared variable, and the helpers then act on that one.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { forgetUnsent } from '@/shared/chat/unsentKeys'
import { PelkoManager } from '../gateway/PelkoManager'
import type { ChatMessage } from '../messages/message'
import type { OssImagePayload } from '../messages/payloads'
import { ResponseError } from '../pelko-client/ResponseError'
import { fakePage } from '../testing'
import { createChatStore, type ChatStore } from './chatStore'
import { Line, Platform } from './testing'

/**
 * The resolvers of uploads that have begun. An upload stays pending until a test takes its
 * resolver out and calls it, so the length tells how many are running.
 */
const uploads: ((payload: OssImagePayload) => void)[] = []
vi.mock('../media/upload', () => ({
  uploadChatImage: () => new Promise<OssImagePayload>((resolve) => uploads.push(resolve)),
  uploadChatVideo: vi.fn(),
}))

let platform: Platform
let store: ChatStore
let page: ReturnType<typeof fakePage>
const newStore = () => createChatStore(new PelkoManager((onLost) => new Line(platform, onLost)))
beforeEach(() => {
  vi.useFakeTimers({ now: 2_000_000 })
  platform = new Platform()
  page = fakePage({ httpFetch: platform.httpFetch })
  store = newStore()
})
afterEach(() => {
  vi.restoreAllMocks()
  store.dispose()
  page.restore()
  vi.useRealTimers()
})

/**
 * Resolves once the fake clock has passed ms, which makes it fit for delaying a mocked answer. It
 * doesn't move the clock; settle() does that.
 */
const settled = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms))
const settle = (ms = 0) => vi.advanceTimersByTimeAsync(ms)
const texts = () => store.activeMessages.value.map(({ text, sendState }) => `${text} ${sendState}`)

async function open() {
  await store.initialize({ scene: 'merchant-support', clientPlatform: '2', shopId: '31' })
  await store.openConversation('1')
}

async function openWithCard() {
  const ids = { id: '7', supplierId: '8', shopId: '31' }
  platform.productCard = { ...ids, messageType: 4, version: 1, status: 4, minPrice: 1, preview: '面粉' }
  await store.initialize({ scene: 'merchant-support', clientPlatform: '2', shopId: '31', spuId: '7' })
  await store.openConversation('1')
}

it('says that the first messages are on their way, and asks anew for those that failed before the view came', async () => {
  platform.say('11', '早')
  const query = vi.spyOn(Line.prototype, 'queryHistory')
  // Spoils the load that initialize starts. As that one doesn't count as loaded, openConversation
  // has to ask again instead of relying on it.
  query.mockRejectedValueOnce(new Error('busy'))
  await store.initialize({ scene: 'merchant-support', clientPlatform: '2', shopId: '31' })
  platform.say('11', '晚')
  // Answers newest first, as the reversal shows, and only after a second. At 500 ms the view
  // therefore has just the message that came live, and historyLoading must still be true.
  query.mockReturnValueOnce(settled(1000).then(() => platform.messagesOf('1').reverse()))
  const opening = store.openConversation('1')
  await settle(500)
  expect([texts(), store.state.historyLoading]).toEqual([['晚 sent'], true])
  await settle(500)
  await opening
  expect([texts(), store.state.historyLoading]).toEqual([['早 sent', '晚 sent'], false])
})

it('shows a message once, as sent, when only its answer was lost', async () => {
  platform.say('11', '在吗', '5') // an earlier one of the same words is not it
  await open()
  platform.loses = 'answer'
  const lost = store.sendText('在吗')
  await settle()
  expect(texts()).toEqual(['在吗 sent', '在吗 sending'])
  // The platform has the message, but its answer will never come. Once the connection is back, the
  // store has to recognise its own message there and resolve the send, without taking the earlier
  // 在吗 for it.
  platform.cut()
  await lost
  expect(texts()).toEqual(['在吗 sent', '在吗 sent'])

  // The counterpart: here the message itself is lost, so looking again finds nothing and it must
  // end as failed.
  platform.loses = 'message'
  void store.sendText('还在吗').catch(() => {})
  await settle()
  platform.cut()
  await settle(60_000)
  expect(texts()).toEqual(['在吗 sent', '在吗 sent', '还在吗 failed'])
})

it('does not wait a minute for an answer that was lost on a living connection', async () => {
  await open()
  platform.loses = 'answer'
  const sending = store.sendText('在吗')
  // If the send needed longer than these 10 seconds, the await below would hang, since nothing
  // moves the clock any more.
  await settle(10_000)
  await sending
  expect(texts()).toEqual(['在吗 sent'])
})

it('tells soon that a text was swallowed, and sends it again on demand', async () => {
  await open()
  platform.loses = 'message'
  const swallowed = store.sendText('在吗').catch(() => 'failed')
  // Brackets the moment of giving up: at 12.9 seconds the text still counts as sending, at 13.1
  // seconds it has failed and isSending is false again.
  await settle(12_900)
  expect([texts(), store.isSending.value]).toEqual([['在吗 sending'], true])
  await settle(200)
  expect([texts(), store.isSending.value, await swallowed]).toEqual([['在吗 failed'], false, 'failed'])

  const again = () => Promise.all(store.activeMessages.value.map(store.sendAgain))
  // Sending again without a connection must fail too, and leave the text there as failed, ready
  // for the next attempt.
  platform.isDown = true
  platform.cut()
  const blind = again().catch(() => 'failed')
  await settle(10_000)
  expect([texts(), await blind]).toEqual([['在吗 failed'], 'failed'])
  platform.isDown = false
  await again()
  await settle(60_000)
  // The extra minute gives a belated second copy time to appear; the platform must still hold a
  // single message.
  expect([texts(), platform.messages.length]).toEqual([['在吗 sent'], 1])
})

it('sends a card once that the buyer sends anew after nobody could say whether it had arrived', async () => {
  await openWithCard()
  const send = () => store.sendContextCard('product').catch(() => 'failed')
  platform.loses = 'answer'
  const lost = send()
  await settle()
  // The card has arrived, but with the platform down the store can't look for it. It has to call
  // the card failed although it may be there.
  platform.isDown = true
  platform.cut()
  await settle(20_000)
  const unheard = await lost
  const blind = send()
  await settle(1000)
  expect([unheard, await blind, texts()]).toEqual(['failed', 'failed', ['面粉 failed']])
  platform.isDown = false
  void store.recover() // may find it before its turn comes
  const again = send()
  await settle(1000)
  // The new send must find the card that arrived the first time: it resolves, the one entry turns
  // to sent, and the platform still holds one message.
  expect([await again, texts(), platform.messages.length]).toEqual([undefined, ['面粉 sent'], 1])
})

it('sends a failed text and a failed card again in one moment', async () => {
  await openWithCard()
  // The clock has to move while both sends are pending, so settle() is part of the same wait.
  // allSettled keeps a refusal of one from ending the wait for the other.
  const sendCardAnd = (sendText: () => Promise<void>) =>
    Promise.allSettled([sendText(), store.sendContextCard('product'), settle(60_000)])
  const refusal = ResponseError.from({ requestId: '1', code: 5102 })
  // Two refusals, one for the text and one for the card. Later calls reach the real method again,
  // so the second round can succeed.
  vi.spyOn(Line.prototype, 'sendMessage').mockRejectedValueOnce(refusal).mockRejectedValueOnce(refusal)
  await sendCardAnd(() => store.sendText('在吗'))
  expect(texts().sort()).toEqual(['在吗 failed', '面粉 failed'])
  const failed = store.activeMessages.value.find(({ text }) => text === '在吗') as ChatMessage
  await sendCardAnd(() => store.sendAgain(failed))
  expect(texts().sort()).toEqual(['在吗 sent', '面粉 sent'])
})

it('tells what has failed until that very thing has come off', async () => {
  await open()
  store.state.launchContext = { scene: 'merchant-support', clientPlatform: '2', shopId: '31', spuId: '8' }
  const { state, failures } = store
  await store.loadContextCard('product')
  // A history load that succeeds must not wipe out the message about the card: a failure ends only
  // with its own kind.
  await store.loadHistory()
  expect(state.error).toBe('商品卡片契约未就绪')

  failures.tell('send', ResponseError.from({ requestId: '8941', code: 5102, reason: '消息包含违规内容' }), '发送失败')
  expect(state.error).toBe('消息包含违规内容')
  platform.productCard = { messageType: 4, version: 1, status: 2 } // off the shelf: there is nothing to show, or to mend
  await store.loadContextCard('product')
  failures.end('send')
  // The card's failure ended with the load above, so once the send failure ends as well, nothing
  // older may come back into view.
  expect([state.error, state.contextProductCard]).toEqual(['', undefined])
  await expect(store.sendSelectedCard('product', '8')).rejects.toThrow('商品已下架')

  platform.loses = 'message'
  store.sendText('在吗').catch((failure) => failures.tell('send', failure, ''))
  await settle(14_000)
  expect(state.error).toBe('发送失败')
  platform.say('11', '在吗', '5') // it was only late
  await store.loadHistory()
  expect([state.error, texts()]).toEqual(['', ['在吗 sent']])

  // Taken before the spy replaces it; calling the method through the prototype inside the mock
  // would call the mock itself.
  const { sendMessage } = Line.prototype
  vi.spyOn(Line.prototype, 'sendMessage').mockImplementation(async function (this: Line, request) {
    await settled(20_000)
    return sendMessage.call(this, request)
  })
  store.sendText('还在吗').catch((failure) => failures.tell('send', failure, ''))
  // At 14 seconds the send counts as failed, though the delayed request has not even gone out. It
  // does at 20 seconds, and the success must then turn the text to sent and remove the error.
  await settle(14_000)
  expect(state.error).toBe('发送失败')
  await settle(6000)
  expect([state.error, texts()]).toEqual(['', ['在吗 sent', '还在吗 sent']])
})

it('finds the shop of a conversation whose detail has not come, or not yet', async () => {
  await store.initialize({ scene: 'conversation-list', clientPlatform: '2' })
  // Not awaited on purpose: findShopId has to join the detail load that is under way. This launch
  // context names no shop that it could fall back on.
  const opening = store.openConversation('2')
  expect(await store.findShopId()).toBe('32')
  await opening
  // Both the detail load of the opening and the new one that findShopId starts get lost, so it
  // must reject. A failed load isn't kept, which is why asking again further down can succeed.
  platform.isLost = () => true
  await store.openConversation('3')
  await expect(store.findShopId()).rejects.toThrow()
  platform.isLost = () => false
  await store.loadHistory()
  expect([await store.findShopId(), store.state.error]).toEqual(['33', ''])
})

it('keeps what was not sent until the buyer is back, whoever comes in between', async () => {
  await open()
  store.unsent.keepDraft('1', '明天')
  for (const loses of ['answer', 'message'] as const) {
    platform.loses = loses
    store.sendText(loses).catch(() => {})
    await settle(8000) // the second one waits for the first
  }
  // This upload is never finished, so there is no message to restore as failed. Only its name
  // survives, and takeLost tells it.
  void store.sendImage(new File([], '1', { type: 'image/png' }))
  const leave = async () => {
    // The order matters: clear() empties the outbox and the unsent texts, so they have to be kept
    // before it.
    store.unsent.keep()
    await store.clear()
    store.dispose()
    store = newStore()
  }
  const all = () => [texts(), store.unsent.draftOf('1'), store.unsent.takeLost('1')]
  await leave()
  await open()
  expect(all()).toEqual([['answer sent', 'message failed'], '明天', ['图片']])

  await leave()
  platform.buyerId = '7'
  await open()
  // Another buyer sees what has arrived in the conversation, but neither the failed text nor the
  // draft nor the lost picture.
  expect(all()).toEqual([['answer sent'], '', []])
  await leave()
  platform.buyerId = '5'
  await open()
  // The first buyer gets his draft and his failed text back. The picture is missing because
  // takeLost has already told it once.
  expect(all()).toEqual([['answer sent', 'message failed'], '明天', []])

  // The store still holds the texts in memory, and leave() calls keep() once more. That must not
  // bring back what was just forgotten.
  forgetUnsent() // he logs out while the chat is still there
  await leave()
  await open()
  expect(all()).toEqual([['answer sent'], '', []])
})

it.each([
  [0, ['商品']],
  [1000, []],
])(
  'tells on return what had failed %i ms before: a browser ends the requests of a page that it leaves',
  async (ms, told) => {
    await open()
    await expect(store.sendSelectedCard('product', '8')).rejects.toThrow()
    await settle(ms)
    store.unsent.keep()
    store.dispose()
    store = newStore()
    await open()
    expect(store.unsent.takeLost('1')).toEqual(told)
  },
)

it('sends once what two tabs offer again, since one was made from the other', async () => {
  await open()
  platform.isDown = true
  platform.cut()
  store.sendText('在吗').catch(() => {})
  await settle(1000)
  store.unsent.keep()
  store.dispose()
  platform.isDown = false
  // Copied before a tab opens, as opening may change what is kept. Each tab then starts from the
  // same leftovers, as a duplicated tab would.
  const left = [...page.kept]
  const tabs = []
  // The loop assigns the shared variable, so that open(), texts() and again() work on the tab
  // whose turn it is.
  for (store of [newStore(), newStore()]) {
    left.forEach(([key, text]) => page.kept.set(key, text))
    await open()
    await settle()
    tabs.push(store)
  }
  const again = () => Promise.all(store.activeMessages.value.map(store.sendAgain)).catch(() => {})
  vi.spyOn(Line.prototype, 'sendMessage').mockRejectedValueOnce(ResponseError.from({ requestId: '1', code: 5102 }))
  await again() // the second tab is refused
  expect(texts()).toEqual(['在吗 failed'])
  // The first tab delivers the text. The second, whose own attempt was refused, then offers the
  // same one and must show it as sent without adding a second message.
  for (store of tabs) {
    await again()
    expect(texts()).toEqual(['在吗 sent'])
  }
  expect(platform.messages).toHaveLength(1)
  tabs.forEach((tab) => tab.dispose())
})

it('goes on where another chat over it was left: with its draft, and what was not sent', async () => {
  await open()
  store.unsent.keepDraft('1', '请问')
  const upper = newStore()
  await upper.initialize({ scene: 'conversation-list', clientPlatform: '2' })
  await upper.openConversation('1')
  expect(upper.unsent.draftOf('1')).toBe('请问')
  upper.unsent.keepDraft('1', '请问明天')
  platform.loses = 'message'
  upper.sendText('有货吗').catch(() => {})
  await settle(1000)
  upper.unsent.keep()
  upper.dispose()
  // The lower chat has had the conversation open all along. comeBack restores what is kept for it
  // before it recovers, which brings the failed text and the newer draft.
  await store.comeBack()
  await settle()
  expect([texts(), store.unsent.draftOf('1')]).toEqual([['有货吗 failed'], '请问明天'])
})

it('loads all that a break has kept from the buyer, and counts it as unread', async () => {
  platform.say('11', '0')
  await open()
  // The connection stays up but passes on nothing live, so the 130 messages can reach the store
  // only through the history it loads after the cut.
  platform.lines.forEach((line) => (line.hear = undefined))
  for (let i = 1; i <= 130; i++) platform.say('11', String(i))
  platform.cut()
  await settle()
  expect(store.activeMessages.value.map(({ text }) => Number(text))).toEqual(Array.from({ length: 131 }, (_, i) => i))
  // Message 0 was never marked as read either, so the 130 new ones make 131.
  expect(store.activeConversation.value?.unreadCount).toBe(131)

  const last = store.activeMessages.value[130]
  store.markRead(last?.messageId ?? '')
  await settle(500)
  expect([platform.reads, store.activeConversation.value?.unreadCount]).toEqual([['1'], 0])
})

it('counts nothing as unread that stands above what was read', async () => {
  platform.say('11', '0')
  await open()
  platform.lines.forEach((line) => (line.hear = undefined))
  for (let i = 1; i <= 130; i++) platform.say('11', String(i))
  const { queryHistory } = Line.prototype
  vi.spyOn(Line.prototype, 'queryHistory').mockImplementation(async function (this: Line, query) {
    // Holds back the older pages alone. The newest message is thus marked as read while those
    // above it are still missing, and their late arrival must not raise the count again.
    if (query.cursor) await settled(2000)
    return queryHistory.call(this, query)
  })
  platform.cut()
  await settle()
  store.markRead(store.activeMessages.value.slice(-1)[0]?.messageId ?? '')
  await settle(5000)
  expect([store.activeMessages.value.length, store.activeConversation.value?.unreadCount]).toEqual([131, 0])
})

it('shows in the list what went out last, and everybody who has written', async () => {
  platform.listed = [['4', '5'], ['6'], ['1']]
  await store.initialize({ scene: 'conversation-list', clientPlatform: '2' })
  // The other ids listed before 1 don't show up, so loading must not stop at a group that leaves
  // nothing to show.
  expect(store.state.conversationOrder).toEqual(['1'])

  platform.say('11', '在吗', '5')
  await store.openConversation('1')
  platform.loses = 'message'
  store.sendText('还在吗').catch(() => {})
  await settle()
  platform.cut()
  await settle(60_000)
  expect([texts(), store.activeConversation.value?.lastMessagePreview]).toEqual([
    ['在吗 sent', '还在吗 failed'],
    '在吗',
  ])

  store.leaveConversation()
  platform.listed = [['1', '2']]
  platform.say('12', '新来的')
  await settle()
  // The second newcomer writes right after the first has caused a refresh. Even if refreshes are
  // spaced out, his must still follow within the 5 seconds.
  platform.listed = [['1', '2', '3']]
  platform.say('13', '我也是')
  await settle(5000)
  expect(store.state.conversationOrder).toHaveLength(3)
})

it('forgets what a shop has taken back while the connection was broken, and has read what stood above it', async () => {
  const left = platform.say('11', '您好')
  await open()
  await settle(1)
  const gone = platform.say('11', '每箱50元')
  expect([texts(), store.activeConversation.value?.unreadCount]).toEqual([['您好 sent', '每箱50元 sent'], 2])
  store.markRead(gone.id)
  // Removed without any recall notice: the store can learn of it only by loading the history again
  // after the cut.
  platform.messages.pop()
  platform.cut()
  await settle()
  expect([texts(), store.activeConversation.value?.unreadCount]).toEqual([['您好 sent'], 1])
  // This message is older than the vanished one that was marked before. That earlier mark must not
  // keep this one from going out.
  store.markRead(left.id)
  await settle(500)
  expect([platform.reads, store.activeConversation.value?.unreadCount]).toEqual([['1'], 0])
})

it('leaves a way to what a break has kept from an empty conversation', async () => {
  await open()
  platform.lines.forEach((line) => (line.hear = undefined))
  for (let i = 1; i <= 60; i++) platform.say('11', String(i))
  platform.cut()
  await settle()
  // The conversation was empty before the break, so no known message marks where the gap ends.
  // Asking for older ones must still reach all 60.
  await store.loadHistory(true)
  expect(texts()).toHaveLength(60)
})

it('replaces a connection that has died without a word', async () => {
  await open()
  platform.lines.forEach((line) => (line.isSilent = true))
  platform.say('11', '在吗')
  // The connection reports no loss. Within 15 seconds the store has to conclude from the missing
  // answer that it is dead, and load over a new one.
  void store.loadHistory()
  await settle(15_000)
  expect(texts()).toEqual(['在吗 sent'])
})

it('keeps what it knows of the open conversation, whatever the list says', async () => {
  await open()
  platform.say('11', '新的')
  // The list now leaves out the open conversation. It must stay in the order, together with its
  // shop, its unread count and its preview.
  platform.listed = [['2']]
  await store.loadConversationPage(1, true)
  expect(store.state.conversationOrder).toHaveLength(2)
  expect(store.activeConversation.value).toMatchObject({ shopId: '31', unreadCount: 1, lastMessagePreview: '新的' })
})

it('connects again by itself, however long that takes', async () => {
  await open()
  platform.isDown = true
  platform.cut()
  await settle(100_000)
  expect(store.state.error).toBe('聊天服务器连接失败，请稍后重试')
  platform.isDown = false
  platform.say('11', '我回来了')
  // Also limits the pause between attempts: after 100 seconds of failures the next one must still
  // come within 30 seconds.
  await settle(30_000)
  expect([store.state.error, texts()]).toEqual(['', ['我回来了 sent']])
})

it('leaves a gateway in peace that takes each login and ends the connection', async () => {
  await open()
  platform.isRestarting = true
  platform.cut()
  await settle(60_000)
  // Each login succeeds here, so a success alone must not reset the waiting time; connecting again
  // at once would run up far more than 15 in a minute.
  expect(platform.logins).toBeLessThan(15)
  platform.isRestarting = false
  await settle(60_000)
  const { logins } = platform
  platform.cut() // it has held for long: the next loss is mended at once
  await settle(10)
  expect([store.canSend.value, platform.logins]).toEqual([true, logins + 1])
})

it('leaves the chat to another phone until the buyer wants it here again', async () => {
  await open()
  platform.cut({ isPushedOut: true })
  platform.say('11', '给新手机')
  await store.sendText('还在吗').catch(() => {})
  await store.recover() // the network was gone for a moment
  await settle(60_000)
  // Neither a send, nor recover(), nor a minute of waiting may log in again: that would take the
  // chat away from the other phone.
  expect([platform.logins, store.isPushedOut.value, texts()]).toEqual([1, true, ['还在吗 failed']])
  await store.comeBack()
  expect([platform.logins, store.isPushedOut.value, store.canSend.value]).toEqual([2, false, true])
  expect(texts()).toContain('给新手机 sent')

  // Keeps a recovery waiting for a minute. The buyer's return must not queue behind it, and a
  // push-out that comes in just then must not win over his wish.
  vi.spyOn(Line.prototype, 'queryHistory').mockReturnValueOnce(settled(60_000).then(() => []))
  void store.recover()
  await settle()
  void store.comeBack() // while the last look still waits on a connection that has died
  platform.cut({ isPushedOut: true })
  await settle()
  expect([store.isPushedOut.value, store.canSend.value]).toEqual([false, true])
})

it('marks two conversations as read that were left in a hurry', async () => {
  await open()
  await store.loadConversationPage(1, true)
  for (const id of ['1', '2']) {
    await store.openConversation(id)
    const { id: messageId } = platform.say(`1${id}`, '看这里')
    store.markRead(messageId)
    // Leaves before the mark has gone out, as markRead sends it a little later. The mark for 2
    // must not replace the one still waiting for 1.
    store.leaveConversation()
  }
  await settle(500)
  expect(platform.reads).toEqual(['1', '2'])
})

it('marks as read in the end what was read on a bad line', async () => {
  await open()
  store.markRead(platform.say('11', '看这里').id)
  const isLost = vi.spyOn(platform, 'isLost').mockReturnValueOnce(true)
  await settle(500)
  store.leaveConversation()
  expect([isLost.mock.calls.length, platform.reads, store.state.conversationsById[1]?.unreadCount]).toEqual([1, [], 1])
  // The conversation is closed by now, so the lost mark has to be repeated without it. Until that
  // succeeds, the unread count stays at 1.
  await settle(10_000)
  expect([platform.reads, store.state.conversationsById[1]?.unreadCount]).toEqual([['1'], 0])
})

it('sends pictures where they were chosen, one after the other, wherever the buyer is by then', async () => {
  await open()
  await store.loadConversationPage(1, true)
  const choose = (name: string) => store.sendImage(new File([], name, { type: 'image/png' }))
  const sends = [choose('1'), choose('2'), store.sendText('这两张')]
  // The text shows at once, while the pictures are only uploads so far. It must still go out after
  // them, as it was written last.
  expect(texts()).toEqual(['这两张 sending'])
  await store.openConversation('2')
  await settle()
  // Both pictures are listed as uploads, but just one has begun: the second waits for the first.
  // They keep conversation 1, although 2 is open now.
  expect([uploads.length, store.state.uploads]).toEqual([1, Array(2).fill({ conversationId: '1', name: '图片' })])
  for (const preview of ['first', 'second']) {
    const file = { objectKey: 'a/b', name: 'b', mediaType: 'image/png', size: 1, width: 1, height: 1 }
    uploads.pop()?.({ kind: 'oss-image', provider: 'ali-oss', ...file, preview })
    await settle()
  }
  await Promise.all(sends)
  expect(platform.messages.map(({ groupId, text }) => `${groupId} ${text}`)).toEqual([
    '11 first',
    '11 second',
    '11 这两张',
  ])
  expect([store.activeMessages.value, store.state.uploads]).toEqual([[], []])
})
