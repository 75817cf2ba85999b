/*
 * Keeps the buyers' invoice titles and their applications for invoices on parts of orders. An
 * application starts at status 1 and moves through `step`, which is driven by the cancel route, by
 * the `invoice.step` control or by the timers that `workOn` sets. Issuing also sends a mail, which
 * lands in a list that the `invoice.mails` control returns. Applications are put in front of one
 * shared list, and the code relies on that order wherever it looks for the newest one of a part.
 * Records for the buyer are built on reading, from the application and from the order as it stands
 * then.
 */
import {
  clock,
  DAY,
  db,
  defineFamily,
  HOUR,
  named,
  newId,
  page,
  Refusal,
  SECOND,
  time,
  type Buyer,
  type Fields,
} from '../kit'
import { toYuan } from '../money'
import { publicUrl } from './media'
import { part, partsOf, record as orderRecord, type Part } from './order'
import { shop } from './shop'

/** 0 none, 1 applied, 2 in work, 3 issued, 4 closed */
type InvoiceStatus = 0 | 1 | 2 | 3 | 4

interface Title {
  invoiceId: string
  title: string
  /** 1 a person, 2 a company */
  titleType: number
  /** 1 ordinary, 2 special */
  invoiceType: number
  taxNo: string
  address: string
  phone: string
  bankName: string
  bankAccount: string
}
interface Application {
  id: string
  buyerId: string
  subOrderId: string
  /**
   * Status 0 is never stored: it stands for a part without an application, and `ofPart` supplies
   * it.
   */
  invoiceStatus: Exclude<InvoiceStatus, 0>
  title: string
  titleType: number
  invoiceType: number
  taxNo: string
  registeredAddress: string
  registeredPhone: string
  bankName: string
  bankAccount: string
  invoiceContent: string
  userEmail: string
  applyTime: string
  issuedTime: string
  closeReason: string
  /** keys of the issued files */
  files: string[]
}
export interface Mail {
  to: string
  subject: string
  files: string[]
  time: string
}
declare module '../kit' {
  interface Db {
    invoice: {
      /** by buyer, newest first */
      titles: Map<string, Title[]>
      /** newest first */
      applications: Application[]
      mails: Mail[]
      /** parts of orders whose merchant issues no invoice */
      refused: Set<string>
      /**
       * Seconds between two steps of the merchant; 0 leaves the steps to the controls.
       */
      auto: number
    }
  }
}

const CONTENTS = [
  { code: 'DETAIL', name: '商品明细' },
  { code: 'CATEGORY', name: '商品类别' },
]
const statusTexts = { 1: '开票申请中', 2: '开票中', 3: '已开票', 4: '已关闭' }
const FILES = { pdf: 'file/invoice.pdf', png: 'file/invoice.png' }

/** A closed invoice can be applied for again, so the newest application counts. */
const newest = (subOrderId: string) => db.invoice.applications.find((one) => one.subOrderId === subOrderId)

/** How far the invoice of one shop's part of an order is. */
export const ofPart = (subOrderId: string): InvoiceStatus => newest(subOrderId)?.invoiceStatus ?? 0

/**
 * Looks among the buyer's own parts, so another buyer's part gets the same refusal as one that
 * does not exist.
 */
function ownPart(buyerId: string, subOrderId: string): Part {
  const found = partsOf(buyerId).find(({ id }) => id === subOrderId)
  if (!found) throw new Refusal('订单不存在')
  return found
}

/**
 * Leaves out `buyerId` and turns `files` into a JSON string, empty while nothing is issued. Shop,
 * product and amount are looked up again through the part; if it is not found they fall back to
 * empty texts and 0. `canInvoice` is 1 when the order part has status 8 and its newest application
 * is closed, so an older closed record also shows 0 while a newer application is open.
 */
function recordOf({ buyerId: _, files, ...application }: Application) {
  const of = part(application.subOrderId)
  const [first] = of?.items ?? []
  const { invoiceStatus, titleType, invoiceType } = application
  return {
    ...application,
    shopName: shop(of?.shopId ?? '')?.shopName ?? '',
    invoiceStatusText: statusTexts[invoiceStatus],
    productImage: first?.skuImage ?? '',
    productName: first?.spuName ?? '',
    productQuantity: of?.items.reduce((sum, { quantity }) => sum + quantity, 0) ?? 0,
    invoiceAmount: toYuan(of?.payable ?? 0),
    titleTypeText: titleType === 2 ? '企业' : '个人',
    invoiceTypeText: invoiceType === 2 ? '增值税专用发票' : '增值税普通发票',
    canInvoice: Number(of?.status === 8 && newest(application.subOrderId)?.invoiceStatus === 4),
    invoiceFile: files.length ? JSON.stringify(files) : '',
  }
}

const titlesOf = (buyerId: string): Title[] => db.invoice.titles.get(buyerId) ?? []

/** The server's own look at what a company has to give. */
function companyFields(c: Fields, [address, phone]: readonly [string, string]) {
  // The caller passes the names under which address and phone arrive, since the title form and the
  // application form differ there. The result uses `address` and `phone` either way.
  const titleType = c.number('titleType')
  const invoiceType = titleType === 2 ? c.number('invoiceType', 1) : 1
  // The fields this title must fill in: none for a person, `taxNo` for a company with an ordinary
  // invoice, and all five for a special one.
  const own =
    titleType === 2 ? ['taxNo', ...(invoiceType === 2 ? [address, phone, 'bankName', 'bankAccount'] : [])] : []
  if (!c.text('title').trim()) throw new Refusal('请填写发票抬头')
  if (own.some((field) => !c.text(field).trim())) throw new Refusal('企业开票资料不完整')
  // Fields that do not belong to the kind of title are blanked, so a tax number sent along with a
  // person's title is not stored.
  const text = (field: string) => (own.includes(field) ? c.text(field) : '')
  return {
    title: c.text('title'),
    titleType,
    invoiceType,
    taxNo: text('taxNo'),
    address: text(address),
    phone: text(phone),
    bankName: text('bankName'),
    bankAccount: text('bankAccount'),
  }
}

/**
 * Both adds and updates. A known id is replaced at its place in the list, an unknown one goes in
 * front. `companyFields` throws before anything is stored, so a refused title changes nothing.
 */
function saveTitle(c: Fields & { buyer: Buyer }, invoiceId: string): void {
  const saved = { invoiceId, ...companyFields(c, ['address', 'phone']) }
  const others = titlesOf(c.buyer.id)
  const isKnown = others.some((one) => one.invoiceId === invoiceId)
  const titles = isKnown ? others.map((one) => (one.invoiceId === invoiceId ? saved : one)) : [saved, ...others]
  db.invoice.titles.set(c.buyer.id, titles)
}
/**
 * Searches the caller's list alone. Update and delete go through here, which keeps them off other
 * buyers' titles.
 */
function ownTitle(c: Fields & { buyer: Buyer }): Title {
  const found = titlesOf(c.buyer.id).find(({ invoiceId }) => invoiceId === c.text('invoiceId'))
  if (!found) throw new Refusal('发票抬头不存在')
  return found
}

/**
 * The mail gets its own array of public URLs, made from the file keys at this moment; later
 * changes to the application leave it as it was.
 */
function send(to: string, { subOrderId, files }: Application): void {
  const subject = `订单${part(subOrderId)?.subOrderNo ?? ''}的电子发票`
  db.invoice.mails.unshift({ to, subject, files: files.map(publicUrl), time: time() })
}

type Step = 'start' | 'issue' | 'close'
/** What the merchant does. `text` is the reason of a closure, or names the issued files: "pdf png". */
function step(application: Application, to: Step, text = ''): void {
  // Statuses 3 and 4 are final. A new attempt needs a new application.
  if (application.invoiceStatus > 2) throw new Refusal('发票状态不允许该操作')
  if (to === 'start') application.invoiceStatus = 2
  else if (to === 'close')
    Object.assign(application, { invoiceStatus: 4, closeReason: text || '开票信息有误，请核对后重新申请' })
  else {
    const kinds = (text || 'pdf png').split(' ') as (keyof typeof FILES)[]
    // A word that is not a key of `FILES` adds nothing: "pdf" gives one file, "pdf png" two.
    const files = kinds.flatMap((kind) => FILES[kind] ?? [])
    // The files must be set before `send`, which reads them from the application.
    Object.assign(application, { invoiceStatus: 3, issuedTime: time(), files })
    send(application.userEmail, application)
  }
  // Sets the timer for the next step, if the merchant works by himself; for a final status it does
  // nothing.
  workOn(application)
}
/**
 * Plans one step ahead. With `auto` at 5, a new application goes to 2 after 5 seconds; `step` then
 * calls this again, and after 5 more it is issued.
 */
function workOn(application: Application): void {
  const { invoiceStatus } = application
  if (!db.invoice.auto || invoiceStatus > 2) return
  clock.at(clock.now() + db.invoice.auto * SECOND, () => {
    // The status may have changed while the timer ran, by a cancellation, a control or another
    // timer set when `auto` changed. Comparing it with the status at planning time keeps a step
    // from being taken twice.
    const isOpen = db.invoice.auto && application.invoiceStatus === invoiceStatus
    if (isOpen) step(application, invoiceStatus === 1 ? 'start' : 'issue')
  })
}

export default defineFamily({
  name: 'invoice',
  after: ['order'],
  routes: {
    'GET apis/user/buyer/invoices/list': (c) => titlesOf(c.buyer.id),
    'GET apis/user/buyer/invoices/getById': ownTitle,
    'POST apis/user/buyer/invoices/add': (c) => saveTitle(c, newId()),
    'POST apis/user/buyer/invoices/update': (c) => saveTitle(c, ownTitle(c).invoiceId),
    'POST apis/user/buyer/invoices/delete'(c, db) {
      const gone = ownTitle(c)
      // `ownTitle` returns the stored object itself, so comparing by identity finds exactly that
      // one.
      const others = titlesOf(c.buyer.id).filter((one) => one !== gone)
      db.invoice.titles.set(c.buyer.id, others)
    },

    'GET apis/order/buyer/invoice/setting'(c, db) {
      const { id, payable, subOrderNo } = ownPart(c.buyer.id, c.text('subOrderId'))
      const invoiceEnabled = Number(!db.invoice.refused.has(id))
      return { invoiceAmount: toYuan(payable), subOrderNo, invoiceContents: CONTENTS, invoiceEnabled }
    },
    'POST apis/order/buyer/invoice/apply'(c, db) {
      const of = ownPart(c.buyer.id, c.text('subOrderId'))
      const status = ofPart(of.id)
      if (of.status !== 8) throw new Refusal('订单完成后才能申请开票')
      // Status 4 passes, which is how a closed application can be followed by another.
      if (status > 0 && status < 4) throw new Refusal('该订单已申请开票')
      if (db.invoice.refused.has(of.id)) throw new Refusal('该订单暂不支持开票')
      if (!CONTENTS.some(({ code }) => code === c.text('invoiceContentCode'))) throw new Refusal('请选择发票内容')
      if (!c.text('userEmail').includes('@')) throw new Refusal('请填写接收邮箱')
      // The title's fields are copied into the application, so a later edit or deletion of a saved
      // title does not reach it. Address and phone are taken out because the application stores
      // them under other names.
      const { address, phone, ...title } = companyFields(c, ['registeredAddress', 'registeredPhone'])
      const application: Application = {
        id: newId(),
        buyerId: c.buyer.id,
        subOrderId: of.id,
        invoiceStatus: 1,
        ...title,
        registeredAddress: address,
        registeredPhone: phone,
        invoiceContent: c.text('invoiceContent'),
        userEmail: c.text('userEmail'),
        applyTime: time(),
        issuedTime: '',
        closeReason: '',
        files: [],
      }
      // In front, as `newest` expects.
      db.invoice.applications.unshift(application)
      workOn(application)
      return { id: application.id }
    },
    'POST apis/order/buyer/invoice/findByPage'(c, db) {
      const keyword = c.text('keyword').trim()
      const found = db.invoice.applications.filter(({ buyerId, invoiceStatus, subOrderId }) => {
        if (buyerId !== c.buyer.id || (c.has('invoiceStatus') && invoiceStatus !== c.number('invoiceStatus')))
          return false
        const of = part(subOrderId)
        const words = [of?.subOrderNo, shop(of?.shopId ?? '')?.shopName, ...(of?.items ?? []).map((one) => one.spuName)]
        // The keyword may occur in the order number, the shop's name or a product's name. An empty
        // keyword is contained in every text, so it filters nothing out as long as one of these
        // exists.
        return words.some((word) => word?.includes(keyword))
      })
      return page(c, found.map(recordOf))
    },
    'GET apis/order/buyer/invoice/detail'(c, db) {
      const of = ownPart(c.buyer.id, c.text('subOrderId'))
      // With `invoice_id` an older application can be opened too, provided it belongs to the same
      // part; without it the newest one is shown, or null if there is none.
      const isAsked = ({ id, subOrderId }: Application) => id === c.text('invoice_id') && subOrderId === of.id
      const application = c.has('invoice_id') ? db.invoice.applications.find(isAsked) : newest(of.id)
      if (c.has('invoice_id') && !application) throw new Refusal('开票申请不存在')
      return { application: application ? recordOf(application) : null, order: orderRecord(of.orderId, of.id) }
    },
    'POST apis/order/buyer/invoice/cancel'(c) {
      const application = newest(ownPart(c.buyer.id, c.text('subOrderId')).id)
      // Both "applied" and "in work" can be cancelled. The closed application stays in the list.
      if (!application || application.invoiceStatus > 2) throw new Refusal('开票状态已变化，无法取消')
      step(application, 'close', c.text('cancelReason'))
    },
    'POST apis/order/buyer/invoice/sendEmail'(c) {
      const application = newest(ownPart(c.buyer.id, c.text('subOrderId')).id)
      if (application?.invoiceStatus !== 3) throw new Refusal('发票尚未开具')
      // The new address replaces the one on the application and so shows up in later records.
      application.userEmail = c.text('email')
      send(application.userEmail, application)
    },
  },
  on: {
    'merchant.auto'({ seconds }, db) {
      // Must be set before the loop, because `workOn` reads it. Applications already issued or
      // closed are passed over there.
      db.invoice.auto = seconds
      db.invoice.applications.forEach(workOn)
    },
  },
  controls: {
    'invoice.step { subOrderId, step, text? }'(args) {
      const application = newest(args.text('subOrderId'))
      if (!application) throw new Refusal('no application for this part of an order')
      step(application, args.text('step') as Step, args.text('text'))
    },
    'invoice.allow { subOrderId, on }'(args, db) {
      if (args.flag('on')) db.invoice.refused.delete(args.text('subOrderId'))
      else db.invoice.refused.add(args.text('subOrderId'))
    },
    'invoice.mails': (_, db) => db.invoice.mails,
  },
  seed(db) {
    const [own, company, special] = titles()
    db.invoice = {
      applications: [],
      mails: [],
      refused: new Set(),
      auto: 0,
      titles: new Map([[named('demo'), [company, special, own]]]),
    }
    // Listed from oldest to newest: each goes in with `unshift`, so the list ends up newest first.
    const past: [label: string, days: number, of: Title, status: 1 | 2 | 3 | 4, files: string[]][] = [
      ['invoice.4', 70, special, 4, []],
      ['invoice.3', 50, company, 3, [FILES.pdf, FILES.png]],
      ['aftersale.5', 18, own, 3, [FILES.png]],
      ['invoice.2', 2, company, 2, []],
      ['invoice.1', 1, own, 1, []],
    ]
    for (const [label, days, of, invoiceStatus, files] of past) {
      const { invoiceId: _, address, phone, ...title } = of
      // An application of 50 days ago with files counts as issued 20 hours after it was made.
      const at = clock.now() - days * DAY
      db.invoice.applications.unshift({
        id: newId(),
        buyerId: named('demo'),
        subOrderId: named(`order.${label}.part`),
        invoiceStatus,
        ...title,
        registeredAddress: address,
        registeredPhone: phone,
        invoiceContent: '商品明细',
        userEmail: 'xiaohe@example.com',
        applyTime: time(at),
        issuedTime: files.length ? time(at + 20 * HOUR) : '',
        closeReason: invoiceStatus === 4 ? '税号与企业名称不一致，请核对后重新申请' : '',
        files,
      })
    }
  },
})

/**
 * The seed relies on this order: a person, a company with an ordinary invoice, a company with a
 * special one.
 */
function titles(): [Title, Title, Title] {
  const none = { taxNo: '', address: '', phone: '', bankName: '', bankAccount: '' }
  return [
    { ...none, invoiceId: newId(), title: '张小禾', titleType: 1, invoiceType: 1 },
    {
      ...none,
      invoiceId: newId(),
      title: '杭州小禾烘焙有限公司',
      titleType: 2,
      invoiceType: 1,
      taxNo: '91330106MA2H0X7T1K',
    },
    {
      invoiceId: newId(),
      title: '杭州麦田里食品有限公司',
      titleType: 2,
      invoiceType: 2,
      taxNo: '91330108MA27W5R39D',
      address: '杭州市滨江区江南大道588号',
      phone: '0571-86880012',
      bankName: '杭州银行滨江支行',
      bankAccount: '3301040160012345678',
    },
  ]
}
