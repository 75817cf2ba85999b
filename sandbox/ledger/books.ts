/*
 * Keeps the state of the bookkeeping ledger: books, their members with permissions, bills,
 * categories, and messages about money that moved. Reads and changes on behalf of a member go
 * through `access`, which refuses outsiders and yields the `may` check that decides which bills
 * are visible. Money arrives through `note`, which stores a message and, if one of the buyer's
 * books wants it, passes it on to `importMessage` to become a bill. The record functions at the
 * end shape books and members for the app.
 */
import { buyer } from '../families/login'
import { db, newId, Refusal, time } from '../kit'
import { categorySeeds } from '../seed/ledger'

/** Amounts are cents. */
export interface Book {
  id: string
  /** 1 a team's, 2 a person's */
  bookType: 1 | 2
  bookName: string
  bookIcon: string
  storefrontPhoto: string
  /** 0 dissolved */
  status: 0 | 1
  ownerUserId: string
  /**
   * Empty for a person's book; `addBook` makes a code only for a team's.
   */
  inviteCode: string
  /**
   * With 1, `note` may turn the buyer's orders and refunds into bills of this book without being
   * asked.
   */
  autoOrderBill: 0 | 1
}
export interface Member {
  id: string
  bookId: string
  userId: string
  /**
   * With 1, `may` agrees to everything, whatever `codes` holds.
   */
  isAdmin: 0 | 1
  codes: PermissionCode[]
}
export interface Bill {
  id: string
  bookId: string
  /** 1 income, 2 expense */
  type: 1 | 2
  amount: number
  billDate: string
  categoryId: string
  /**
   * Name and icon are copied from the category when an order is imported, so that bill keeps them
   * whatever happens to the category later.
   */
  categoryName: string
  categoryIcon: string
  remark: string
  isOrderBill: 0 | 1
  userId: string
}
export interface Category {
  id: string
  bookId: string
  name: string
  image: string
  /** the other way round than a bill's: 1 expense, 2 income */
  type: 1 | 2
  isPlatformType: 0 | 1
}
export interface Budget {
  id: string
  bookId: string
  year: number
  month: number
  /** 1 the month's total, 2 one category */
  budgetType: 1 | 2
  categoryId: string
  amount: number
}
/** A paid order or a refund that its buyer may take into a book, once. */
export interface Message {
  id: string
  buyerId: string
  /** 1 purchase, 2 refund */
  type: 1 | 2
  itemTitle: string
  itemCount: number
  subOrderNo: string
  amount: number
  time: string
  isImported: boolean
}
declare module '../kit' {
  interface Db {
    ledger: {
      books: Map<string, Book>
      members: Member[]
      /** oldest first, as they were entered */
      bills: Bill[]
      /** in the order that their book shows */
      categories: Category[]
      budgets: Budget[]
      messages: Message[]
    }
  }
}

/**
 * The order matters: `permissionId` is built from the position, and the first entry is the
 * fallback of `permissionRecord`. Insert new ones at the end, or existing ids shift.
 */
export const permissions = [
  { code: 'LEDGER_BILL_VIEW_SELF', name: '仅查看自己', type: 1, description: '仅查看自己录入的账目' },
  {
    code: 'LEDGER_BILL_VIEW_SUMMARY',
    name: '查看团队汇总',
    type: 1,
    description: '可查看团队收支汇总，不显示成员明细',
  },
  { code: 'LEDGER_BILL_VIEW_ALL', name: '查看全部明细', type: 1, description: '可查看团队全部账目明细' },
  { code: 'LEDGER_BUDGET_VIEW', name: '查看预算', type: 2, description: '可查看月度预算使用情况' },
  { code: 'LEDGER_BUDGET_EDIT', name: '管理预算', type: 2, description: '可查看并调整月度预算' },
] as const
export type PermissionCode = (typeof permissions)[number]['code']

/**
 * "70" followed by the position counted from 1: LEDGER_BILL_VIEW_SUMMARY stands at index 1 and
 * gets "702".
 */
export const permissionId = (code: PermissionCode) => `70${permissions.findIndex((one) => one.code === code) + 1}`
export const permissionRecord = (code: PermissionCode) => {
  const { name, type, description } = permissions.find((one) => one.code === code) ?? permissions[0]
  return {
    id: permissionId(code),
    permissionCode: code,
    permissionName: name,
    permissionType: type,
    description,
    status: 1,
  }
}

// --- who may what

export const membersOf = (bookId: string): Member[] => db.ledger.members.filter((one) => one.bookId === bookId)
const memberOf = (bookId: string, userId: string) => membersOf(bookId).find((one) => one.userId === userId)

/** The buyer's books, his own one first. */
export const booksOf = (userId: string): Book[] =>
  [...db.ledger.books.values()]
    .filter((one) => one.status === 1 && memberOf(one.id, userId))
    .sort((a, b) => b.bookType - a.bookType)

/** The book with what the buyer may do there; whoever is no member learns nothing of it. */
export function access(bookId: string, userId: string) {
  const book = db.ledger.books.get(bookId)
  const member = memberOf(bookId, userId)
  // A missing book, a dissolved one and one of strangers get the same text, so the answer doesn't
  // tell them apart.
  if (!book?.status || !member) throw new Refusal('账本不存在或已无权访问')
  // One of the given codes is enough; they are alternatives, not a list to be met in full.
  const may = (...codes: PermissionCode[]) => member.isAdmin === 1 || codes.some((code) => member.codes.includes(code))
  return { book, member, may }
}
export function administer(bookId: string, userId: string): Book {
  const { book, member } = access(bookId, userId)
  if (!member.isAdmin) throw new Refusal('仅管理员可操作')
  return book
}

/** Bills that the buyer may read one by one, or that count in the sums he may read. */
export function visibleBills(bookId: string, userId: string, of: 'list' | 'sums' = 'list'): Bill[] {
  const { may } = access(bookId, userId)
  const bills = db.ledger.bills.filter((one) => one.bookId === bookId)
  // The summary permission opens the team's bills for sums only. Asked for a list, the same member
  // falls through to the next line and gets just his own.
  if (may('LEDGER_BILL_VIEW_ALL') || (of === 'sums' && may('LEDGER_BILL_VIEW_SUMMARY'))) return bills
  // A member without any of the three view codes gets an empty list, not a refusal.
  return may('LEDGER_BILL_VIEW_SELF', 'LEDGER_BILL_VIEW_SUMMARY') ? bills.filter((one) => one.userId === userId) : []
}

// --- changes

const CODE_LETTERS = 'ABCDEFGHJKMNPQRSTUVWXYZ23456789'
/** Letters that nobody takes for another. */
export const newInviteCode = () =>
  Array.from({ length: 8 }, () => CODE_LETTERS[Math.floor(Math.random() * CODE_LETTERS.length)]).join('')

export function addMember(bookId: string, userId: string, member: Partial<Member> = {}): void {
  const codes: PermissionCode[] = ['LEDGER_BILL_VIEW_SELF']
  // `member` is spread last, so what the caller passes replaces the defaults, `codes` as a whole
  // included.
  db.ledger.members.push({ id: newId(), bookId, userId, isAdmin: 0, codes, ...member })
}

export function addBook(
  ownerUserId: string,
  fields: Pick<Book, 'bookType' | 'bookName'> & Partial<Pick<Book, 'bookIcon' | 'storefrontPhoto'>>,
): Book {
  const { bookType, bookName, bookIcon = '', storefrontPhoto = '' } = fields
  const inviteCode = bookType === 1 ? newInviteCode() : ''
  const book: Book = {
    id: newId(),
    bookType,
    bookName,
    bookIcon,
    storefrontPhoto,
    status: 1,
    ownerUserId,
    inviteCode,
    autoOrderBill: 0,
  }
  db.ledger.books.set(book.id, book)
  // The owner needs a member entry like anyone else, since `access` and `booksOf` look only there
  // and not at `ownerUserId`.
  addMember(book.id, ownerUserId, { isAdmin: 1 })
  for (const { name, image, type } of categorySeeds) {
    // Each book gets its own copies with new ids, so a change in one book's categories doesn't
    // reach another's.
    db.ledger.categories.push({ id: newId(), bookId: book.id, name, image, type, isPlatformType: 1 })
  }
  return book
}

export const categoriesOf = (bookId: string, type: number): Category[] =>
  db.ledger.categories.filter((one) => one.bookId === bookId && one.type === type)

/** Takes an order or refund into a book: purchases cost, refunds come in. */
export function importMessage(message: Message, bookId: string, category: Category): void {
  // Marks the stored message itself, so a second import, by hand or automatic, adds no second
  // bill.
  if (message.isImported) return
  message.isImported = true
  const { buyerId: userId, type, itemTitle, itemCount, amount } = message
  // The numbers swap here: a purchase is message type 1 and becomes bill type 2, expense; a refund
  // is 2 and becomes 1, income. The remark counts from two items on, so 3 items titled "面粉" read
  // "面粉等3件".
  db.ledger.bills.push({
    id: newId(),
    bookId,
    type: type === 1 ? 2 : 1,
    amount,
    billDate: message.time.slice(0, 10),
    categoryId: category.id,
    categoryName: category.name,
    categoryIcon: category.image,
    remark: itemCount > 1 ? `${itemTitle}等${itemCount}件` : itemTitle,
    isOrderBill: 1,
    userId,
  })
}

/** Tells the buyer's ledger of money that moved on the platform; where he wants it, it becomes a bill at once. */
export function note(message: Omit<Message, 'id' | 'time' | 'isImported'>, at = time()): void {
  const noted: Message = { ...message, id: newId(), time: at, isImported: false }
  db.ledger.messages.push(noted)
  // `booksOf` puts a person's own book first, so that one wins when several want orders; the
  // message goes into one book at most.
  const book = booksOf(message.buyerId).find((one) => one.autoOrderBill)
  // No swap here: category type 1 is expense and 2 is income, which fits message types 1 and 2 as
  // they are. The first category in the book's order is taken. Without a book or category the
  // message stays stored, not yet imported.
  const [category] = book ? categoriesOf(book.id, message.type) : []
  if (book && category) importMessage(noted, book.id, category)
}

// --- what the app reads

export function bookRecord(book: Book, userId: string) {
  // For someone who is no member the record still comes out, with `isAdmin` 0 and no permissions.
  const member = memberOf(book.id, userId)
  const { id, bookType, bookName, bookIcon, storefrontPhoto, status, ownerUserId, inviteCode } = book
  return {
    id,
    bookType,
    bookName,
    bookIcon,
    storefrontPhoto,
    status,
    ownerUserId,
    inviteCode,
    isAdmin: member?.isAdmin ?? 0,
    ownerUserName: buyer(ownerUserId)?.nickname ?? '',
    memberCount: membersOf(id).length,
    permissions: member?.codes.map(permissionRecord) ?? [],
  }
}
export function memberRecord({ id, bookId, userId, isAdmin, codes }: Member) {
  const { nickname = '', avatar = '' } = buyer(userId) ?? {}
  // The widest code wins: 3 all bills, 2 the summary, otherwise 1. It looks at `codes` alone, so
  // read it together with `isAdmin`, which outranks them.
  const visibilityScope = codes.includes('LEDGER_BILL_VIEW_ALL')
    ? 3
    : codes.includes('LEDGER_BILL_VIEW_SUMMARY')
      ? 2
      : 1
  return {
    id,
    bookId,
    userId,
    userName: nickname,
    userAvatar: avatar,
    isAdmin,
    memberStatus: 1,
    visibilityScope,
    permissions: codes.map(permissionRecord),
  }
}
