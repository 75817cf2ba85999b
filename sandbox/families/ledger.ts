/*
 * Serves the ledger: books with members and rights, bills, categories, budgets, and messages that
 * platform orders leave to be noted. Routes first pass a guard such as `access`, `administer`,
 * `ownBill` or `categoryOf` where they touch a given book, and then work on the shared lists in
 * `db.ledger`. Amounts are kept in cents and turned into yuan in the records sent out. Bill types
 * and category types run opposite: an expense is bill type 2 in a category of type 1. Paid orders
 * and refunds arrive as events and go to `note`; the buyer can later import the waiting messages
 * into a book.
 */
import {
  clock,
  DAY,
  db,
  defineFamily,
  MINUTE,
  name,
  named,
  newId,
  page,
  picture,
  Refusal,
  time,
  type Call,
} from '../kit'
import {
  access,
  addBook,
  addMember,
  administer,
  bookRecord,
  booksOf,
  categoriesOf,
  importMessage,
  memberRecord,
  membersOf,
  newInviteCode,
  note,
  permissionId,
  permissionRecord,
  permissions,
  visibleBills,
  type Bill,
  type Book,
  type Budget,
  type Category,
} from '../ledger/books'
import { toCents, toYuan } from '../money'
import { dayOfBills, iconSeeds } from '../seed/ledger'
import { buyer } from './login'
import { part } from './order'

const sum = (list: readonly { amount: number }[]) => list.reduce((total, { amount }) => total + amount, 0)
const ofType = (type: number) => (one: { type: number }) => one.type === type
const two = (n: number) => String(n).padStart(2, '0')
/**
 * Compares text, which works because `billDate` is stored as YYYY-MM-DD; the closing hyphen ends
 * the month.
 */
const ofMonth = (year: number, month: number) => (bill: Bill) => bill.billDate.startsWith(`${year}-${two(month)}-`)
/**
 * Percent with one decimal: 1280 of 10000 gives 0.128, then 128, then 12.8. A whole of 0 gives 0
 * instead of dividing by it.
 */
const percentOf = (share: number, all: number) => (all ? Math.round((share / all) * 1000) / 10 : 0)

/**
 * Groups come out in the order in which their keys first appear, and bills keep their order within
 * a group, so a sorted list yields sorted groups.
 */
function groupBy(bills: readonly Bill[], keyOf: (bill: Bill) => string): [key: string, bills: Bill[]][] {
  const groups = new Map<string, Bill[]>()
  for (const bill of bills) groups.set(keyOf(bill), [...(groups.get(keyOf(bill)) ?? []), bill])
  return [...groups.entries()]
}

/**
 * The writer's id is left out and his nickname put in its place, empty if the buyer is not found.
 */
const billRecord = ({ userId, amount, ...bill }: Bill) => ({
  ...bill,
  amount: toYuan(amount),
  userName: buyer(userId)?.nickname ?? '',
})

/** The latest day first, and on each day what was entered last. */
const latestFirst = (bills: readonly Bill[]) =>
  [...bills].reverse().sort((a, b) => b.billDate.localeCompare(a.billDate))

/**
 * Some routes send `billYear` and `billMonth`, others `year` and `month`; the first pair wins
 * unless it is 0. `of` is handed on to `visibleBills`, because the right to see sums is separate
 * from the right to see single bills.
 */
function monthBills(c: Call, of?: 'list' | 'sums'): Bill[] {
  const year = c.number('billYear') || c.number('year')
  const month = c.number('billMonth') || c.number('month')
  return visibleBills(c.text('bookId'), c.buyer.id, of).filter(ofMonth(year, month))
}

function filtered(c: Call): Bill[] {
  const day = c.number('billDay')
  const categoryIds = c.texts('categoryIds')
  const keyword = c.text('keyword').trim()
  // A filter that was not sent lets everything through: day 0, an empty list of categories and an
  // empty keyword all mean no limit. The keyword is looked for in remark and category name
  // together.
  return monthBills(c).filter(
    (bill) =>
      (!day || bill.billDate.endsWith(`-${two(day)}`)) &&
      (!c.has('type') || bill.type === c.number('type')) &&
      (!c.has('isOrderBill') || bill.isOrderBill === c.number('isOrderBill')) &&
      (!categoryIds.length || categoryIds.includes(bill.categoryId)) &&
      `${bill.remark} ${bill.categoryName}`.includes(keyword),
  )
}

function billFields(c: Call, before?: Bill) {
  // Also serves as the check on the book, since `categoryOf` goes through `access` before it looks
  // for the category.
  const category = categoryOf(c, c.text('bookId'))
  const amount = c.number('amount')
  const type = c.number('type')
  if (type !== 1 && type !== 2) throw new Refusal('账单类型不正确')
  // Equal numbers mean a mismatch, because the two scales run opposite: an expense, type 2, needs
  // a category of type 1.
  if (category.type === type) throw new Refusal('记账分类与账单类型不符')
  // Refuses fractions of a cent. The small tolerance is for binary rounding: 0.29 * 100 comes out
  // as 28.999999999999996 and must still count as 29.
  if (amount <= 0 || Math.abs(toCents(amount) - amount * 100) > 1e-4) throw new Refusal('金额不正确')
  // Checks the form, on which the month filter and the sorting by text depend.
  if (!/^\d{4}-\d\d-\d\d$/.test(c.text('billDate'))) throw new Refusal('账单日期不正确')
  // Name and icon are stored on the bill itself. They come from the request, else from the bill as
  // it was before an update, else from the category.
  return {
    type: type as Bill['type'],
    amount: toCents(amount),
    billDate: c.text('billDate'),
    categoryId: category.id,
    categoryName: c.text('categoryName') || before?.categoryName || category.name,
    categoryIcon: c.text('categoryIcon') || before?.categoryIcon || category.image,
    remark: c.text('remark'),
  }
}
/**
 * Goes through the list the caller may see, so a hidden bill is refused in the same words as a
 * missing one.
 */
function ownBill(c: Call, id = c.text('id')): Bill {
  const found = db.ledger.bills.find((one) => one.id === id)
  if (!found || !visibleBills(found.bookId, c.buyer.id).includes(found)) throw new Refusal('账单不存在')
  return found
}
/**
 * Bills made from platform orders are fixed for everybody. A member may change his own bills;
 * those of others need the book's admin.
 */
function changeableBill(c: Call): Bill {
  const bill = ownBill(c)
  if (bill.isOrderBill) throw new Refusal('平台订单账单不支持修改')
  if (bill.userId !== c.buyer.id) administer(bill.bookId, c.buyer.id)
  return bill
}

function categoryOf(c: Call, bookId: string, id = c.text('categoryId')): Category {
  access(bookId, c.buyer.id)
  // The category must belong to this very book, so an id from another book is refused even if the
  // caller is a member there.
  const found = db.ledger.categories.find((one) => one.id === id && one.bookId === bookId)
  if (!found) throw new Refusal('记账分类不存在')
  return found
}

/**
 * `sortOrder` is the place in the list being mapped, counted from 1; the order of
 * `db.ledger.categories` is the real source.
 */
const categoryRecord = ({ bookId: _, ...category }: Category, i: number) => ({
  ...category,
  status: 1,
  sortOrder: i + 1,
})

/**
 * Counts the expenses of the whole book, whoever entered them and whatever the viewer may see of
 * the bills. Type 1 covers all categories, type 2 a single one. When more is spent than planned,
 * the remainder turns negative and the percentage passes 100.
 */
function budgetRecord({ id, bookId, year, month, budgetType, categoryId, amount }: Budget) {
  const used = sum(
    db.ledger.bills.filter(
      (one) =>
        one.bookId === bookId &&
        one.type === 2 &&
        ofMonth(year, month)(one) &&
        (budgetType === 1 || one.categoryId === categoryId),
    ),
  )
  return {
    id,
    budgetType,
    categoryId,
    amount: toYuan(amount),
    usedAmount: toYuan(used),
    remainingAmount: toYuan(amount - used),
    usedPercent: percentOf(used, amount),
  }
}
function budgetFields(c: Call): Omit<Budget, 'id'> {
  const bookId = c.text('bookId')
  if (!access(bookId, c.buyer.id).may('LEDGER_BUDGET_EDIT')) throw new Refusal('暂无预算管理权限')
  // Anything other than 2 counts as a total budget, which is stored without a category.
  const budgetType = c.number('budgetType') === 2 ? 2 : 1
  // For a category budget `categoryOf` runs as well, so an unknown category is refused there
  // before its type is compared.
  if (budgetType === 2 && categoryOf(c, bookId).type !== 1) throw new Refusal('请选择支出分类')
  if (c.number('amount') <= 0) throw new Refusal('预算金额不正确')
  return {
    bookId,
    year: c.number('budgetYear'),
    month: c.number('budgetMonth'),
    budgetType,
    categoryId: budgetType === 2 ? c.text('categoryId') : '',
    amount: toCents(c.number('amount')),
  }
}
function ownBudget(c: Call): Budget {
  const found = db.ledger.budgets.find((one) => one.id === c.text('id'))
  // The right is checked in the book the budget belongs to now, not in one named by the request.
  if (!found || !access(found.bookId, c.buyer.id).may('LEDGER_BUDGET_EDIT')) throw new Refusal('预算不存在')
  return found
}

/**
 * Messages not yet turned into a bill: type 1 purchases, type 2 refunds.
 */
const waiting = (buyerId: string, type: number) =>
  db.ledger.messages.filter((one) => one.buyerId === buyerId && one.type === type && !one.isImported)

/**
 * Sorting and shares are worked out in cents, and the amounts are converted last. Each percentage
 * is rounded by itself, so together they may miss 100 slightly.
 */
function ranking(bills: readonly Bill[]) {
  const all = sum(bills)
  return groupBy(bills, (one) => one.categoryId)
    .map(([categoryId, list]) => ({ categoryId, categoryName: list[0]?.categoryName ?? '', amount: sum(list) }))
    .sort((a, b) => b.amount - a.amount)
    .map((entry) => ({ ...entry, amount: toYuan(entry.amount), percentage: percentOf(entry.amount, all) }))
}

function bookFields(c: Call) {
  const bookName = c.text('bookName').trim()
  // The length is taken after trimming.
  if (!bookName || bookName.length > 100) throw new Refusal('请输入团队账本名称')
  return { bookName, bookIcon: c.text('bookIcon'), storefrontPhoto: c.text('storefrontPhoto') }
}
/**
 * Dissolved books are skipped. A book without a code is too, or a request with an empty code would
 * find it.
 */
const byCode = (code: string): Book | undefined =>
  [...db.ledger.books.values()].find((one) => one.status === 1 && one.inviteCode !== '' && one.inviteCode === code)

function removeMember(bookId: string, userId: string): void {
  const found = membersOf(bookId).find((one) => one.userId === userId)
  // Holds for leaving as well as for being removed: an admin cannot go either way.
  if (!found || found.isAdmin) throw new Refusal(found ? '管理员不能移除' : '成员不存在')
  db.ledger.members = db.ledger.members.filter((one) => one !== found)
}

export default defineFamily({
  name: 'ledger',
  after: ['login', 'order'],
  routes: {
    // --- books
    'GET apis/ledger/buyer/book/list': ({ buyer }) => booksOf(buyer.id).map((one) => bookRecord(one, buyer.id)),
    'GET apis/ledger/buyer/book/getById': (c) => bookRecord(access(c.text('id'), c.buyer.id).book, c.buyer.id),
    'GET apis/ledger/buyer/book/getByInviteCode'(c) {
      // Needs no membership, since the caller looks at the book before joining. An unknown code
      // gives null, whereas `join` refuses it.
      const found = byCode(c.text('inviteCode'))
      return found ? bookRecord(found, c.buyer.id) : null
    },
    'POST apis/ledger/buyer/book/add'(c) {
      const bookType = c.number('bookType') === 1 ? 1 : 2
      // A team book takes a buyer with `certStatus` 2; a personal book needs none but may exist
      // once.
      if (bookType === 1 && c.buyer.certStatus !== 2) throw new Refusal('完成认证后才能创建团队账本')
      if (bookType === 2 && booksOf(c.buyer.id).some((one) => one.bookType === 2)) throw new Refusal('个人账本已存在')
      return bookRecord(addBook(c.buyer.id, { bookType, ...bookFields(c) }), c.buyer.id)
    },
    'POST apis/ledger/buyer/book/update'(c) {
      // Both arguments are evaluated before `Object.assign` writes, so a missing right or a bad
      // name leaves the book untouched.
      return bookRecord(Object.assign(administer(c.text('id'), c.buyer.id), bookFields(c)), c.buyer.id)
    },
    'POST apis/ledger/buyer/book/dissolve'(c) {
      const book = administer(c.text('id'), c.buyer.id)
      if (book.bookType === 2) throw new Refusal('个人账本不能解散')
      // The book stays in the map with its bills; status 0 already stops its invite code from
      // working.
      book.status = 0
    },
    'GET apis/ledger/buyer/setting/get'(c) {
      const { id, autoOrderBill } = access(c.text('bookId'), c.buyer.id).book
      return { bookId: id, autoOrderBill }
    },
    'POST apis/ledger/buyer/setting/save'(c) {
      administer(c.text('bookId'), c.buyer.id).autoOrderBill = c.flag('autoOrderBill') ? 1 : 0
    },

    // --- members and rights
    'POST apis/ledger/buyer/book-member/join'(c) {
      const book = byCode(c.text('inviteCode'))
      if (!book) throw new Refusal('邀请码无效或已过期')
      // Joining again is no error: the member keeps his entry and his rights, and gets the book
      // back.
      if (!membersOf(book.id).some((one) => one.userId === c.buyer.id)) addMember(book.id, c.buyer.id)
      return bookRecord(book, c.buyer.id)
    },
    'POST apis/ledger/buyer/book-member/leave'(c) {
      access(c.text('bookId'), c.buyer.id)
      removeMember(c.text('bookId'), c.buyer.id)
    },
    'POST apis/ledger/buyer/book-member/refreshInviteCode'(c) {
      // The old code stops working at once, because `byCode` compares with the current one.
      administer(c.text('bookId'), c.buyer.id).inviteCode = newInviteCode()
    },
    'POST apis/ledger/buyer/book-member/member/remove'(c) {
      administer(c.text('bookId'), c.buyer.id)
      removeMember(c.text('bookId'), c.text('userId'))
    },
    'GET apis/ledger/buyer/book-member/members': (c) =>
      membersOf(access(c.text('bookId'), c.buyer.id).book.id).map(memberRecord),
    'GET apis/ledger/buyer/permission/options': () => permissions.map(({ code }) => permissionRecord(code)),
    'GET apis/ledger/buyer/permission/current'(c) {
      const { member, may } = access(c.text('bookId'), c.buyer.id)
      // An admin's rights are asked from `may`, those of other members read from the codes stored
      // with them.
      return permissions
        .filter(({ code }) => (member.isAdmin ? may(code) : member.codes.includes(code)))
        .map(({ code }) => permissionRecord(code))
    },
    'GET apis/ledger/buyer/permission/list'(c) {
      administer(c.text('bookId'), c.buyer.id)
      const member = membersOf(c.text('bookId')).find((one) => one.userId === c.text('userId'))
      // A user who is not a member gives an empty list here, while saving rights for one is
      // refused.
      return member?.codes.map((code) => ({ permissionId: permissionId(code) })) ?? []
    },
    'POST apis/ledger/buyer/permission/save'(c) {
      administer(c.text('bookId'), c.buyer.id)
      const member = membersOf(c.text('bookId')).find((one) => one.userId === c.text('userId'))
      if (!member) throw new Refusal('成员不存在')
      const ids = c.texts('permissionIds')
      // The sent ids replace the old rights completely. Unknown ids fall away, and the codes are
      // stored in the order of `permissions`, whatever order was sent.
      member.codes = permissions.map(({ code }) => code).filter((code) => ids.includes(permissionId(code)))
    },

    // --- bills
    'GET apis/ledger/buyer/bill/getById': (c) => billRecord(ownBill(c)),
    'POST apis/ledger/buyer/bill/add'(c) {
      const fields = billFields(c)
      const bill: Bill = { id: newId(), bookId: c.text('bookId'), ...fields, isOrderBill: 0, userId: c.buyer.id }
      // Added at the end, which `latestFirst` relies on to show the last entry of a day first.
      db.ledger.bills.push(bill)
      return billRecord(bill)
    },
    'POST apis/ledger/buyer/bill/update'(c) {
      const bill = changeableBill(c)
      // `changeableBill` has checked the bill in its present book; `billFields` checks the target
      // book and its category. Nothing is written until both have passed.
      return billRecord(Object.assign(bill, billFields(c, bill), { bookId: c.text('bookId') })) // may move it
    },
    'POST apis/ledger/buyer/bill/delete'(c, db) {
      const gone = changeableBill(c)
      db.ledger.bills = db.ledger.bills.filter((one) => one !== gone)
    },
    'POST apis/ledger/buyer/bill/findByPage'(c) {
      const { list, ...numbers } = page(c, latestFirst(monthBills(c)))
      return { list: list.map(billRecord), ...numbers }
    },
    /** Pages hold bills, so one may end in the middle of a day; a day's sums are always whole. */
    'POST apis/ledger/buyer/bill/findGroupedByPage'(c) {
      // Kept apart from the page so that the day's sums can be taken from all matching bills, not
      // just from those on the page.
      const found = filtered(c)
      const { list, ...numbers } = page(c, latestFirst(found))
      const days = groupBy(list, (one) => one.billDate).map(([billDate, bills]) => {
        // Sums follow the filters: with a keyword set, a day adds up the matching bills.
        const all = found.filter((one) => one.billDate === billDate)
        const amountOf = (type: number) => toYuan(sum(all.filter(ofType(type))))
        return { billDate, incomeAmount: amountOf(1), expenseAmount: amountOf(2), bills: bills.map(billRecord) }
      })
      return { list: days, ...numbers }
    },
    'GET apis/ledger/buyer/book/monthlyStatistics'(c) {
      const bills = monthBills(c, 'sums')
      const income = sum(bills.filter(ofType(1)))
      const expense = sum(bills.filter(ofType(2)))
      // `profitRate` is profit as a share of income: 200 in and 50 out gives 75. Without income it
      // is 0, and with a loss it is negative.
      return {
        incomeAmount: toYuan(income),
        expenseAmount: toYuan(expense),
        profitAmount: toYuan(income - expense),
        profitRate: percentOf(income - expense, income),
        billCount: bills.length,
      }
    },
    'GET apis/ledger/buyer/statistics/categoryRanking'(c) {
      const bills = monthBills(c, 'sums')
      return { income: ranking(bills.filter(ofType(1))), expense: ranking(bills.filter(ofType(2))) }
    },

    // --- categories
    'GET apis/ledger/buyer/category/list'(c) {
      access(c.text('bookId'), c.buyer.id)
      return categoriesOf(c.text('bookId'), c.number('type')).map(categoryRecord)
    },
    'POST apis/ledger/buyer/category/add'(c, db) {
      const bookId = access(c.text('bookId'), c.buyer.id).book.id
      // Type 1 is for expenses and type 2 for income; anything but 2 becomes 1.
      const type = c.number('type') === 2 ? 2 : 1
      const own = { name: c.text('name').trim(), image: c.text('image'), type } as const
      if (!own.name || own.name.length > 4) throw new Refusal('分类名称不正确')
      // A name may occur once per type, so the same word can serve for both income and expense.
      if (categoriesOf(bookId, type).some((one) => one.name === own.name)) throw new Refusal('该分类已存在')
      db.ledger.categories.push({ id: newId(), bookId, ...own, isPlatformType: 0 })
    },
    'POST apis/ledger/buyer/category/updateSort'(c, db) {
      const bookId = c.text('bookId')
      const moved = categoryOf(c, bookId)
      // The moved category is taken out first, and both neighbours are then looked up in what is
      // left, so their positions need no correction.
      const rest = db.ledger.categories.filter((one) => one !== moved)
      const after = rest.findIndex((one) => one.id === c.text('previousCategoryId'))
      const before = rest.findIndex((one) => one.id === c.text('nextCategoryId'))
      if (after < 0 && before < 0) throw new Refusal('排序位置不正确')
      // The previous neighbour decides if it is found, the next one otherwise. Moving A behind B
      // in A, B, C leaves B, C; B is at 0, so A goes in at 1 and the result is B, A, C.
      rest.splice(after < 0 ? before : after + 1, 0, moved)
      db.ledger.categories = rest
    },
    'POST apis/ledger/buyer/category/delete'(c, db) {
      // The id comes as `id` here, not as `categoryId`, hence the third argument. Bills keep their
      // own copy of name and icon and are not changed.
      const gone = categoryOf(c, c.text('bookId'), c.text('id'))
      if (gone.isPlatformType) throw new Refusal('平台分类不能删除')
      db.ledger.categories = db.ledger.categories.filter((one) => one !== gone)
    },
    'GET apis/ledger/buyer/icon/list': (c) =>
      iconSeeds
        .map((icon, i) => ({ id: String(9001 + i), ...icon }))
        .filter((one) => !c.has('type') || one.type === c.number('type'))
        .map(({ id, iconUrl }) => ({ id, iconUrl })),

    // --- budgets
    'GET apis/ledger/buyer/budget/list'(c, db) {
      const { book, may } = access(c.text('bookId'), c.buyer.id)
      // A member without the right gets an empty list, not a refusal.
      if (!may('LEDGER_BUDGET_VIEW', 'LEDGER_BUDGET_EDIT')) return []
      const [year, month] = [c.number('year'), c.number('month')]
      return db.ledger.budgets
        .filter((one) => one.bookId === book.id && one.year === year && one.month === month)
        .map(budgetRecord)
    },
    'POST apis/ledger/buyer/budget/add': (c, db) => void db.ledger.budgets.push({ id: newId(), ...budgetFields(c) }),
    'POST apis/ledger/buyer/budget/update': (c) => void Object.assign(ownBudget(c), budgetFields(c)),
    'POST apis/ledger/buyer/budget/delete'(c, db) {
      // `ownBudget` also checks the right to edit, so deleting needs no check of its own.
      const gone = ownBudget(c)
      db.ledger.budgets = db.ledger.budgets.filter((one) => one !== gone)
    },

    // --- what the platform's orders leave to be noted
    'GET apis/ledger/buyer/book/groups': ({ buyer }) =>
      [1, 2].map((type) => {
        const list = waiting(buyer.id, type)
        return { type, pendingCount: list.length, totalAmount: toYuan(sum(list)) }
      }),
    'GET apis/ledger/buyer/message/pendingCount': ({ buyer }) => ({
      orderCount: waiting(buyer.id, 1).length,
      refundCount: waiting(buyer.id, 2).length,
    }),
    'GET apis/ledger/buyer/message/list': (c) =>
      waiting(c.buyer.id, c.number('type'))
        .map(({ id, type, itemTitle, itemCount, subOrderNo, amount, time: orderTime }) => ({
          id,
          type,
          itemTitle,
          itemCount,
          subOrderNo,
          orderAmount: toYuan(amount),
          orderTime,
        }))
        .reverse(),
    'POST apis/ledger/buyer/message/import'(c, db) {
      // Checks the caller's access to the book as well as the category.
      const category = categoryOf(c, c.text('bookId'))
      const ids = c.texts('messageIds')
      // Ids of other buyers' messages are dropped silently.
      const chosen = db.ledger.messages.filter((one) => one.buyerId === c.buyer.id && ids.includes(one.id))
      // Unlike bills, messages share the numbering of categories: a purchase, type 1, goes into an
      // expense category, type 1. The check covers all chosen messages before the first is
      // imported, so a mixed selection imports none.
      if (chosen.some((one) => one.type !== category.type)) throw new Refusal('记账分类与账单类型不符')
      for (const message of chosen) importMessage(message, category.bookId, category)
    },
  },
  on: {
    'order.paid'({ buyerId, subOrderId }) {
      const paid = part(subOrderId)
      // A part that is unknown or cost nothing leaves no message.
      if (!paid?.payable) return
      const { subOrderNo, payable: amount, items } = paid
      const itemTitle = items[0]?.spuName ?? ''
      // `itemCount` is the number of lines on the part, not the sum of their quantities.
      note({ buyerId, type: 1, itemTitle, itemCount: items.length, subOrderNo, amount })
    },
    'aftersale.refunded'({ buyerId, subOrderId, orderItemIds, amount }) {
      // The defaults let a refund be noted even if its part cannot be found, with empty texts and
      // a count of 0.
      const { subOrderNo = '', items = [] } = part(subOrderId) ?? {}
      const back = items.filter(({ id }) => orderItemIds.includes(id))
      // The amount is the one refunded, taken from the event; the part may have cost more.
      note({ buyerId, type: 2, itemTitle: back[0]?.spuName ?? '', itemCount: back.length, subOrderNo, amount })
    },
  },
  seed(db) {
    // Must come first, because `addBook`, `addMember` and `note` work on this state.
    db.ledger = { books: new Map(), members: [], bills: [], categories: [], budgets: [], messages: [] }
    const demo = named('demo')
    const peer = named('peer')
    const personal = addBook(demo, { bookType: 2, bookName: '我的个人账本' })
    name('book.personal', personal.id)

    const icon = (of: string) => picture({ shape: 'avatar', icons: [of], tone: 'honey' })
    const own = addBook(demo, { bookType: 1, bookName: '幸福烘焙店', bookIcon: icon('bread') })
    name('book.admin', own.id)
    // Takes the first buyer promoted by demo, if there is one. The login family has to be seeded
    // by then, which `after` provides for.
    const [colleague] = [...db.login.buyers.values()].filter((one) => one.promoterId === demo)
    addMember(own.id, peer, { codes: ['LEDGER_BILL_VIEW_ALL', 'LEDGER_BUDGET_VIEW'] })
    if (colleague) addMember(own.id, colleague.id)

    const others = addBook(peer, { bookType: 1, bookName: '麦田合伙账本', bookIcon: icon('sheaf-of-rice') })
    name('book.member', others.id)
    addMember(others.id, demo)

    fill(personal, [demo], 14)
    fill(own, [demo, peer], 3)
    fill(others, [peer, demo], 2)
    // Has to follow `fill`, since the budget for a category is worked out from this month's bills.
    seedBudgets(personal)
    seedBudgets(own)

    // A time the given number of days and 40 minutes ago.
    const at = (days: number) => time(clock.now() - days * DAY - 40 * MINUTE)
    const purchase = { buyerId: demo, type: 1 } as const
    // Noted from oldest to newest, so the reversed list shows the latest on top. Amounts are in
    // cents: 48_650 is 486.50 yuan.
    note({ ...purchase, itemTitle: '高筋面包粉 25kg', itemCount: 3, subOrderNo: 'SH20260001-1', amount: 48_650 }, at(2))
    note({ ...purchase, itemTitle: '发酵黄油 5kg', itemCount: 1, subOrderNo: 'SH20260002-1', amount: 31_800 }, at(1))
    note({ ...purchase, itemTitle: '动物淡奶油 1L', itemCount: 2, subOrderNo: 'SH20260003-1', amount: 25_590 }, at(0))
    const refund = { buyerId: demo, type: 2, itemTitle: '冷冻草莓 1kg', itemCount: 1 } as const
    note({ ...refund, subOrderNo: 'SH20260004-1', amount: 6_800 }, at(1))
  },
})

/** A bakery's bills, up to today. */
function fill(book: Book, writers: readonly string[], months: number): void {
  const today = new Date(clock.now())
  // The first of the month, counting the current one: 3 months in March start on 1 January. The
  // Date constructor carries a negative month over into the year before.
  const day = new Date(today.getFullYear(), today.getMonth() - months + 1, 1)
  // `setDate` moves the same object on and rolls over at the end of a month. The day starts at
  // midnight, so today is included.
  for (; day <= today; day.setDate(day.getDate() + 1)) {
    const date = [day.getFullYear(), day.getMonth() + 1, day.getDate()] as const
    dayOfBills(...date).forEach(({ category, remark, amount }, i) => {
      const found = db.ledger.categories.find((one) => one.bookId === book.id && one.name === category)
      // A plain error, not a refusal: the seed names a category the book lacks, which is a mistake
      // in the data and no answer to a buyer.
      if (!found) throw new Error(`sandbox: no category is called ${category}`)
      // The type is the opposite of the category's. Writers take turns by day and position: with
      // two of them, the first bill on the 5th goes to index 1 and the second to index 0.
      db.ledger.bills.push({
        id: newId(),
        bookId: book.id,
        type: found.type === 1 ? 2 : 1,
        amount,
        billDate: date.map(two).join('-'),
        categoryId: found.id,
        categoryName: found.name,
        categoryIcon: found.image,
        remark,
        isOrderBill: 0,
        userId: writers[(date[2] + i) % writers.length] ?? book.ownerUserId,
      })
    })
  }
}

/** This month's: a total, and the dearest category at 130 % of what was planned. */
function seedBudgets({ id: bookId }: Book): void {
  const today = new Date(clock.now())
  const [year, month] = [today.getFullYear(), today.getMonth() + 1]
  const spent = db.ledger.bills.filter((one) => one.bookId === bookId && one.type === 2).filter(ofMonth(year, month))
  const budget = { bookId, year, month }
  // In cents, so 40,000 yuan for the month.
  db.ledger.budgets.push({ id: newId(), ...budget, budgetType: 1, categoryId: '', amount: 4_000_000 })
  // Picks the category of the largest single bill, which need not be the one with the highest sum.
  const [dearest] = [...spent].sort((a, b) => b.amount - a.amount)
  // With no expenses yet this month, the total budget stands alone.
  if (!dearest) return
  const used = sum(spent.filter((one) => one.categoryId === dearest.categoryId))
  const ofCategory = { ...budget, budgetType: 2, categoryId: dearest.categoryId } as const
  // If 13000 cents were spent, the plan becomes 10000 and the record shows 130 percent used.
  db.ledger.budgets.push({ id: newId(), ...ofCategory, amount: Math.round(used / 1.3) })
}
