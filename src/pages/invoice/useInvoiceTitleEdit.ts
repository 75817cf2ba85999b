/*
 * Runs the form that adds an invoice title or changes an existing one, and keeps a draft of it.
 * With an id in the query, load() takes the server's record into the form before the draft is
 * resumed; without one, the draft is resumed and newTitle prepared from it. submit() checks the
 * form, then sends it through update() or newTitle, and has the page close afterwards. update()
 * also serves newTitle as its way to correct a title.
 */
import { computed, ref, shallowRef } from 'vue'
import { useOwnPage } from '@/base/navigation/useOwnPage'
import { awaited } from '@/base/request/request'
import { sendChange } from '@/base/request/sendChange'
import { showErrorToast } from '@/base/request/showError'
import { useWish } from '@/base/request/wish'
import { useDraft } from '@/components/forms/useDraft'
import { useSubmit } from '@/components/forms/useSubmit'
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
  formAsSaved,
  formOfTitle,
  isEnterprise,
  isSameTitle,
  isSpecial,
  PERSON,
  titleProblem,
  toTitleBody,
} from './invoiceForm'

const LEAVE_AFTER = 400

/** Right only together: a company's name with another's number makes an invoice worthless. */
const PAYER = ['titleType', 'invoiceType', 'title', 'taxNo'] as const

/** Adds a title, or changes the one that the query names. */
export function useInvoiceTitleEdit() {
  const page = useOwnPage()
  const newTitle = useWish<InvoiceTitleRequest, InvoiceTitle>({
    // The server's answer is dropped, so useWish gets no id from here and has to rely on list,
    // idOf and holds.
    send: async (body) => void (await addInvoiceTitle(body)),
    list: listInvoiceTitles,
    idOf: ({ invoiceId }) => invoiceId,
    holds: isSameTitle,
    // update is a const declared further down, so this may be called only once the setup has got
    // past it.
    correct: ({ invoiceId }, body) => update(invoiceId, body),
    page,
  })
  const draft = useDraft(emptyTitleForm, {
    asKept: formAsSaved,
    unit: PAYER,
    wish: newTitle,
  })
  const { form, takeRecord, putUpon, resumeDraft } = draft

  /** of the title to change; "" for a new one */
  const id = ref('')
  const loading = ref(false)
  const loadFailure = shallowRef<unknown>()

  async function load(): Promise<void> {
    loading.value = true
    loadFailure.value = undefined
    try {
      // The record goes in first and the draft after it. If the read fails, both are skipped and
      // retry starts from the beginning.
      takeRecord(formOfTitle(await getInvoiceTitle(id.value)))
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
    // Drafts are kept apart by this name: a new title uses "invoice title", the one with id 7
    // "invoice title 7".
    resumeDraft('invoice title')
    // Comes after resumeDraft, so that the body holds what the draft brought back.
    newTitle.prepare(toTitleBody(form.value))
  })

  // Type 1 forces invoiceType 1 and fills an empty title with PERSON. Switching away clears the
  // title only if it is still PERSON, so a name that the buyer typed survives both ways.
  function handleTitleTypeChange(type: InvoiceTitleType): void {
    form.value.titleType = type
    if (type === 1) {
      form.value.invoiceType = 1
      if (!form.value.title.trim()) form.value.title = PERSON
    } else if (form.value.title === PERSON) form.value.title = ''
  }

  // By default read() hands back the wanted body unchanged, as for newTitle; submit() passes
  // putUponPresent instead, which starts from the present record.
  const update = (invoiceId: string, wanted: InvoiceTitleRequest, read = async () => wanted) =>
    sendChange({
      of: `invoice title ${invoiceId}`,
      to: JSON.stringify(wanted),
      read,
      send: (body) => updateInvoiceTitle({ invoiceId, ...body }),
      // Looks for the title in a fresh list by id and by content, since the id alone would be
      // there before the change as well.
      async isDone(body = wanted) {
        const titles = await listInvoiceTitles()
        return titles.some((one) => one.invoiceId === invoiceId && isSameTitle(one, body))
      },
    })

  async function putUponPresent(): Promise<InvoiceTitleRequest> {
    const title = putUpon(formOfTitle(await getInvoiceTitle(id.value, awaited)))
    // submit() has checked the form, but what putUpon makes of the present record can differ from
    // it. A problem thrown here stops the saving and shows up as a failed one.
    const problem = titleProblem(title)
    if (problem) throw new Error(problem)
    return toTitleBody(title)
  }

  const { submitting, submitOnce } = useSubmit(draft, (failure) => {
    log('error', '[InvoiceTitleEdit] 保存发票抬头失败:', failure)
    showErrorToast(failure, '保存失败')
  })

  async function submit(): Promise<void> {
    const problem = titleProblem(form.value)
    if (problem) return toast({ title: problem })
    const body = toTitleBody(form.value)
    await submitOnce(async () => {
      await (id.value ? update(id.value, body, putUponPresent) : newTitle.make(body))
      // The toast is left out when the buyer is already on another page.
      if (page.isOnTop()) toast({ title: '保存成功', icon: 'success' })
      page.closeAfter(LEAVE_AFTER)
    })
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
