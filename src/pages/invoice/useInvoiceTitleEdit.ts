import { computed, ref, shallowRef } from 'vue'
import { useOwnPage } from '@/base/navigation/useOwnPage'
import { quiet } from '@/base/request/request'
import { sendOnce } from '@/base/request/sendOnce'
import { errorMessageOf, showFailure } from '@/base/request/showError'
import { timedId } from '@/base/uniqueId'
import { useDraft } from '@/components/forms/useDraft'
import { log } from '@/host/log'
import { onPageLoad } from '@/host/pages'
import { toast } from '@/host/ui'
import {
  addInvoiceTitle,
  getInvoiceTitle,
  listInvoiceTitles,
  updateInvoiceTitle,
  type InvoiceTitle,
  type InvoiceTitleRequest,
  type InvoiceTitleType,
} from '@/shared/invoice/invoices'
import {
  emptyTitleForm,
  formOfTitle,
  isEnterprise,
  isSameTitle,
  isSpecial,
  PERSON,
  titleProblem,
  toTitleBody,
} from './invoiceForm'

const LEAVE_AFTER = 400

/** Adds a title, or changes the one that the query names. */
export function useInvoiceTitleEdit() {
  const { closeAfter } = useOwnPage()
  /** `intention` names the new title, also when an ended login takes the page away between two tries. */
  const { form, takeAnswer, resumeDraft, endDraft } = useDraft({ ...emptyTitleForm, intention: '' })

  /** of the title to change; "" for a new one */
  const id = ref('')
  const loading = ref(false)
  const loadFailure = shallowRef<unknown>()

  async function load(): Promise<void> {
    loading.value = true
    loadFailure.value = undefined
    try {
      takeAnswer(formOfTitle(await getInvoiceTitle(id.value)))
      resumeDraft(`invoice title ${id.value}`)
    } catch (failure) {
      log('error', '[InvoiceTitleEdit] 获取发票抬头失败:', failure)
      loadFailure.value = failure
    } finally {
      loading.value = false
    }
  }

  onPageLoad(({ invoiceId = '' }) => {
    id.value = invoiceId
    if (invoiceId) return void load()
    resumeDraft('invoice title')
    form.value.intention ||= timedId('title')
  })

  function handleTitleTypeChange(type: InvoiceTitleType): void {
    form.value.titleType = type
    if (type === 1) {
      form.value.invoiceType = 1
      if (!form.value.title.trim()) form.value.title = PERSON
    } else if (form.value.title === PERSON) form.value.title = ''
  }

  /** What was to be saved is named by its content: a lost answer says nothing about what the buyer typed since. */
  const update = (invoiceId: string, body: InvoiceTitleRequest) =>
    sendOnce(`invoice title ${invoiceId} ${JSON.stringify(body)}`, {
      async send() {
        await updateInvoiceTitle({ invoiceId, ...body })
        return true
      },
      async find() {
        const titles = await listInvoiceTitles(quiet)
        return titles.some((one) => one.invoiceId === invoiceId && isSameTitle(one, body)) || undefined
      },
    })

  /**
   * Every sending makes another title. One whose answer was lost is found again among those that were not there before;
   * when the buyer has changed the form meanwhile, it is this title that changes.
   */
  async function add(body: InvoiceTitleRequest): Promise<void> {
    const before = await listInvoiceTitles(quiet)
    if (before.some((one) => isSameTitle(one, body))) return // another one would be of no use
    const known = new Set(before.map(({ invoiceId }) => invoiceId))
    const made = await sendOnce<InvoiceTitle | null>(`new invoice title ${form.value.intention}`, {
      async send() {
        await addInvoiceTitle(body)
        return null
      },
      find: async () =>
        (await listInvoiceTitles(quiet)).find((one) => !known.has(one.invoiceId) && isSameTitle(one, body)),
    })
    if (!made || isSameTitle(made, body)) return
    id.value = made.invoiceId // should this fail, the next try changes it too
    await update(made.invoiceId, body)
  }

  const submitting = ref(false)
  async function submit(): Promise<void> {
    if (submitting.value) return
    const problem = titleProblem(form.value)
    if (problem) return toast({ title: problem })
    submitting.value = true // after a success until the page has gone
    const body = toTitleBody(form.value)
    try {
      await (id.value ? update(id.value, body) : add(body))
      endDraft()
      toast({ title: '保存成功', icon: 'success' })
      closeAfter(LEAVE_AFTER)
    } catch (failure) {
      submitting.value = false
      log('error', '[InvoiceTitleEdit] 保存发票抬头失败:', failure)
      showFailure(failure, errorMessageOf(failure, '保存失败'))
    }
  }

  return {
    form,
    loading,
    loadFailure,
    retry: load,
    submitting,
    pageTitle: computed(() => (id.value ? '编辑发票抬头' : '新增发票抬头')),
    isEnterprise: computed(() => isEnterprise(form.value)),
    isSpecial: computed(() => isSpecial(form.value)),
    handleTitleTypeChange,
    submit,
  }
}
