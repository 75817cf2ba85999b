import { computed, ref, shallowRef } from 'vue'
import { newestWins } from '@/base/lateAnswers'
import { goBack, openPage } from '@/base/navigation/router'
import { useOwnPage } from '@/base/navigation/useOwnPage'
import { mayHaveMoved, sendChange } from '@/base/request/sendChange'
import { errorMessageOf, showFailure } from '@/base/request/showError'
import { log } from '@/host/log'
import { onPageLoad, onPageShow } from '@/host/pages'
import { DANGER, modal, toast } from '@/host/ui'
import { deleteInvoiceTitle, listInvoiceTitles, type InvoiceTitle } from '@/shared/invoice/invoices'
import { useTitleAnswer } from './titleAnswer'

const EDIT_PAGE = '/pages/invoice/title-edit'

/** The buyer's saved titles: to manage, or for the application to choose one. */
export function useInvoiceTitles({ autoFetch = true } = {}) {
  const { isOnTop } = useOwnPage()
  const { isAwaited, answer } = useTitleAnswer()
  const titles = shallowRef<InvoiceTitle[]>([])
  const loading = ref(false)
  const hasLoaded = ref(false)
  const loadFailure = shallowRef<unknown>()
  const selectMode = ref(false)

  const loads = newestWins()
  async function fetchTitles({ isFailureTold = false } = {}): Promise<void> {
    const isNewest = loads.start()
    loading.value = true
    try {
      const list = await listInvoiceTitles()
      if (!isNewest()) return
      titles.value = list
      hasLoaded.value = true
    } catch (failure) {
      log('error', '[InvoiceTitles] 获取发票抬头失败:', failure)
      if (!isNewest()) return
      loadFailure.value = failure
      const isTold = isFailureTold || !titles.value.length // by the page itself
      if (!isTold) showFailure(failure, errorMessageOf(failure, '获取发票抬头失败'))
      hasLoaded.value = titles.value.length > 0 // an empty list may have got its first title since
    } finally {
      if (isNewest()) loading.value = false
    }
  }

  onPageLoad(({ mode }) => (selectMode.value = mode === 'select' && isAwaited()))
  if (autoFetch) onPageShow(() => void fetchTitles())

  function handleEdit({ invoiceId }: InvoiceTitle): void {
    if (invoiceId) void openPage(EDIT_PAGE, { invoiceId })
  }

  let isLeaving = false
  async function handleTitleClick(title: InvoiceTitle): Promise<void> {
    if (!selectMode.value) return handleEdit(title)
    if (isLeaving) return
    isLeaving = true // a second tap would close the opener too
    answer(title)
    await goBack()
    isLeaving = false
  }

  /** Of the title that the buyer is being asked about, or that is being deleted. */
  const deletingId = ref('')
  async function handleDelete({ invoiceId }: InvoiceTitle): Promise<void> {
    if (!invoiceId || deletingId.value) return
    deletingId.value = invoiceId
    try {
      const content = '确定删除该发票抬头吗？'
      const { confirm } = await modal({ title: '删除抬头', content, confirmText: '删除', confirmColor: DANGER })
      if (!confirm || !isOnTop()) return // an ended login takes the page away, and not its question
      await sendChange({
        of: `invoice title ${invoiceId}`,
        to: 'deleted',
        send: () => deleteInvoiceTitle(invoiceId),
        isDone: async () => !(await listInvoiceTitles()).some((one) => one.invoiceId === invoiceId),
      })
      titles.value = titles.value.filter((one) => one.invoiceId !== invoiceId)
      toast({ title: '已删除', icon: 'success' })
      await fetchTitles()
    } catch (failure) {
      log('error', '[InvoiceTitles] 删除发票抬头失败:', failure)
      showFailure(failure, errorMessageOf(failure, '删除失败'))
      if (mayHaveMoved(failure)) await fetchTitles({ isFailureTold: true })
    } finally {
      deletingId.value = ''
    }
  }

  return {
    titles,
    loading,
    /** false after `loading`: the titles could not be had */
    hasLoaded,
    loadFailure,
    showEmpty: computed(() => hasLoaded.value && !loading.value && !titles.value.length),
    selectMode,
    deletingId,
    fetchTitles: () => fetchTitles(),
    handleTitleClick,
    handleEdit,
    handleAdd: () => openPage(EDIT_PAGE),
    handleDelete,
  }
}
