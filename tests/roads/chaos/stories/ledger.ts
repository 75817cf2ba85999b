import type { Page } from 'playwright'
import { db, newId, time } from '../../../../sandbox/kit'
import { addBook, addMember, type Book } from '../../../../sandbox/ledger/books'
import type { Buyer } from '../../phone'
import type { Dice } from '../dice'
import { leaveApp, logInAgain, logInOn, look, saysFailed, tapOn } from '../hurriedPhone'
import { befall, spoil } from '../mishaps'
import type { BadDay, Story } from '../runChaos'

/**
 * Two partners write into one book, and now and then into their own ones, on phones and a network that do their worst.
 * Each bill has an amount of its own, so that the books tell in the end whether one is missing, stands twice or in the
 * wrong book. After a pull on both phones each must show the sums that the server has for the month that it is there: the
 * phones keep the time of different zones, and for some a month ends while they write.
 */

const CALLS = [
  'POST apis/ledger/buyer/bill/add',
  'POST apis/ledger/buyer/bill/update',
  'POST apis/ledger/buyer/bill/delete',
  'POST apis/ledger/buyer/bill/findGroupedByPage',
  'POST apis/ledger/buyer/bill/findByPage',
  'GET apis/ledger/buyer/book/monthlyStatistics',
  'GET apis/ledger/buyer/book/list',
  'GET apis/ledger/buyer/bill/getById',
  'GET apis/ledger/buyer/category/list',
]

const TEAM = '合伙账本'
const OWN = '我的个人账本'

const ZONES = ['Asia/Shanghai', 'Asia/Tokyo', 'Europe/London']
/** ms of the phones' hurried time that are left of the month when the writing begins */
const MONTH_LEFT = 20_000

interface Partner {
  name: string
  /** his number */
  phone: string
  own: Book
  /** as the book names him */
  nickname: string
  page: Page
  /** the amount on the keypad, while a bill is open */
  entry?: number
  /** what stood there before, since the bill was opened */
  replaced: number[]
  /** what the last bill was saved with; the list may still show what it was before */
  saved?: number
  /** bills that he has deleted, unless their row still showed what they were before; a late word may be about any */
  deleted: number[]
}
interface Bookkeeping extends BadDay {
  book: Book
  partners: Partner[]
  /** amounts that must stand in the books, each once */
  wanted: Set<number>
  /** the book that was named above the keypad when they were saved */
  places: Map<number, string>
  /** whether they were deleted only the server knows: the phone may have heard nothing */
  doubtful: Set<number>
  newAmount(): number
}

/** Bills of some days of this month, so that there is something to change and to add up. */
function fillBook({ id: bookId }: Book, writers: readonly string[], wanted: Set<number>): void {
  const [category] = db.ledger.categories.filter((one) => one.bookId === bookId && one.name === '鸡蛋')
  if (!category) throw new Error('no eggs')
  for (let i = 0; i < 26; i++) {
    const amount = 100 + i
    wanted.add(amount)
    db.ledger.bills.push({
      id: newId(),
      bookId,
      type: 2,
      amount: amount * 100,
      remark: '',
      isOrderBill: 0,
      billDate: `${time().slice(0, 8)}${String((i % 5) + 1).padStart(2, '0')}`,
      categoryId: category.id,
      categoryName: category.name,
      categoryIcon: category.image,
      userId: writers[i % 2] ?? '',
    })
  }
}

const monthOn = (page: Page): Promise<string> =>
  page.evaluate(() => {
    const today = new Date(Date.now())
    return `${today.getFullYear()}-${String(today.getMonth() + 1).padStart(2, '0')}`
  })

/** Both phones go back to the last moments of the month before, as the first one counts it. */
async function endMonthSoon(pages: readonly Page[]): Promise<void> {
  const ahead = await pages[0]?.evaluate((left) => {
    const today = new Date(Date.now())
    return new Date(today.getFullYear(), today.getMonth()).getTime() - left - today.getTime()
  }, MONTH_LEFT)
  for (const page of pages)
    await page.evaluate((detail) => window.dispatchEvent(new CustomEvent('chaos:clock', { detail })), ahead)
}

async function openBook(day: BadDay): Promise<Bookkeeping> {
  const { sandbox, url } = day
  const buyers = [1, 2].map(() => {
    const { buyerId: id, ...login } = sandbox.control('buyer.create') as {
      buyerId: string
      phone: string
      token: string
    }
    return { id, ...login } satisfies Buyer
  })
  const [owner, partner] = buyers as [Buyer, Buyer]
  const book = addBook(owner.id, { bookType: 1, bookName: TEAM })
  const owns = buyers.map(({ id }) => addBook(id, { bookType: 2, bookName: OWN }))
  addMember(book.id, partner.id, { codes: ['LEDGER_BILL_VIEW_ALL', 'LEDGER_BUDGET_VIEW'] })
  const wanted = new Set<number>()
  fillBook(book, [owner.id, partner.id], wanted)

  const pages = [day.page, await day.openPhone()]
  for (const [i, page] of pages.entries()) {
    const timezoneId = day.luck.pick(ZONES) ?? ''
    const phone = await page.context().newCDPSession(page)
    await phone.send('Emulation.setTimezoneOverride', { timezoneId })
    day.story.push(`phone ${i + 1} is in ${timezoneId}`)
    await logInOn(page, buyers[i] ?? owner)
    await page.evaluate((id) => localStorage.setItem('assistant_selected_book_id', JSON.stringify(id)), book.id)
    await page.goto(`${url}pages/assistant/index`)
  }
  if (day.luck.chance(0.5)) {
    day.story.push('the month ends')
    await endMonthSoon(pages)
  }
  const partners = pages.map((page, i) => ({
    name: i ? 'partner' : 'owner',
    phone: buyers[i]?.phone ?? '',
    page,
    nickname: db.login.buyers.get(buyers[i]?.id ?? '')?.nickname ?? '',
    own: owns[i] as Book,
    replaced: [],
    deleted: [],
  }))
  let last = 200
  return { ...day, book, wanted, places: new Map(), doubtful: new Set(), partners, newAmount: () => ++last }
}

const billsOf = (id: string) => db.ledger.bills.filter((bill) => bill.bookId === id)
const allBills = ({ book, partners }: Bookkeeping) =>
  [book, ...partners.map(({ own }) => own)].flatMap(({ id }) => billsOf(id))

// --- what a hand does

const textOf = (page: Page) => page.evaluate(() => document.body.innerText).catch(() => '')
async function typeAmount({ page }: Partner, amount: number): Promise<void> {
  await tapOn(page, '⌫', 13)
  for (const digit of String(amount)) await tapOn(page, digit, 1)
}

/** The amount on the keypad's display; undefined while there is none. */
const shownAmount = (page: Page): Promise<number | undefined> =>
  page
    .evaluate(() => {
      const text = document.querySelector<HTMLElement>('.entry-panel .amount')?.innerText.replace(/[^\d.]/g, '')
      return text ? Number(text) : undefined
    })
    .catch(() => undefined)

/** True when the login had to be dealt with first. */
async function logsIn({ page, phone }: Partner, buttons: string[], say = (_: string) => {}): Promise<boolean> {
  const notice = buttons.find((text) => /^(重新登录|去登录|我?知道了)$/.test(text))
  if (notice) await tapOn(page, notice, 1)
  else if (page.url().includes('pages/login/')) {
    say('logs in again')
    await logInAgain(page, phone)
  } else return false
  return true
}

/** The app can't tell whether the bill is there: he looks into the book. */
async function decide(keeping: Bookkeeping, partner: Partner): Promise<void> {
  const { page, entry = 0, replaced } = partner
  await page.waitForTimeout(200) // what is on its way has arrived
  const isThere = allBills(keeping).some(({ amount }) => [entry, ...replaced].includes(amount / 100))
  await tapOn(page, isThere ? '暂不提交' : '继续提交', 1)
  if (!isThere) return
  await page.waitForTimeout(60)
  await giveUp(keeping, partner)
}

/** By hand, and what was typed goes with the login. He goes on in the ledger. */
async function logOut(keeping: Bookkeeping, partner: Partner): Promise<void> {
  leaveBehind(keeping, partner) // also below the page where he chooses a book
  if (partner.page.url().includes('assistant/record')) await tapOn(partner.page, '返回', 1)
  keeping.story.push(partner.name)
  await befall({ ...keeping, page: partner.page }, 'log out')
}

/** One thing that a partner does, as far as the page is ready for it. */
async function act(keeping: Bookkeeping, partner: Partner, { chance, pick, upTo }: Dice): Promise<void> {
  const { story, wanted, newAmount } = keeping
  const { page, name } = partner
  const buttons = await look(page)
  const say = (text: string) => story.push(`${name}: ${text}`)

  if (await logsIn(partner, buttons, say)) return
  if (!page.url().includes('pages/assistant')) {
    // the app may be on its way to a new start: he tries again
    return void (await page.goto(`${keeping.url}pages/assistant/index`).catch(() => {}))
  }
  if (chance(0.02)) return logOut(keeping, partner)
  if (buttons.includes('继续提交')) return decide(keeping, partner)
  if (buttons.includes('取消')) return void (await tapOn(page, '取消', 1)) // a question that came late
  if (page.url().includes('assistant/book-list')) {
    const name = pick([TEAM, TEAM, OWN]) ?? TEAM
    say(`takes ${name}`)
    return void (await takeBook(page, name))
  }
  if (page.url().includes('assistant/record')) {
    if (buttons.includes('返回账本')) {
      leaveBehind(keeping, partner) // it was deleted meanwhile
      return void (await tapOn(page, '返回账本', 1))
    }
    if (buttons.includes('重试')) return void (await tapOn(page, '重试', 1))
    const title = buttons.find((text) => text.startsWith('当前记入'))
    if (title && chance(0.06)) return void (await tapOn(page, title, 1))
    if (!buttons.includes('完成') || chance(0.1)) {
      await tapOn(page, pick(['鸡蛋', '包装耗材']) ?? '鸡蛋', 1)
      return
    }
    const shown = await shownAmount(page)
    const isOwnChoice = partner.entry !== undefined && shown === partner.entry
    if (!isOwnChoice || chance(0.25)) {
      // what stood there before is not wanted any more, whether or not it has reached the server
      partner.replaced.push(partner.entry ?? shown ?? 0)
      wanted.delete(partner.entry ?? shown ?? 0)
      partner.entry = newAmount()
      wanted.add(partner.entry)
      say(`writes ${partner.entry}${shown ? ` instead of ${shown}` : ''}`)
      await typeAmount(partner, partner.entry)
      if (!page.url().includes('assistant/record')) takeBack(keeping, partner)
      return
    }
    const taps = 1 + upTo(1)
    say(`saves ${partner.entry}${taps > 1 ? ' with two taps' : ''}`)
    return save(keeping, partner, taps)
  }
  partner.entry = undefined
  partner.replaced = []
  if (buttons.includes('重试')) await tapOn(page, '重试', 1)
  else if (chance(0.1)) await leaveApp(page, upTo(60))
  else if (chance(0.06)) await tapOn(page, /^(合伙|我的个人)账本/, 1)
  else if (chance(0.2)) await tapOn(page, pick(['总览', '明细', '统计']) ?? '总览', 1)
  else if (chance(0.2)) await pull(page)
  else if (chance(0.3)) await changeBill(partner, say)
  else if (chance(0.3)) await deleteBill(keeping, partner)
  else await tapOn(page, '记一笔', 1)
}

/** The page was closing while he typed: what he had saved there stands. */
function takeBack({ wanted, story }: Bookkeeping, partner: Partner): void {
  const { entry = 0, saved, replaced, name } = partner
  wanted.delete(entry)
  if (saved !== undefined && replaced.at(-1) === saved) wanted.add(saved)
  story.push(`${name}: was too late with ${entry}`)
}

async function save({ places, book }: Bookkeeping, partner: Partner, taps: number): Promise<void> {
  const { page, entry = 0, own } = partner
  const title = (await look(page)).find((text) => text.startsWith('当前记入'))
  const current = () => page.evaluate(() => localStorage.getItem('assistant_selected_book_id')).catch(() => null)
  const place = title
    ? title.includes(TEAM)
      ? book.id
      : own.id
    : changedBill(page) && JSON.parse((await current()) ?? '""')
  if (place) places.set(entry, place)
  partner.saved = entry
  await tapOn(page, '完成', taps)
}

/** The bill that the page changes, as the server has it. */
function changedBill(page: Page) {
  const id = new URL(page.url()).searchParams.get('billId')
  return db.ledger.bills.find((bill) => bill.id === id)
}

/** What was typed is left behind; whether an earlier tap has saved any of it only the server knows. */
function leaveBehind({ wanted, doubtful, story }: Bookkeeping, { name, entry, replaced }: Partner): void {
  if (entry === undefined) return
  story.push(`${name}: gives up ${entry}`)
  for (const amount of [entry, ...replaced]) {
    wanted.delete(amount)
    doubtful.add(amount)
  }
}

async function giveUp(keeping: Bookkeeping, partner: Partner): Promise<void> {
  leaveBehind(keeping, partner)
  await tapOn(partner.page, '返回', 1)
}

const takeBook = (page: Page, name: string): Promise<unknown> => tapOn(page, new RegExp(`^${name}`), 1)

/** Taps the first of the partner's own bills, or what a swipe shows behind it; answers with its amount. */
const touchOwnBill = ({ page, nickname }: Partner, part: '.bill' | '.delete'): Promise<number> =>
  page
    .evaluate(
      ([name, selector]) => {
        const rows = [...document.querySelectorAll<HTMLElement>('.ledger-bill-row:not(.deleting)')]
        const writerOf = (row: HTMLElement) => row.querySelector<HTMLElement>('.member')?.innerText ?? name
        const row = rows.find((one) => writerOf(one) === name)
        row?.querySelector<HTMLElement>(selector ?? '')?.click()
        return Number(row?.querySelector<HTMLElement>('.amount')?.innerText.replace(/[^\d.]/g, '') ?? 0)
      },
      [nickname, part],
    )
    .catch(() => 0)

async function changeBill(partner: Partner, say: (text: string) => void): Promise<void> {
  const amount = await touchOwnBill(partner, '.bill')
  if (amount) say(`opens ${amount}`)
}

async function deleteBill(keeping: Bookkeeping, partner: Partner): Promise<void> {
  const { wanted, doubtful, story } = keeping
  const { page, name } = partner
  const amount = await touchOwnBill(partner, '.delete')
  if (!amount) return
  story.push(`${name}: deletes ${amount}`)
  if (isThere(keeping, amount)) partner.deleted.push(amount)
  for (const one of [amount, partner.saved ?? amount]) {
    wanted.delete(one)
    doubtful.add(one)
  }
  await page.waitForTimeout(100)
  await tapOn(page, '删除', 1)
}

/** A finger draws the page down. */
async function pull(page: Page): Promise<void> {
  await page
    .evaluate(() => {
      const area = document.querySelector('.assistant-page .scroller')
      if (!area) return
      area.scrollTop = 0
      const touch = (type: string, clientY: number) => {
        const point = new Touch({ identifier: 1, target: area, clientX: 100, clientY })
        const touches = type === 'touchend' ? [] : [point]
        area.dispatchEvent(new TouchEvent(type, { touches, changedTouches: [point], bubbles: true, cancelable: true }))
      }
      touch('touchstart', 200)
      for (const y of [220, 280, 380, 480]) touch('touchmove', y)
      touch('touchend', 480)
    })
    .catch(() => {})
}

// --- what must be true

function serverSums({ id }: Book, month: string) {
  const bills = billsOf(id).filter((bill) => bill.billDate.startsWith(month))
  const days = new Map<string, number>()
  for (const { billDate, amount } of bills) days.set(billDate, (days.get(billDate) ?? 0) + amount)
  const yuan = (cents: number) => `¥${(cents / 100).toLocaleString('en-US')}`
  return {
    month: bills.length ? yuan(bills.reduce((sum, { amount }) => sum + amount, 0)) : '暂无数据',
    days: [...days]
      .sort()
      .reverse()
      .map(([date, sum]) => `${Number(date.slice(5, 7))}月${Number(date.slice(8))}日 ${yuan(sum)}`),
  }
}

/** What the phone shows: the month's expenses, and those of each day. */
async function phoneSums(page: Page) {
  await tapOn(page, '总览', 1)
  await page.waitForTimeout(60)
  if ((await textOf(page)).includes('******')) await tapOn(page, '显示金额', 1)
  const month = await page
    .evaluate(() => document.querySelector<HTMLElement>('.metric:last-child dd')?.innerText)
    .catch(() => undefined)
  await tapOn(page, '明细', 1)
  for (let i = 0; i < 40; i++) {
    await page.waitForTimeout(40)
    const text = await textOf(page)
    if (text.includes('加载更多')) await page.getByText('加载更多').click()
    else if (i > 3 && !text.includes('加载中')) break
  }
  const days = await page
    .evaluate(() =>
      [...document.querySelectorAll<HTMLElement>('.bill-day .head')].map((head) =>
        head.innerText.replace(/\s+/g, ' ').replace(/收入 \S+ /, ''),
      ),
    )
    .catch(() => [])
  return { month, days: days.map((text) => text.replace('支出 ', '')) }
}

/** Both finish what they have begun, and stand on the ledger's home. A tap of before may open a page a moment later. */
async function settle(keeping: Bookkeeping, luck: Dice): Promise<string | undefined> {
  const patient = { ...luck, chance: () => false }
  for (const partner of [...keeping.partners, ...keeping.partners]) {
    const { page, name } = partner
    for (let tries = 0; ; tries++) {
      const buttons = await look(page)
      if (await logsIn(partner, buttons)) {
        await page.waitForTimeout(60)
        continue
      }
      const isEntering = !page.url().includes('assistant/index')
      if (!isEntering && !buttons.includes('取消')) break
      if (tries > 80) return `${name} can't finish a bill: ${buttons.join(' | ')}`
      const isReady = partner.entry !== undefined && (await shownAmount(page)) === partner.entry
      const isGone = page.url().includes('billId') && !changedBill(page) // deleted meanwhile
      if (isGone || (tries > 20 && buttons.includes('重试'))) await giveUp(keeping, partner)
      else if (isReady && buttons.includes('完成')) await save(keeping, partner, 1)
      else await act(keeping, partner, patient)
      await page.waitForTimeout(60)
    }
    await page.waitForTimeout(300)
  }
  return undefined
}

async function compare(keeping: Bookkeeping): Promise<string | undefined> {
  const { partners, book, wanted, places, doubtful } = keeping
  const bills = allBills(keeping)
  const amounts = bills.map(({ amount }) => amount / 100).sort((a, b) => a - b)
  const asked = [...wanted, ...amounts.filter((one, i) => doubtful.has(one) && amounts.indexOf(one) === i)]
  asked.sort((a, b) => a - b)
  if (String(amounts) !== String(asked)) return `the books hold ${amounts}, and should hold ${asked}`
  const strayed = bills.find(
    ({ amount, bookId }) => wanted.has(amount / 100) && bookId !== (places.get(amount / 100) ?? bookId),
  )
  if (strayed) return `${strayed.amount / 100} is in the wrong book`

  for (const partner of partners) {
    const { page, name, own } = partner
    await pull(page)
    await page.waitForTimeout(150) // an ended login shows only now
    for (let i = 0; i < 40 && (await logsIn(partner, await look(page))); i++) await page.waitForTimeout(60)
    await pull(page)
    const isTeam = (await textOf(page)).includes(TEAM)
    const { month, days } = serverSums(isTeam ? book : own, await monthOn(page))
    let shown = await phoneSums(page)
    const isRight = () => shown.month === month && String(shown.days) === String(days)
    for (let look = 0; look < 20 && !isRight(); look++) {
      await page.waitForTimeout(100) // a busy machine draws late
      shown = await phoneSums(page)
    }
    if (isRight()) continue
    const buttons = (await look(page)).join(' | ')
    return `${name} sees ${shown.month} and ${shown.days}; it is ${month} and ${days}. ${page.url()}: ${buttons}`
  }
  return undefined
}

const isThere = (keeping: Bookkeeping, wanted?: number) =>
  allBills(keeping).some(({ amount }) => amount / 100 === wanted)

/** No bill that stands in the books as it was typed is called not saved, and none that is gone not deleted. */
function listen(keeping: Bookkeeping): void {
  keeping.onTold((text, page) => {
    const partner = keeping.partners.find((one) => one.page === page)
    if (!partner || !saysFailed(text)) return undefined
    const { deleted, entry } = partner
    const isWrong = text.startsWith('删除')
      ? deleted.length > 0 && !deleted.some((amount) => isThere(keeping, amount))
      : isThere(keeping, entry)
    return isWrong ? `${partner.name} reads "${text}", and the server has done it` : undefined
  })
}

const story: Story = async (day) => {
  const keeping = await openBook(day)
  listen(keeping)
  const { luck, sandbox } = day
  spoil(day, CALLS)
  for (let step = 0; step < 40; step++) {
    const partner = luck.pick(keeping.partners)
    if (!partner) break
    await partner.page.waitForTimeout(20 + luck.upTo(60))
    if (luck.chance(0.03)) {
      day.story.push(`${partner.name}: the login ends`)
      sandbox.control('login.revoke', { phone: partner.phone })
    }
    await act(keeping, partner, luck)
  }
  const problem = await settle(keeping, luck)
  sandbox.control('net.clear')
  return problem ?? compare(keeping)
}
export default story
