/*
 * Runs the post form, the list of own posts and the price and time texts against a host in memory,
 * whose http stub plays both the map service and the market server. The variables below are
 * shared: a test sets mishap, isDown, isPhoneLost, isMapDown or isSure before it acts, and reads
 * calls, posts, toasts, backs and questions afterwards. beforeEach resets them and installs a
 * fresh host and store. The clock is fake, so a delay ends only when a test advances it.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { hostError } from '@/host/error'
import { clearSession } from '@/base/login/clearSession'
import '@/base/place/findPlace' // by its first use the app has it
import { inPage, memoryStorage, replaceHost } from '@/host/testing'
import { useUserStore } from '@/shared/account/userStore'
import { normalizeMarketPost } from '../market'
import { myMarketPostCache } from './ownPosts'
import { postPriceText, agoText } from './useMarketDetail'
import { useMarketMyPosts } from './useMarketMyPosts'
import { usePublishPage } from './usePublishPage'

type Call = { path: string; data: Record<string, unknown> }
let calls: Call[]
/**
 * The rows of the pretended server, newest first. Tests also change them directly, to play another
 * phone.
 */
let posts: Record<string, unknown>[]
/** what the network does to the next "add", and to each "update": there a lost answer is the last for a while */
let mishap: 'lost' | 'refused' | 'slow' | undefined
/** the buyer's own posts can't be read */
let isDown: boolean
let toasts: string[]
let backs: number
/** what the buyer says to a question */
let isSure: boolean
/** what he was asked */
let questions: string[]
/**
 * How often the phone was asked for its position.
 */
let located: number
/** neither the phone nor the map service can say where it is */
let isPhoneLost: boolean
let isMapDown: boolean
let undo = () => {}

beforeEach(() => {
  // The ages in the last test are counted from this moment.
  vi.useFakeTimers({ now: new Date('2027-01-01T12:00:00') })
  calls = []
  posts = []
  toasts = []
  questions = []
  backs = located = 0
  mishap = undefined
  isDown = isPhoneLost = isMapDown = false
  isSure = true
  // The session is in storage before the store is created, so the buyer is logged in from the
  // start. His stored phone number is the contactPhone that the first test expects without typing
  // one.
  undo = replaceHost({
    storage: memoryStorage({
      token: 'a.b',
      user_info: { userId: '7', userType: 1, phone: '13800138000' },
      last_buyer_id: '7',
    }),
    log: { log: () => {} },
    network: { networkType: async () => ({ networkType: 'wifi' }) },
    location: {
      async devicePosition() {
        located++
        if (isPhoneLost) throw hostError('getLocation:fail timeout', { errCode: 1505600 })
        return { longitude: 120.13, latitude: 30.27, accuracy: 10 }
      },
      // The address repeats the coordinates, so a test can tell around which point the map was
      // opened.
      chooseLocation: async ({ longitude = 121.4, latitude = 31.2 }) => {
        return { longitude, latitude, name: '', address: `${longitude},${latitude}` }
      },
    },
    ui: {
      toast: ({ title }) => void toasts.push(title),
      async modal({ title = '' }) {
        questions.push(title)
        return { confirm: isSure, cancel: !isSure }
      },
    },
    pages: { back: async () => void backs++ },
    http: {
      async request({ url, data }) {
        // Answered before calls.push, so looking up an address does not show in `calls`; a search
        // for a place does, as 'text'.
        if (url.includes('regeo')) {
          if (isMapDown) return { statusCode: 200, data: { status: '0', info: '' }, header: {} }
          const addressComponent = { province: '浙江省', city: '杭州市', district: '西湖区' }
          const regeocode = { formatted_address: '文三路398号', addressComponent }
          return { statusCode: 200, data: { status: '1', regeocode }, header: {} }
        }
        const path = url.split('/').slice(-1)[0] ?? ''
        calls.push({ path, data: (data ?? {}) as Call['data'] })
        if (path === 'add') {
          // Taken and cleared at once: only one "add" suffers, and the next try goes through.
          const was = mishap
          mishap = undefined
          // Returns before the row is written, so a refused post leaves no trace in `posts`.
          if (was === 'refused')
            return { statusCode: 200, data: { code: '500', message: '免费发布次数已用完' }, header: {} }
          if (was === 'slow') await new Promise((resolve) => setTimeout(resolve, 1000))
          posts.unshift({ ...(data as object), id: String(posts.length + 1) })
          // Thrown after the row was written: the server has the post, and the phone cannot know.
          if (was === 'lost') throw { errMsg: 'timeout' }
        }
        if (path === 'mine' && isDown) throw { errMsg: 'timeout' }
        if (path === 'update') {
          Object.assign(posts.find(({ id }) => id === (data as { id: string }).id) ?? {}, data)
          // The update is already stored here. After a lost answer "mine" fails too, so the form
          // cannot check what was kept. Any other update sets isDown back to false.
          isDown = mishap === 'lost'
          if (isDown) throw { errMsg: 'timeout' }
        }
        // Every path but "mine" gets the membership answer, which "add" and "update" callers do
        // not read.
        const answer = path === 'mine' ? { list: posts, total: posts.length } : { remainingFreeCount: 1, isVip: 0 }
        return { statusCode: 200, data: { code: '0', data: answer }, header: {} }
      },
    },
  })
  setActivePinia(createPinia())
})
afterEach(() => {
  undo()
  vi.useRealTimers()
})

async function openForm(query: Record<string, string> = { type: '2' }) {
  const { result } = inPage(() => usePublishPage(), { query })
  // Advancing by 0 ms lets the answers to the form's first requests arrive.
  await vi.advanceTimersByTimeAsync(0)
  return result
}
/**
 * Returns the form's value itself, so a test can lay a bad field over the good ones.
 */
const fill = ({ form }: Awaited<ReturnType<typeof openForm>>) =>
  Object.assign(form.value, { title: '厨师机', description: '用了一年', tradeAddress: '地铁站', price: '880.5' })
const sent = () => calls.filter(({ path }) => path === 'add').length

test('a post goes out once, with where the phone is, and the page leaves once', async () => {
  const page = await openForm()
  fill(page)
  await page.submitMarketPost()
  // The first submit has succeeded but the page has not left yet; this second tap must send
  // nothing.
  void page.submitMarketPost()
  await vi.advanceTimersByTimeAsync(2000)
  expect([sent(), backs, toasts]).toEqual([1, 1, ['发布成功']])
  expect(posts[0]).toMatchObject({ type: 2, salePrice: 880.5, city: '杭州市', contactPhone: '13800138000', images: [] })
})

test('a post whose answer was lost is not written twice; a refused one stays in the form', async () => {
  const page = await openForm()
  fill(page)
  mishap = 'refused'
  await page.submitMarketPost()
  // A refusal brings neither a toast nor a step back, and the form can be sent again.
  expect([toasts.length + backs, page.isSubmitting.value, page.form.value.title]).toEqual([0, false, '厨师机'])
  mishap = 'lost'
  await page.submitMarketPost()
  await vi.advanceTimersByTimeAsync(2000)
  // Two adds went out, the refused and the lost one, but only the lost one wrote a row. The form
  // left without a third, so it found the post on the server.
  expect([sent(), posts.length, backs]).toEqual([2, 1, 1])
})

test('a price that is corrected after a lost answer is the one on sale', async () => {
  const page = await openForm()
  fill(page)
  mishap = 'lost'
  // With "mine" down as well, the form cannot find out whether the post arrived.
  isDown = true
  await page.submitMarketPost()
  isDown = false
  page.form.value.price = '2600'
  await page.submitMarketPost()
  // In the stub only "update" changes a row, so one add and a price of 2600 mean that the second
  // submit changed the first post instead of writing another.
  expect([sent(), posts.map(({ salePrice }) => salePrice)]).toEqual([1, [2600]])
  expect(toasts).toEqual(['没有收到结果，请检查网络后查看', '发布成功'])
})

// '12元' is refused whole rather than read as 12. With both title and phone empty, only the title
// is reported.
test.each([
  [{ title: ' ' }, '请输入标题'],
  [{ price: '39.901280' }, '请输入正确价格'],
  [{ price: '12元' }, '请输入正确价格'],
  [{ title: '', contactPhone: '' }, '请输入标题'],
])('%j is refused with %s', async (change, reason) => {
  const page = await openForm()
  Object.assign(fill(page), change)
  await page.submitMarketPost()
  expect([toasts, sent()]).toEqual([[reason], 0])
})

test('a post that arrives after its form was left comes into the list that was opened meanwhile', async () => {
  const { result: form, close } = inPage(() => usePublishPage(), { query: { type: '2' } })
  await vi.advanceTimersByTimeAsync(0)
  fill(form)
  mishap = 'slow'
  void form.submitMarketPost()
  // Halfway through the 1000 ms that the slow "add" takes, so the form closes before the post is
  // written.
  await vi.advanceTimersByTimeAsync(500)
  close()
  const { result: mine } = inPage(() => useMarketMyPosts())
  await vi.advanceTimersByTimeAsync(0)
  expect(mine.posts.list.value).toEqual([])
  // Passes the remaining 500 ms; the open list must then show the post without being asked to.
  await vi.advanceTimersByTimeAsync(1000)
  expect(mine.posts.list.value).toMatchObject([{ title: '厨师机' }])
})

test('a written post is thrown away only by a buyer who is sure, an untouched form at once', async () => {
  const untouched = await openForm()
  // He would say no, yet the untouched form closes, so he was not asked.
  isSure = false
  await untouched.askToLeave()
  expect(backs).toBe(1)
  const page = await openForm()
  fill(page)
  await page.askToLeave()
  expect(backs).toBe(1)
  isSure = true
  await page.askToLeave()
  expect(backs).toBe(2)
})

test('nothing is called unsent that may have arrived', async () => {
  const page = await openForm()
  isSure = false
  fill(page)
  await page.askToLeave()
  mishap = 'lost'
  isDown = true
  // Not awaited, so that the next question falls while the post is on its way.
  const sending = page.submitMarketPost()
  await page.askToLeave()
  await sending
  await page.askToLeave()
  // Before sending, the question speaks of giving up the edit. During sending and after the lost
  // answer it speaks only of leaving, since the post may be on the server.
  expect(questions).toEqual(['放弃编辑？', '离开此页？', '离开此页？'])
})

test('the place of a trade is looked for around the phone', async () => {
  const page = await openForm()
  await page.chooseTradePlace()
  expect(page.form.value.tradeAddress).toMatch(/^120\.1\d+,30\.2\d+$/)
  page.form.value.tradeAddress = '地铁站' // every town has one
  await page.chooseTradePlace()
  // The typed text becomes the search word, and the phone's own position says where to search.
  expect(calls.at(-1)).toMatchObject({ path: 'text', data: { keywords: '地铁站', location: '120.13,30.27' } })
})

test('a failed answer of the map service keeps no finished post back', async () => {
  const { result: page, emit } = inPage(() => usePublishPage(), { query: { type: '2' } })
  await vi.advanceTimersByTimeAsync(0)
  fill(page)
  isMapDown = true
  // The place was found on load; a failed lookup on a later show must not wipe it.
  emit('show')
  await vi.advanceTimersByTimeAsync(0)
  expect(page.form.value).toMatchObject({ city: '杭州市', detailAddress: '文三路398号' })

  // With no region in the form, submitting has to look the place up again. It stops while the map
  // service is down and goes through once it answers.
  Object.assign(page.form.value, { province: '', city: '', district: '', detailAddress: '' })
  await page.submitMarketPost()
  expect([toasts, sent()]).toEqual([['无法获取定位，请检查定位权限'], 0])
  isMapDown = false
  await page.submitMarketPost()
  expect(posts).toMatchObject([{ city: '杭州市' }])
})

test('where the phone does not know its place, the one that was picked on the map tells the region', async () => {
  isPhoneLost = true
  const page = await openForm()
  fill(page)
  await page.submitMarketPost()
  expect(sent()).toBe(0)
  // The phone still has no position, so the region can come only from the point picked here.
  await page.chooseTradePlace()
  await page.submitMarketPost()
  expect(posts).toMatchObject([{ city: '杭州市', detailAddress: '文三路398号' }])
})

test('a post that is edited stays where it was written', async () => {
  posts = [{ id: '9', type: 3, title: '旧', salePrice: 40, province: '上海市', city: '上海市', district: '徐汇区' }]
  const page = await openForm({ mode: 'edit', id: '9' })
  // Type 3 opens as 2 and 40 as '40.00'. The phone was not asked where it is, so the post's own
  // city cannot be overwritten.
  expect([page.form.value, located]).toMatchObject([{ type: 2, price: '40.00', city: '上海市' }, 0])
})

test.each([
  [undefined, '保存成功'],
  ['lost', '没有收到结果，请检查网络后查看'],
] as const)('a post that is edited again before its list has loaded opens as it was saved (%s)', async (how, told) => {
  const place = {
    province: '上海市',
    city: '上海市',
    district: '徐汇区',
    detailAddress: '漕溪北路',
    tradeAddress: '地铁站',
  }
  const post = { id: '9', type: 2, title: '旧', description: '用了一年', salePrice: 40, contactPhone: '1', ...place }
  posts = [post]
  // The copy that the list would have left. It goes stale with the save, and changePost drops it
  // even when no answer came; otherwise the second form would open with the old title.
  myMarketPostCache.set('9', normalizeMarketPost(post))
  const page = await openForm({ mode: 'edit', id: '9' })
  page.form.value.title = '新'
  mishap = how
  await page.submitMarketPost()
  isDown = false
  expect([toasts, (await openForm({ mode: 'edit', id: '9' })).form.value.title]).toEqual([[told], '新'])
})

const opened = {
  id: '9',
  type: 2,
  title: '旧',
  description: '用了一年',
  salePrice: 180,
  contactPhone: '1',
  tradeAddress: '地铁站',
  province: '上海市',
  city: '上海市',
  district: '徐汇区',
  detailAddress: '漕溪北路',
  images: ['https://cdn.test/1.jpg'],
}

// Two forms open on pictures 1 and 2, then another phone saves 2 and 3 with a new price and
// number. The first form changes only the title, so everything else must stay as the other phone
// left it.
test('what another phone has saved in a post since its form was opened stays, with its pictures', async () => {
  const [deleted, kept, added, own] = [1, 2, 3, 4].map((number) => `https://cdn.test/${number}.jpg`)
  const elsewhere = { salePrice: 200, contactPhone: '2', images: [kept, added] }
  posts = [{ ...opened, images: [deleted, kept] }]
  const [page, withPictures] = [await openForm({ mode: 'edit', id: '9' }), await openForm({ mode: 'edit', id: '9' })]
  Object.assign(posts[0] ?? {}, elsewhere)
  page.form.value.title = '新'
  isDown = true
  await page.submitMarketPost()
  // Without reading the present post the form cannot merge, so it sends nothing.
  expect(calls.filter(({ path }) => path === 'update')).toEqual([]) // while nobody knows what stands there
  isDown = false
  await page.submitMarketPost()
  expect(posts).toMatchObject([{ ...opened, ...elsewhere, title: '新' }])

  withPictures.pictures.setInitialImages([deleted ?? '', own ?? '']) // he has deleted one and added one too
  withPictures.form.value.price = '190'
  await withPictures.submitMarketPost()
  // Picture 1 was removed elsewhere and 2 by him, which leaves his own 4 and the other phone's 3.
  expect(posts).toMatchObject([{ ...elsewhere, title: '新', salePrice: 190, images: [own, added] }])
})

test.each<{ own: string[] }>([{ own: [] }, { own: ['https://cdn.test/own.jpg'] }])(
  'a login that ends over the form keeps what was typed and added, and no picture that another phone has replaced: %j',
  async ({ own }) => {
    posts = [{ ...opened }]
    const userInfo = { userId: '7', userType: 1 as const, username: '' }
    useUserStore().setSession({ token: 'a.b', expiresAt: null, userInfo })
    const { result: form, close } = inPage(() => usePublishPage(), { query: { mode: 'edit', id: '9' } })
    await vi.advanceTimersByTimeAsync(0)
    form.form.value.title = '新'
    if (own.length) form.pictures.setInitialImages([...opened.images, ...own])
    // Picture 1 is replaced on the server while the form still shows it.
    Object.assign(posts[0] ?? {}, { images: ['https://cdn.test/2.jpg'] })
    clearSession('server-expired')
    close()
    useUserStore().setSession({ token: 'a.c', expiresAt: null, userInfo })
    // Nothing is typed into this second form, so the new title and his own picture must come from
    // what was kept of the first. Picture 1 must not return with them.
    await (await openForm({ mode: 'edit', id: '9' })).submitMarketPost()
    expect(posts).toMatchObject([{ title: '新', images: [...own, 'https://cdn.test/2.jpg'] }])
  },
)

// Whole prices lose their decimals, others show two, and none reads 面议. At noon, 11:59:01 is 59
// seconds ago and still 刚刚, while 10:59:00 is 61 minutes ago and gives one hour. Thirty days back
// shows the date. An unreadable time gives no text, an empty one 刚刚.
test('prices and times as a buyer reads them', () => {
  expect([40, 39.9, undefined].map(postPriceText)).toEqual(['¥40', '¥39.90', '面议'])
  const times = ['2027-01-01 11:59:01', '2027-01-01 10:59:00', '2026-12-30 12:00:00', '2026-12-02 12:00:00', 'x', '']
  expect(times.map(agoText)).toEqual(['刚刚', '1小时前', '2天前', '2026-12-02', '', '刚刚'])
})
