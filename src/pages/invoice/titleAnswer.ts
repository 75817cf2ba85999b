import { nextTurn } from '@/host/clock'
import { onPageUnload, openerChannel, routeBelow } from '@/host/pages'
import type { InvoiceTitle } from '@/shared/invoice/invoices'

/** Chosen for an application whose page a reload has taken away. It opens anew on the way back, and no event reaches it. */
let left: InvoiceTitle | undefined

/** In the setup of the page where a title is chosen. */
export function useTitleAnswer() {
  const opener = openerChannel()
  onPageUnload(() => nextTurn(() => (left = undefined))) // only for the page that takes this one's place
  return {
    isAwaited: (): boolean => opener !== undefined || routeBelow() === 'pages/invoice/apply',
    answer(title: InvoiceTitle): void {
      if (opener) opener.emit('selectInvoiceTitle', title)
      else left = title
    },
  }
}

/** On load of an application: what was chosen for it while its page was gone. */
export const findTitleAnswer = (): InvoiceTitle | undefined => left
