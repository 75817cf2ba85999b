/*
 * Runs the form that asks for an invoice, from the first load to the way out. Loading takes the
 * sub-order from the query, resumes the draft kept for it, puts in a title chosen meanwhile and
 * then fetches the setting, whose first content is offered to the form. Submitting checks the form
 * and hands a snapshot to sendSingle, which can also look up an application that is there already.
 * The buyer ends on the result page if the application is his own, otherwise on the detail of the
 * one found.
 */
import { computed, ref } from 'vue'
import { openPage, replacePage } from '@/base/navigation/router'
import { useOwnPage } from '@/base/navigation/useOwnPage'
import { mayHaveMoved } from '@/base/request/sendChange'
import { sendSingle } from '@/base/request/sendSingle'
import { showErrorToast } from '@/base/request/showError'
import { useAnswer } from '@/base/useAnswer'
import { useDraft } from '@/components/forms/useDraft'
import { useSubmit } from '@/components/forms/useSubmit'
import { log } from '@/host/log'
import { onPageLoad, openerChannel } from '@/host/pages'
import { toast } from '@/host/ui'
import { textOrDash } from '@/shared/invoice/invoiceRules'
import {
  getInvoiceDetail,
  getInvoiceSetting,
  submitInvoiceApplication,
  type InvoiceApplication,
  type InvoiceTitle,
  type InvoiceTitleType,
} from '@/shared/invoice/invoices'
import { notifyOrderDataChanged } from '@/shared/order/orderData'
import {
  applicationProblem,
  emptyApplicationForm,
  formOfTitle,
  isEnterprise,
  isSameApplication,
  isSpecial,
  PERSON,
  toApplyRequest,
  type InvoiceApplicationForm,
} from './invoiceForm'
import { findTitleAnswer } from './titleAnswer'

type Content = Pick<InvoiceApplicationForm, 'invoiceContentCode' | 'invoiceContent'>

/** An order has one application at a time; a closed one makes room for the next. */
async function findOpenApplication(subOrderId: string): Promise<InvoiceApplication | undefined> {
  const { application } = await getInvoiceDetail(subOrderId)
  return application && application.invoiceStatus !== 4 ? application : undefined
}

/** Asks for the invoice of one shop's part of an order. */
export function useInvoiceApply() {
  const { leaveAfter } = useOwnPage()
  const opener = openerChannel()
  const draft = useDraft(emptyApplicationForm)
  const { form, takeAnswer, resumeDraft } = draft
  const subOrderId = ref('')
  const {
    value: setting,
    loading,
    failure: loadFailure,
    reload: load,
  } = useAnswer(() => getInvoiceSetting(subOrderId.value), {
    logText: '[InvoiceApply] 加载开票信息失败:',
    taken: () => takeAnswer(invoiceContents.value[0] ?? {}),
  })

  // Empty until the setting is there. The entries bear the form's own field names, so that one can
  // be assigned to the form as it is.
  const invoiceContents = computed(() =>
    (setting.value?.invoiceContents ?? []).map(({ code, name }): Content => ({
      invoiceContentCode: code,
      invoiceContent: name,
    })),
  )

  // The order matters: the draft's key needs the sub-order, and a chosen title has to come after
  // the draft, which would otherwise overwrite it. Without a sub-order nothing is loaded and
  // canSubmit stays false.
  onPageLoad((query) => {
    subOrderId.value = query.subOrderId ?? ''
    if (!subOrderId.value) return toast({ title: '子订单信息缺失' })
    resumeDraft(`invoice ${subOrderId.value}`)
    const title = findTitleAnswer()
    if (title) takeTitle(title)
    void load()
  })

  // A person gets an ordinary invoice and the fixed title. On the way to a company only that fixed
  // title is cleared, so a company name survives choosing the same type twice.
  function handleTitleTypeChange(type: InvoiceTitleType): void {
    form.value.titleType = type
    if (type === 1) Object.assign(form.value, { invoiceType: 1, title: PERSON })
    else if (form.value.title === PERSON) form.value.title = ''
  }

  // Content and mail aren't part of a title and keep what the buyer has entered.
  function takeTitle(record: InvoiceTitle): void {
    const chosen = formOfTitle(record)
    // between the two kinds of a company's invoice the buyer has chosen here already, if the choice was in sight
    if (isEnterprise(chosen) && isEnterprise(form.value)) chosen.invoiceType = form.value.invoiceType
    Object.assign(form.value, chosen)
  }

  // Only an explicit 0 blocks; a setting that hasn't arrived doesn't.
  const canSubmit = computed(() => setting.value?.invoiceEnabled !== 0 && subOrderId.value !== '')

  const { submitting, submitOnce } = useSubmit(draft, (failure) => {
    log('error', '[InvoiceApply] 提交开票申请失败:', failure)
    showErrorToast(failure, '提交失败')
    if (mayHaveMoved(failure)) notifyOrderDataChanged() // his orders still offer it
  })

  async function submit(): Promise<void> {
    if (!canSubmit.value) return
    const problem = applicationProblem(form.value)
    if (problem) return toast({ title: problem })
    // A copy, because the form may change while the request runs, and `holds` has to compare with
    // what was really sent.
    const sent = { ...form.value }
    const ids = { subOrderId: subOrderId.value }
    const request = toApplyRequest(ids.subOrderId, sent)
    await submitOnce(async () => {
      // Stays empty if no answer to the sending arrives; the id of the application found then
      // takes its place.
      let applicationId = ''
      const { isMine, present } = await sendSingle({
        of: `invoice of ${ids.subOrderId}`,
        wanted: request,
        send: async () => ({ id: applicationId } = await submitInvoiceApplication(request)),
        find: () => findOpenApplication(ids.subOrderId),
        holds: (application) => isSameApplication(application, sent),
      })
      notifyOrderDataChanged()
      opener?.emit('invoiceApplied') // the buyer may be back there already
      leaveAfter(0, () => {
        if (isMine) {
          void replacePage('/pages/invoice/result', { ...ids, applicationId: applicationId || present?.id })
          return
        }
        toast({ title: '该订单已提交过开票申请，请核对' })
        void replacePage('/pages/invoice/detail', ids)
      })
    })
  }

  return {
    subOrderId,
    form,
    setting,
    loading,
    loadFailure,
    retry: load,
    submitting,
    invoiceAmount: computed(() => setting.value?.invoiceAmount ?? 0),
    orderNo: computed(() => textOrDash(setting.value?.subOrderNo)),
    invoiceContents,
    isEnterprise: computed(() => isEnterprise(form.value)),
    isSpecial: computed(() => isSpecial(form.value)),
    canSubmit,
    handleTitleTypeChange,
    // The title page emits to this listener. After a reload the listener is gone, and
    // findTitleAnswer brings the choice on load.
    handleSelectTitle: () => openPage('/pages/invoice/titles', { mode: 'select' }, { selectInvoiceTitle: takeTitle }),
    selectContent: (content: Content) => void Object.assign(form.value, content),
    submit,
  }
}
