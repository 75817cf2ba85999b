/*
 * Drives the address form from page load to closing through a replaced host, where requests, the
 * map, notices and going back are all answered in memory. The setup before each test fills
 * `answers`, which a test may rewrite midway, while the host records POSTs in `sent`, notices in
 * `texts` and steps back in `backs`. A test therefore checks both what reached the server and what
 * the buyer was told. Timers are fake, so a delayed step runs only when the test moves the clock.
 * Promises that are held open decide how typing, loading and saving overlap.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { clearSession } from '@/base/login/clearSession'
import { toPhoneNumber } from '@/base/validation'
import { inPage, memoryStorage, replaceHost } from '@/host/testing'
import { useUserStore } from '@/shared/account/userStore'
import type { Address } from '@/shared/address/address'
import { addressProblem, emptyAddress } from './addressForm'
import { useAddressEdit } from './useAddressEdit'

/**
 * Passes every check of the form as it stands, so a test that spreads it can spoil exactly one
 * field.
 */
const saved: Address = {
  addressId: '8001',
  receiverName: '林可',
  receiverPhone: '13900139006',
  label: '家',
  isDefault: 0,
  province: '上海市',
  city: '上海市',
  district: '静安区',
  detailAddress: '愚园路546号',
  houseNumber: '101',
  lng: 121.43712,
  lat: 31.22294,
}
/**
 * The map service gives a municipality an empty array as its city. Street and number join to
 * 衡山路2号, the detail that the place tests expect.
 */
const xuhui = { province: '上海市', city: [], district: '徐汇区', streetNumber: { street: '衡山路', number: '2号' } }

type Answer = (data: Partial<Address>) => unknown
/**
 * Keyed by the last part of the URL. An answer may be a value, a promise, an Error for a refusal
 * by the server, or a rejection for a request that got no reply.
 */
let answers: Record<string, Answer>
/**
 * Pairs of call and address id, for POSTs only, so reading an address or the list leaves no trace
 * here.
 */
let sent: unknown[]
let texts: string[]
let backs: number
let pick: { name: string; longitude: number; latitude: number }
let devicePosition: () => Promise<{ longitude: number; latitude: number; accuracy: number }>
let mapStart: object
let undo = () => {}

beforeEach(() => {
  vi.useFakeTimers()
  answers = {
    getDetail: () => saved,
    // Neither add nor update makes an address the default here, whatever the body asks, so that
    // takes a `setDefault` call of its own.
    add: (body) => ({ ...body, addressId: '9001', isDefault: 0 }),
    update: (body) => ({ ...body, isDefault: 0 }),
    setDefault: () => null,
    default: () => null,
    regeo: () => ({ status: '1', regeocode: { addressComponent: xuhui } }),
  }
  sent = []
  texts = []
  backs = 0
  pick = { name: '', longitude: 121.45, latitude: 31.2 }
  devicePosition = async () => ({ longitude: 120.16, latitude: 30.26, accuracy: 9 })
  mapStart = {}
  undo = replaceHost({
    storage: memoryStorage({ token: 'a.b', user_info: { userId: '7', userType: 2 }, last_buyer_id: '7' }),
    network: { networkType: async () => ({ networkType: 'wifi' }) },
    log: { log: () => {} },
    http: {
      request: async ({ url, method, data }) => {
        // The greedy pattern drops everything up to the last slash: ".../address/getDetail"
        // becomes "getDetail".
        const call = url.replace(/.*\//, '')
        if (method === 'POST') sent.push([call, (data as Address).addressId])
        const answer = await answers[call]?.(data as Address)
        // A refusal still travels with HTTP status 200 and shows only in the code. A rejected
        // answer throws at the await above and so fails the whole request.
        const body = answer instanceof Error ? { code: '500', message: answer.message } : { code: '0', data: answer }
        return { statusCode: 200, data: call === 'regeo' ? answer : body, header: {} }
      },
    },
    location: {
      // Looks the variable up at each call, so a test can swap `devicePosition` after the host is
      // in place.
      devicePosition: () => devicePosition(),
      async chooseLocation({ longitude, latitude }) {
        mapStart = { longitude, latitude }
        return { address: '', ...pick }
      },
    },
    pages: { back: async () => void backs++ },
    ui: {
      toast: ({ title }) => void texts.push(title),
      async modal({ title, content }) {
        texts.push(`${title}: ${content}`)
        return { confirm: true, cancel: false }
      },
    },
  })
  setActivePinia(createPinia())
})
afterEach(() => {
  undo()
  vi.useRealTimers()
})

/** Passes the pauses between two reads of the default address; a page that closes itself does so later. */
const settle = () => vi.advanceTimersByTimeAsync(1000)

test('an answer replaces no field that the buyer has changed meanwhile', async () => {
  // Does nothing until the request is made; then it becomes the resolver of that request.
  let arrive = (_: Address) => {}
  answers.getDetail = () => new Promise((resolve) => (arrive = resolve))
  useUserStore().setAddressList([saved])
  const { form, handleSave } = inPage(useAddressEdit, { query: { id: '8001' } }).result
  await settle()
  expect(form.value).toEqual(saved) // as listed, until the server has answered
  form.value.receiverName = '张小禾'
  // Emptying a field is a change like any other: the 102 that arrives later must not fill it
  // again.
  form.value.houseNumber = ''
  // The record is still unread, so this save has to wait for it. It then stops at the empty house
  // number, which is why nothing is sent.
  const saving = handleSave()
  arrive({ ...saved, receiverPhone: '13700137021', houseNumber: '102' })
  await settle()
  await saving
  expect(form.value).toMatchObject({
    receiverName: '张小禾',
    receiverPhone: '13700137021',
    houseNumber: '',
    district: '徐汇区',
  })
  expect([sent, texts]).toEqual([[], ['请输入门牌号']])
})

test('what another phone has saved since the form was opened stays, but no house number gets into another street', async () => {
  const bodies: Partial<Address>[] = []
  answers.update = (body) => {
    bodies.push(body)
    return { ...body, isDefault: 0 }
  }
  // In the first round the address is the default when the form opens and no longer so when it is
  // saved. The buyer left that flag alone, so the server's newer 0 has to win.
  answers.getDetail = () => ({ ...saved, isDefault: 1 })
  const moved = { detailAddress: '衡山路2号', houseNumber: '8', lng: 121.45, lat: 31.2 }
  // The name has nothing to do with the place, so the moved place is kept whole. A changed house
  // number belongs to the street the buyer saw, so the form's own street and coordinates go with
  // it, and only the phone number is taken over.
  for (const change of [{ receiverName: '张小禾' }, { houseNumber: '103' }]) {
    const { form, handleSave } = inPage(useAddressEdit, { query: { id: '8001' } }).result
    await settle()
    Object.assign(form.value, change)
    answers.getDetail = () => ({ ...saved, ...moved, receiverPhone: '13700137021' })
    void handleSave()
    await settle()
    // The next round has to open the form with the old place again.
    answers.getDetail = () => saved
  }
  expect(bodies).toMatchObject([
    { receiverName: '张小禾', receiverPhone: '13700137021', ...moved },
    { receiverPhone: '13700137021', detailAddress: saved.detailAddress, houseNumber: '103', lng: saved.lng },
  ])
  expect(sent).toEqual([
    ['update', '8001'],
    ['update', '8001'],
  ]) // nor is it made the default again
})

test('an address that could not be loaded closes the page, unless something was typed', async () => {
  answers.getDetail = () => new Error('系统繁忙')
  inPage(useAddressEdit, { query: { id: '8001' } })
  await vi.runAllTimersAsync()
  expect(backs).toBe(1)

  const { form, handleSave } = inPage(useAddressEdit, { query: { id: '8001' } }).result
  // Passes 1000 ms of the 1500 that the page waits before it closes, so the name is typed just in
  // time.
  await settle()
  form.value.receiverName = '张小禾'
  await vi.runAllTimersAsync()
  // Tries the load again, which fails again. Without a record there is nothing to put the change
  // upon, so no update goes out.
  await handleSave()
  expect([backs, sent]).toEqual([1, []])
})

test('a new address whose default fails to be set is called saved, and not created a second time', async () => {
  const { form, handleSave, handleDefaultChange } = inPage(useAddressEdit).result
  form.value = { ...saved, addressId: '' }
  // Comes after the form is replaced, as the spread `saved` would set the flag back to 0.
  handleDefaultChange(true)
  answers.setDefault = () => new Error('系统繁忙')
  await handleSave()
  expect([texts, backs]).toEqual([['地址已保存: 未能设为默认地址：系统繁忙'], 0])

  answers.setDefault = () => null
  // Not awaited at once: confirming the default pauses between reads, and those pauses pass only
  // when `settle` moves the clock.
  void handleSave()
  await settle()
  // The second try starts with an update because the form has kept the id 9001 from the first.
  expect(sent).toEqual([
    ['add', undefined],
    ['setDefault', '9001'],
    ['update', '9001'],
    ['setDefault', '9001'],
  ])
  const { addressList, defaultAddress, currentAddress } = useUserStore()
  expect([addressList.length, defaultAddress?.addressId, currentAddress?.addressId, backs]).toEqual([
    1,
    '9001',
    '9001',
    1,
  ])
})

// In the first row the list can still be read, so the first save finds the new address by itself.
// In the second the list is lost as well, and the next save finds the address and corrects its
// name by an update.
test.each([
  ['at once', [], ['add']],
  ['before the next try', ['list'], ['add', 'update']],
])('a new address whose answer was lost is found %s, and not made twice', async (_, lostToo, calls) => {
  let kept: Address[] = [saved] // the same as the new one, but older
  useUserStore().setAddressList(kept)
  const lose = () => Promise.reject({ errMsg: 'request:fail' })
  answers.add = (body) => {
    // The server keeps the address although its answer is lost, which is what makes a blind second
    // try dangerous.
    kept = [...kept, { ...saved, ...body, addressId: '9001' }]
    return lose()
  }
  answers.list = () => kept
  const { form, handleSave } = inPage(useAddressEdit).result
  await settle()
  // Cut off only after the page has opened, so the list could be read once before the save.
  for (const call of lostToo) answers[call] = lose
  form.value = { ...saved, addressId: '' }
  await handleSave()
  answers.list = () => kept
  form.value.receiverName = lostToo.length ? '张小禾' : form.value.receiverName
  // In the first row the page has closed already, and another save would prove nothing.
  if (!backs) await handleSave()
  expect([sent.map((call) => (call as string[])[0]), backs]).toEqual([calls, 1])
  expect(useUserStore().addressList.map(({ addressId }) => addressId)).toEqual(['8001', '9001'])
})

test('a save or load that ends after the buyer has left closes no other page', async () => {
  answers.getDetail = () => null
  inPage(useAddressEdit, { query: { id: '8001' } }).close()
  await vi.runAllTimersAsync()
  const { result, close } = inPage(useAddressEdit)
  result.form.value = { ...saved, addressId: '' }
  const saving = result.handleSave()
  close()
  await saving
  // The save still counts and reaches the address list; it is just the step back that is left out.
  expect([backs, useUserStore().addressList.length]).toEqual([0, 1])
})

test('what was typed when the login ended is there again for the same buyer', async () => {
  const login = { token: 'c.d', expiresAt: null }
  const buyer = (userId: string) => ({ userId, userType: 2 as const, username: '' })
  const type = () => {
    const { result, close } = inPage(useAddressEdit)
    result.form.value.receiverName = '张小禾'
    // The login ends while the page is still open, so the draft has to survive both this and the
    // closing of the page.
    clearSession('server-expired')
    close()
  }
  type()
  useUserStore().setSession({ ...login, userInfo: buyer('7') })
  expect(inPage(useAddressEdit).result.form.value.receiverName).toBe('张小禾')
  type()
  useUserStore().setSession({ ...login, userInfo: buyer('8') })
  expect(inPage(useAddressEdit).result.form.value).toEqual(emptyAddress)
})

// A name of its own is kept, and a leading region is cut off because the form holds it separately.
// The map's general name for its centre and an empty name both give way to street and number.
test.each([
  ['甜心烘焙', '甜心烘焙'],
  ['上海市徐汇区衡山路2号', '衡山路2号'],
  ['地图中心位置', '衡山路2号'],
  ['', '衡山路2号'],
])('a place picked as "%s" becomes the detail "%s"', async (name, detailAddress) => {
  pick.name = name
  const { form, handleChooseLocation } = inPage(useAddressEdit).result
  void handleChooseLocation()
  await vi.runAllTimersAsync()
  expect(form.value).toMatchObject({ district: '徐汇区', detailAddress, lng: 121.45, lat: 31.2 })
})

test('a street that is typed while the picked place is looked up stays', async () => {
  let arrive = (_: unknown) => {}
  answers.regeo = () => new Promise((resolve) => (arrive = resolve))
  const { form, handleChooseLocation } = inPage(useAddressEdit).result
  const choosing = handleChooseLocation()
  await settle()
  form.value.detailAddress = '衡山路8号后门'
  arrive({ status: '1', regeocode: { addressComponent: xuhui } })
  await choosing
  expect(form.value).toMatchObject({ district: '徐汇区', detailAddress: '衡山路8号后门' })
})

test('the map opens where the address is, else where its region is, else where the phone is, and without either before the buyer gives up', async () => {
  const { form, handleChooseLocation } = inPage(useAddressEdit).result
  await handleChooseLocation()
  expect(mapStart).toEqual({ longitude: 120.16, latitude: 30.26 })
  await handleChooseLocation()
  // The place picked a moment ago is in the form now and comes before the phone's position.
  expect(mapStart).toEqual({ longitude: 121.45, latitude: 31.2 })

  // Leaves the region without coordinates, so the start must come from a search for its name.
  form.value = { ...saved, lng: null, lat: null }
  answers.text = () => ({ status: '1', pois: [{ location: '121.4455,31.2235' }] })
  await handleChooseLocation()
  expect(mapStart).toEqual({ longitude: 121.4455, latitude: 31.2235 })

  form.value = { ...emptyAddress }
  devicePosition = () => new Promise(() => {})
  void handleChooseLocation()
  await vi.advanceTimersByTimeAsync(3000)
  // `toEqual` passes over undefined keys, so this means a map opened without a start; the place
  // from the step before would fail here.
  expect(mapStart).toEqual({})
})

// Blanks around a name do not count, so " 林 " has one character and is too short. Twenty is the
// last length allowed, and a detail of blanks is as good as none.
test.each([
  [{ receiverName: ' 林 ' }, '姓名需 2-20 个字符'],
  [{ receiverName: '林'.repeat(20) }, undefined],
  [{ receiverName: '林'.repeat(21) }, '姓名需 2-20 个字符'],
  [{ receiverPhone: '12900139006' }, '请输入正确的手机号'],
  [{ city: '' }, '请选择地址位置'],
  [{ detailAddress: ' ' }, '请输入详细地址'],
  [{ houseNumber: '' }, '请输入门牌号'],
])('with %o the form asks for: %s', (change, problem) => {
  expect(addressProblem({ ...saved, ...change })).toBe(problem)
})

test('a phone number from the contacts keeps all its digits', () => {
  expect(toPhoneNumber('+86 139-0013-9006')).toBe('13900139006')
})
