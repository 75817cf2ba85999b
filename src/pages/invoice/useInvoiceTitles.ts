import { computed, ref } from 'vue'
import { goBack, openPage } from '@/base/navigation/router'
import { useOwnPage } from '@/base/navigation/useOwnPage'
import { mayHaveMoved, sendChange } from '@/base/request/sendChange'
import { showErrorToast } from '@/base/request/showError'
import { useAnswer } from '@/base/useAnswer'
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
  const selectMode = ref(false)
  /** Of the title that the buyer is being asked about, or that is being deleted. */
  const deletingId = ref('')

  const { value, loading, failure, reload } = useAnswer(listInvoiceTitles, {
    logText: '[InvoiceTitles] 获取发票抬头失败:',
    isOwn: true,
    tell(reason) {
      const isTold = deletingId.value !== '' || !titles.value.length // by what came of the deletion, or by the page itself
      if (!isTold) showErrorToast(reason, '获取发票抬头失败')
    },
  })
  const titles = computed(() => value.value ?? [])
  /** An empty list that could not be had anew may have got its first title since. */
  const hasLoaded = computed(() => titles.value.length > 0 || (value.value !== undefined && !failure.value))

  onPageLoad(({ mode }) => (selectMode.value = mode === 'select' && isAwaited()))
  if (autoFetch) onPageShow(() => void reload())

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
      value.value = titles.value.filter((one) => one.invoiceId !== invoiceId)
      toast({ title: '已删除', icon: 'success' })
      await reload()
    } catch (failure) {
      log('error', '[InvoiceTitles] 删除发票抬头失败:', failure)
      showErrorToast(failure, '删除失败')
      if (mayHaveMoved(failure)) await reload()
    } finally {
      deletingId.value = ''
    }
  }

  return {
    titles,
    loading,
    /** false after `loading`: the titles could not be had */
    hasLoaded,
    loadFailure: failure,
    showEmpty: computed(() => hasLoaded.value && !loading.value && !titles.value.length),
    selectMode,
    deletingId,
    fetchTitles: reload,
    handleTitleClick,
    handleEdit,
    handleAdd: () => openPage(EDIT_PAGE),
    handleDelete,
  }
}
