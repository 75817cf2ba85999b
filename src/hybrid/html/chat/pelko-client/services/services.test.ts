import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { toHex } from '@/host/codec'
import { PelkoClient } from '../PelkoClient'
import { fakeGateway, type GatewaySocket } from '../testing'
import { MessageService, type QueryMessagesOptions } from './MessageService'
import { UserService, type PelkoLoginOptions } from './UserService'

let gateway: ReturnType<typeof fakeGateway>
let client: PelkoClient
let socket: GatewaySocket
beforeEach(async () => {
  vi.useFakeTimers({ now: 1_000_000 })
  gateway = fakeGateway()
  client = new PelkoClient()
  const connecting = client.driver.connect()
  socket = gateway.sockets[0] as GatewaySocket
  socket.open()
  await connecting
})
afterEach(() => {
  gateway.restore()
  vi.useRealTimers()
})

const settle = () => vi.advanceTimersByTimeAsync(0)

/** Lets the gateway answer the request that the operation sends. */
async function answered<T>(operation: Promise<T>, answer?: Parameters<GatewaySocket['answer']>[0]) {
  await settle()
  const request = socket.answer(answer)
  return { request, result: await operation }
}
const login = (options?: Partial<PelkoLoginOptions>) =>
  answered(client.userService.login({ userId: '42', password: 'secret', ...options }))

describe('the session', () => {
  it('begins with the least that a page has to tell', async () => {
    const { request } = await login()
    expect(request.createSessionRequest).toEqual({
      version: 1,
      userId: '42',
      password: 'secret',
      userStatus: 0,
      deviceType: 0, // no page here
      deviceDetails: {},
      location: undefined,
    })
    expect(client.userService.userInfo).toMatchObject({ userId: '42', password: null, onlineStatus: 0 })
    expect(client.driver.isHeartbeatRunning).toBe(true)
  })

  it('takes names for numbers, and places from the browser', async () => {
    const location = { coords: { longitude: 120.5, latitude: 30.25 } }
    const { request } = await login({ deviceType: 'ANDROID', onlineStatus: 'AWAY', location })
    expect(request.createSessionRequest).toMatchObject({
      deviceType: 3,
      userStatus: 5,
      location: { longitude: 120.5, latitude: 30.25, details: {} },
    })
  })

  it('is refused for options that make no sense', async () => {
    const refusals: [Partial<PelkoLoginOptions>, string][] = [
      [{ userId: '' }, '"userId" must not be null or an invalid param'],
      [{ deviceType: 'PHONE' }, 'illegal DeviceType'],
      [{ deviceType: 6 }, 'illegal DeviceType'],
      [{ deviceType: -1 }, 'illegal DeviceType'],
      [{ onlineStatus: 'OFFLINE' }, 'onlineStatus cannot be OFFLINE'],
      [{ onlineStatus: 1 }, 'onlineStatus cannot be OFFLINE'],
      [{ onlineStatus: 'HERE' }, '"onlineStatus" must not be null or an invalid param'],
      [{ location: { latitude: 1 } as never }, '"longitude" must not be null or an invalid param'],
    ]
    for (const [options, reason] of refusals) {
      await expect(client.userService.login({ userId: '42', ...options })).rejects.toMatchObject({ code: 103, reason })
    }
    expect(socket.sent).toEqual([])
  })

  it('stands when the same user logs in again', async () => {
    const online = vi.fn()
    client.userService.addOnOnlineListener(online)
    await login()
    await expect(client.userService.login({ userId: '42', password: 'other' })).resolves.toMatchObject({
      code: 1000,
      data: null,
    })
    expect(online).toHaveBeenCalledOnce()
    expect(socket.sent).toEqual([])
  })

  it('ends once, for the first reason', async () => {
    const offline = vi.fn()
    client.userService.addOnOfflineListener(offline)
    await login()
    socket.push({ closeStatus: 600, code: 1106, reason: '登录已失效' })
    await expect(client.messageService.queryMessages()).rejects.toMatchObject({ code: 301 })
    socket.drop()
    expect(offline.mock.calls).toEqual([[{ closeStatus: 600, businessStatus: 1106, reason: '登录已失效' }]])
    expect(client.userService.isLoggedIn).toBe(false)
  })

  it('stays over when the answer to a new status comes after its end', async () => {
    await login()
    const changing = client.userService.updateOnlineStatus({ onlineStatus: 'BUSY' })
    await settle()
    socket.push({ closeStatus: 600 })
    socket.answer()
    await changing
    expect(client.userService.isLoggedIn).toBe(false)
  })

  it('ends with the connection, or without it', async () => {
    const offline = vi.fn()
    client.userService.addOnOfflineListener(offline)
    await login()
    const { request } = await answered(client.userService.logout({ immediate: false }))
    expect(request.deleteSessionRequest).toEqual({})
    expect(client.driver.isConnected).toBe(true)
    await client.userService.logout({ immediate: false })

    await login()
    const leaving = client.userService.logout()
    socket.drop()
    await leaving
    expect(offline.mock.calls).toEqual([[{ closeStatus: 500 }], [{ closeStatus: 300 }]])
  })

  it('changes its status, and ends on other devices', async () => {
    await login()
    const { request } = await answered(client.userService.updateOnlineStatus({ onlineStatus: 'BUSY' }))
    expect(request.updateUserOnlineStatusRequest).toEqual({ deviceTypes: [], userStatus: 3 })
    expect(client.userService.userInfo.onlineStatus).toBe(3)
    const others = await answered(client.userService.disconnectOnlineDevices({ deviceTypes: ['IOS', 3] }))
    expect(others.request.updateUserOnlineStatusRequest).toEqual({ deviceTypes: [2, 3], userStatus: 1 })
    await expect(client.userService.disconnectOnlineDevices({ deviceTypes: [] })).rejects.toMatchObject({
      reason: '"deviceTypes" must not be null or empty or an invalid param',
    })
  })

  it('reads device types of every form', () => {
    expect(['DESKTOP', 5, undefined, null].map(UserService._parseDeviceType)).toEqual([0, 5, undefined, undefined])
  })
})

describe('messages', () => {
  beforeEach(() => login())

  it('go to a user or to a group, and get their ids', async () => {
    const { messageService } = client
    const records = [Uint8Array.of(1)]
    const toUser = await answered(messageService.sendMessage({ targetId: 7, text: '', records }), {
      data: { long: '9' },
    })
    expect(toUser.request.createMessageRequest).toMatchObject({
      recipientId: '7',
      groupId: undefined,
      text: '',
      records,
    })
    expect(toUser.result).toMatchObject({ data: '9', timestamp: new Date(1000) })

    const deliveryDate = new Date(5)
    const toGroup = messageService.sendMessage({ isGroupMessage: true, targetId: '8', text: 'hi', deliveryDate })
    const { request } = await answered(toGroup, { data: { long: '10' } })
    expect(request.createMessageRequest).toMatchObject({
      groupId: '8',
      recipientId: undefined,
      text: 'hi',
      deliveryDate: '5',
    })
  })

  it('need a target and a content, and an answer with an id', async () => {
    const { messageService } = client
    await expect(messageService.sendMessage({ targetId: '', text: 'hi' })).rejects.toMatchObject({
      reason: '"targetId" must not be null or an invalid param',
    })
    await expect(messageService.sendMessage({ targetId: '7', text: '', records: [] })).rejects.toMatchObject({
      code: 103,
      reason: 'text and records must not all be null',
    })
    expect(socket.sent).toEqual([])
    const failing = expect(messageService.sendMessage({ targetId: '7', text: 'hi' })).rejects.toMatchObject({
      code: 200,
      cause: { code: 201 },
    })
    await settle()
    socket.answer()
    await failing
  })

  it('are forwarded, changed and recalled', async () => {
    const { messageService } = client
    const forwarded = messageService.forwardMessage({ messageId: '1', targetId: '7' })
    expect((await answered(forwarded, { data: { long: '2' } })).request.createMessageRequest).toMatchObject({
      messageId: '1',
      recipientId: '7',
    })
    const changed = await answered(messageService.updateSentMessage({ messageId: '1', text: 'new' }))
    expect(changed.request.updateMessageRequest).toMatchObject({ messageId: '1', text: 'new', recallDate: undefined })
    const recalled = await answered(messageService.recallMessage({ messageId: '1' }))
    expect(recalled.request.updateMessageRequest).toMatchObject({ messageId: '1', recallDate: '1000000' })
    await expect(messageService.updateSentMessage({ messageId: '1', text: '' })).resolves.toMatchObject({ data: null })
    expect(socket.sent).toEqual([])
  })

  it('are found again, with dates and their bytes', async () => {
    const options: QueryMessagesOptions = { fromIds: ['7'], deliveryDateEnd: new Date(1000), descending: true }
    const found = { id: '1', deliveryDate: '900', records: [Uint8Array.of(1, 2)] }
    const { request, result } = await answered(client.messageService.queryMessages(options), {
      data: { messages: { messages: [found] } },
    })
    expect(request.queryMessagesRequest).toMatchObject({
      fromIds: ['7'],
      deliveryDateEnd: '1000',
      maxCount: 50,
      descending: true,
      withTotal: false,
    })
    expect(result.data).toMatchObject([{ ...found, deliveryDate: new Date(900), modificationDate: null }])

    const totals = await answered(client.messageService.queryMessagesWithTotal())
    expect(totals.request.queryMessagesRequest).toMatchObject({ maxCount: 1, descending: false, withTotal: true })
    expect(totals.result.data).toEqual([])
  })

  it('arrive from others, with whom they mention and what they recall', async () => {
    const { messageService } = client
    const heard = vi.fn()
    const arrive = (request: object) =>
      socket.push({
        requesterId: '7',
        relayedRequest: { createMessageRequest: { messageId: '1', recipientId: '42', ...request } },
      })

    messageService.addMessageListener(heard)
    messageService.addMessageListener(heard)
    arrive({ text: '@{42}', deliveryDate: '900', records: [Uint8Array.of(1, 2)] })
    expect(heard).toHaveBeenCalledTimes(2)
    const [message, addition] = heard.mock.calls[0] ?? []
    expect(message).toEqual({
      id: '1',
      senderId: '7',
      recipientId: '42',
      text: '@{42}',
      deliveryDate: new Date(900),
      records: [Uint8Array.of(1, 2)],
    })
    expect(addition).toEqual({ isMentioned: false, mentionedUserIds: [], recalledMessageIds: [] })

    messageService.enableMention()
    arrive({ text: '@{42} and @{42}, tell @{7}' })
    expect(heard.mock.lastCall?.[1]).toMatchObject({ isMentioned: true, mentionedUserIds: ['42', '7'] })

    const records = [Uint8Array.of(1), Uint8Array.of(0, 0, 0, 0, 0, 0, 1, 44), new Uint8Array(8).fill(255)]
    arrive({ isSystemMessage: true, records })
    expect(heard.mock.lastCall?.[1].recalledMessageIds).toEqual(['300', '-1'])
    arrive({ records })
    expect(heard.mock.lastCall?.[1].recalledMessageIds).toEqual([])

    messageService.removeMessageListener(heard)
    heard.mockClear()
    arrive({ text: 'hi' })
    expect(heard).not.toHaveBeenCalled()
  })

  it('leave other requests to the notification service', () => {
    const heard = vi.fn()
    client.notificationService.addNotificationListener(heard)
    const relayedRequest = { updateTypingStatusRequest: { isGroupMessage: false, toId: '42' } }
    socket.push({ relayedRequest })
    expect(heard.mock.calls).toEqual([[{ timestamp: new Date(1000), relayedRequest }]])
    socket.push({ relayedRequest, closeStatus: 600 })
    socket.push({ relayedRequest: { createMessageRequest: { text: 'hi' } } })
    expect(heard).toHaveBeenCalledOnce()
  })

  it('carry files and places as records', () => {
    const url = 'u'
    const data = [1, 2]
    expect(
      [
        MessageService.generateImageRecordByDescription({ url, original: true }),
        MessageService.generateAudioRecordByDescription({ url, duration: 3 }),
        MessageService.generateFileRecordByDate({ data }),
        MessageService.generateLocationRecord({ latitude: 0, longitude: 1 }),
      ].map(toHex),
    ).toEqual(['0a050a01751001', '0a050a01751003', '12020102', '150000803f'])
    expect(() => MessageService.generateVideoRecordByData({ data: [] })).toThrow('Illegal parameters')
  })
})
