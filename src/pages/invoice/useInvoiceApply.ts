import { computed, ref, shallowRef } from 'vue'
import { isHandledAuthError } from '@/base/login/authError'
import { invalidatePageRefresh } from '@/base/navigation/refreshGate'
import { openPage, replacePage } from '@/base/navigation/router'
import { useOwnPage } from '@/base/navigation/useOwnPage'
import { USER_PAGE } from '@/base/pagePath'
import { quiet, UnansweredError } from '@/base/request/request'
import { sendOnce } from '@/base/request/sendOnce'
import { errorMessageOf, showFailure } from '@/base/request/showError'
import { useDraft } from '@/components/forms/useDraft'
import { log } from '@/host/log'
import { onPageLoad } from '@/host/pages'
import { toast } from '@/host/ui'
import { textOrDash } from '@/shared/invoice/invoiceRules'
import {
  getInvoiceDetail,
  getInvoiceSetting,
  submitInvoiceApplication,
  type InvoiceApplication,
  type InvoiceApplyRequest,
  type InvoiceSetting,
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

type Content = Pick<InvoiceApplicationForm, 'invoiceContentCode' | 'invoiceContent'>

/** An application that was made: just now, or found on the server with all that it holds. */
type Made = { id: string } | InvoiceApplication

/** An order has one application at a time; a closed one makes room for the next. */
async function findOpenApplication(subOrderId: string): Promise<InvoiceApplication | undefined> {
  try {
    const { application } = await getInvoiceDetail(subOrderId, undefined, quiet)
    return application && application.invoiceStatus !== 4 ? application : undefined
  } catch (failure) {
    if (failure instanceof UnansweredError || isHandledAuthError(failure)) throw failure
    return undefined // the server has nothing to show
  }
}

/** The server refuses a second application: then the buyer is shown the first one, wherever it came from. */
async function apply(request: InvoiceApplyRequest): Promise<Made> {
  try {
    return await submitInvoiceApplication(request)
  } catch (failure) {
    if (failure instanceof UnansweredError || isHandledAuthError(failure)) throw failure
    const open = await findOpenApplication(request.subOrderId).catch(() => undefined)
    if (!open) throw failure
    return open
  }
}

/** Asks for the invoice of one shop's part of an order. */
export function useInvoiceApply() {
  const { leaveAfter } = useOwnPage()
  const { form, takeAnswer, resumeDraft, endDraft } = useDraft(emptyApplicationForm)
  const subOrderId = ref('')
  const setting = shallowRef<InvoiceSetting>()
  const loading = ref(false)
  const loadFailure = shallowRef<unknown>()

  const invoiceContents = computed(() =>
    (setting.value?.invoiceContents ?? []).map(({ code, name }): Content => ({
      invoiceContentCode: code,
      invoiceContent: name,
    })),
  )

  async function load(): Promise<void> {
    loading.value = true
    loadFailure.value = undefined
    try {
      setting.value = await getInvoiceSetting(subOrderId.value)
      takeAnswer(invoiceContents.value[0] ?? {})
    } catch (failure) {
      log('error', '[InvoiceApply] 加载开票信息失败:', failure)
      loadFailure.value = failure
    } finally {
      loading.value = false
    }
  }

  onPageLoad((query) => {
    subOrderId.value = query.subOrderId ?? ''
    if (!subOrderId.value) return toast({ title: '子订单信息缺失' })
    resumeDraft(`invoice ${subOrderId.value}`)
    void load()
  })

  function handleTitleTypeChange(type: InvoiceTitleType): void {
    form.value.titleType = type
    if (type === 1) Object.assign(form.value, { invoiceType: 1, title: PERSON })
    else if (form.value.title === PERSON) form.value.title = ''
  }

  function takeTitle(record: InvoiceTitle): void {
    const chosen = formOfTitle(record)
    // between the two kinds of a company's invoice the buyer has chosen here already, if the choice was in sight
    if (isEnterprise(chosen) && isEnterprise(form.value)) chosen.invoiceType = form.value.invoiceType
    Object.assign(form.value, chosen)
  }

  const canSubmit = computed(() => setting.value?.invoiceEnabled !== 0 && subOrderId.value !== '')

  /** A try whose answer was lost may have arrived with what stood in the form then: that is what the buyer must see. */
  async function showResult(made: Made): Promise<void> {
    const ids = { subOrderId: subOrderId.value }
    if (!('subOrderId' in made) || isSameApplication(made, form.value)) {
      return replacePage('/pages/invoice/result', { ...ids, applicationId: made.id })
    }
    toast({ title: '该订单已提交过开票申请，请核对' })
    await replacePage('/pages/invoice/detail', ids)
  }

  const submitting = ref(false)
  async function submit(): Promise<void> {
    if (submitting.value || !canSubmit.value) return
    const problem = applicationProblem(form.value)
    if (problem) return toast({ title: problem })
    submitting.value = true // after a success until the page has gone
    const sent = { ...form.value }
    const id = subOrderId.value
    try {
      const made = await sendOnce<Made>(`invoice ${id}`, {
        send: () => apply(toApplyRequest(id, sent)),
        find: () => findOpenApplication(id),
      })
      endDraft()
      notifyOrderDataChanged()
      invalidatePageRefresh(USER_PAGE)
      leaveAfter(0, () => void showResult(made))
    } catch (failure) {
      submitting.value = false
      log('error', '[InvoiceApply] 提交开票申请失败:', failure)
      showFailure(failure, errorMessageOf(failure, '提交失败'))
    }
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
    handleSelectTitle: () => openPage('/pages/invoice/titles', { mode: 'select' }, { selectInvoiceTitle: takeTitle }),
    selectContent: (content: Content) => void Object.assign(form.value, content),
    submit,
  }
}
