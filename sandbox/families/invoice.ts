import { db, defineFamily, named } from '../kit'

/** 0 none, 1 applied, 2 in work, 3 issued, 4 closed */
type InvoiceStatus = 0 | 1 | 2 | 3 | 4
declare module '../kit' {
  interface Db {
    invoice: { statuses: Map<string, InvoiceStatus> }
  }
}

/** How far the invoice of one shop's part of an order is. */
export const ofPart = (subOrderId: string): InvoiceStatus => db.invoice.statuses.get(subOrderId) ?? 0

export default defineFamily({
  name: 'invoice',
  after: ['order'],
  seed(db) {
    const all = [1, 2, 3, 4] as const
    db.invoice = { statuses: new Map(all.map((status) => [named(`order.invoice.${status}.part`), status])) }
  },
})
