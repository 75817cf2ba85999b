/*
 * Reads one invoice application together with its order, and offers to cancel it, mail the
 * invoice, preview the files or apply again. The page query gives the two ids, and each showing of
 * the page reloads the detail, from which the status flags, files and texts are computed.
 * Cancelling and mailing share the operating flag, so one can't start while the other runs;
 * opening a document has a flag of its own. After a cancellation the order data is announced as
 * changed and the detail is read again.
 */
import { computed, ref } from 'vue'
import { openPage } from '@/base/navigation/router'
import { useOwnPage } from '@/base/navigation/useOwnPage'
import { usePageLoading } from '@/base/navigation/usePageLoading'
import { UnansweredError, UnknownEndError } from '@/base/request/request'
import { mayHaveMoved, sendChange } from '@/base/request/sendChange'
import { showErrorToast } from '@/base/request/showError'
import { isEmail } from '@/base/validation'
import { fileTypeOf, openDocument } from '@/host/files'
import { log } from '@/host/log'
import { previewImage } from '@/host/media'
import { onPageLoad, onPageShow } from '@/host/pages'
import { download } from '@/host/transfers'
import { actionSheet, toast } from '@/host/ui'
import { canApplyInvoice, isPicture, textOrDash, type InvoiceFile } from '@/shared/invoice/invoiceRules'
import { cancelInvoice, getInvoiceDetail, sendInvoiceEmail } from '@/shared/invoice/invoices'
import { notifyOrderDataChanged, useOrderAnswer } from '@/shared/order/orderData'
import { parseInvoiceFiles } from './invoiceFiles'

const CANCEL_REASONS = ['信息填写有误', '暂时不需要开票', '其他原因']

/** One application for an invoice: how far it is, its files, and what the buyer can do about it. */
export function useInvoiceDetail() {
  const { isOnTop } = useOwnPage()
  const showLoading = usePageLoading()
  const subOrderId = ref('')
  // Needs no ref: the function given to useOrderAnswer reads it anew for each request.
  let applicationId = ''
  const {
    value: detail,
    loading,
    failure: loadFailure,
    isOutdated,
    isStuck,
    reload,
  } = useOrderAnswer(() => getInvoiceDetail(subOrderId.value, applicationId), {
    logText: '[InvoiceDetail] 获取发票详情失败:',
    // isClosed is declared further down, so this has to stay a function that is first called when
    // the setup has got past that line.
    statusShown: (): string => (isClosed.value ? 'closed' : 'open'), // orders offer another one when the merchant has closed it
    tell: (failure) => showErrorToast(failure, '获取发票详情失败'),
  })
  // Without an order's id there is nothing to ask for, and onPageLoad has already shown a toast
  // about it.
  async function fetchDetail(): Promise<void> {
    if (subOrderId.value) await reload()
  }

  const application = computed(() => detail.value?.application ?? undefined)
  const order = computed(() => detail.value?.order ?? undefined)
  // 0 while there is no application, which leaves all three flags below false.
  const status = computed(() => application.value?.invoiceStatus ?? 0)
  const isProcessing = computed(() => status.value === 1 || status.value === 2)
  const isIssued = computed(() => status.value === 3)
  const isClosed = computed(() => status.value === 4)
  const invoiceFiles = computed(() => parseInvoiceFiles(application.value?.invoiceFile))

  onPageLoad((query) => {
    subOrderId.value = query.subOrderId ?? ''
    applicationId = query.invoiceId ?? ''
    if (!subOrderId.value) toast({ title: '发票信息缺失' })
  })
  onPageShow(() => void fetchDetail())

  // --- what the buyer does about it

  /** A cancellation or a mail is under way. */
  const operating = ref(false)
  // isOutdated holds back a cancellation too, whereas handleSendEmail looks at operating alone.
  const isBusy = computed(() => operating.value || isOutdated.value)
  function fail(logText: string, title: string, failure: unknown) {
    log('error', `[InvoiceDetail] ${logText}失败:`, failure)
    showErrorToast(failure, title)
  }

  async function handleCancel(): Promise<void> {
    // Taken before the question is asked, so a reload while the buyer is choosing can't change
    // which application is meant.
    const { id = '' } = application.value ?? {}
    if (isBusy.value) return
    // Set before the sheet opens, so a second tap can't bring up another one. The early returns
    // below clear it too, by way of finally.
    operating.value = true
    try {
      const choice = await actionSheet({ items: CANCEL_REASONS }).catch(() => undefined)
      // A rejected sheet leaves choice undefined and ends here without a toast. The first reason
      // still passes, because choice is an object and not the index: { index: 0 } is truthy.
      const cancelReason = choice && CANCEL_REASONS[choice.index]
      if (!cancelReason || !isOnTop()) return // an ended login takes the page away, and not its question
      await sendChange({
        of: `invoice ${id}`,
        to: 'cancelled',
        async read() {
          // the server ends the newest one, and another phone may have put that in the place of this
          const { application: newest } = await getInvoiceDetail(subOrderId.value)
          if (newest && newest.id !== id) throw new Error('该订单已有新的开票申请，请核对')
        },
        send: () => cancelInvoice({ subOrderId: subOrderId.value, cancelReason }),
        // Asks with the id, unlike read(), so the answer is about this application even if a newer
        // one exists. Only status 4 counts as done.
        async isDone() {
          const { application: held } = await getInvoiceDetail(subOrderId.value, id)
          return held?.invoiceStatus === 4
        },
      })
      notifyOrderDataChanged()
      toast({ title: '申请已取消', icon: 'success' })
      await fetchDetail()
    } catch (failure) {
      fail('取消开票申请', '取消失败', failure)
      // If the change may have gone through despite the failure, the page catches up just as it
      // does after a success; otherwise the detail stays as it is.
      if (!mayHaveMoved(failure)) return
      notifyOrderDataChanged()
      await fetchDetail()
    } finally {
      operating.value = false
    }
  }

  const emailModalVisible = ref(false)
  const emailValue = ref('')

  async function handleSendEmail(): Promise<void> {
    // Mails only from the open dialog, and not while a cancellation or another mail is under way.
    if (!emailModalVisible.value || operating.value) return
    const email = emailValue.value.trim()
    if (!email) return toast({ title: '邮箱不能为空' })
    if (!isEmail(email)) return toast({ title: '请输入正确的邮箱地址' })
    operating.value = true
    try {
      await sendInvoiceEmail({ subOrderId: subOrderId.value, email })
      const { application: shown, order: of = null } = detail.value ?? {}
      // Puts the new address into a fresh copy of the detail instead of reloading it, so
      // handleOpenEmail fills it in the next time.
      if (shown) detail.value = { application: { ...shown, userEmail: email }, order: of }
      emailModalVisible.value = false
      toast({ title: '邮件发送成功', icon: 'success' })
    } catch (failure) {
      // no record tells of a mail
      fail('发送发票邮件', '邮件发送失败', failure instanceof UnansweredError ? new UnknownEndError() : failure)
    } finally {
      operating.value = false
    }
  }

  // --- its files

  let isOpening = false
  async function openInvoice(url: string): Promise<void> {
    if (isOpening) return
    isOpening = true
    const hideLoading = showLoading('文件加载中')
    try {
      const { statusCode, path } = await download({ url })
      // A download can resolve with an error status: a 404 has to end in the catch below, or its
      // body would be opened as the invoice.
      if (statusCode !== 200) throw new Error(`status ${statusCode}`)
      const fileType = await fileTypeOf(path)
      // The download may outlast the buyer's stay, and a preview must not open over another page.
      if (!isOnTop()) return
      const opening = isPicture(fileType) ? previewImage({ urls: [path] }) : openDocument({ path, fileType })
      // Caught here so that a file which can't be shown isn't reported as a failed download.
      await opening.catch(() => toast({ title: '暂不支持预览该文件' }))
    } catch (failure) {
      log('error', '[InvoiceDetail] 下载发票失败:', failure)
      if (isOnTop()) toast({ title: '文件下载失败' })
    } finally {
      hideLoading()
      isOpening = false
    }
  }

  return {
    subOrderId,
    loading,
    loadFailure,
    fetchDetail,
    detail,
    application,
    order,
    status,
    statusText: computed(() => textOrDash(application.value?.invoiceStatusText)),
    isProcessing,
    isIssued,
    isClosed,
    canReapply: computed(
      () => isClosed.value && canApplyInvoice(application.value?.canInvoice ?? order.value?.canInvoice),
    ),
    closeReason: computed(() =>
      textOrDash(application.value?.closeReason, textOrDash(application.value?.remark, '开票申请已关闭')),
    ),
    invoiceFiles,
    // A document is downloaded first, while pictures are previewed by their urls. With picture A,
    // a document and picture B, a tap on B passes [A, B] with B as the current one.
    handlePreviewFile(file: InvoiceFile): void {
      if (file.type === 'document') return void openInvoice(file.url)
      const urls = invoiceFiles.value.filter(({ type }) => type === 'image').map(({ url }) => url)
      previewImage({ urls, current: file.url }).catch(() => toast({ title: '暂不支持预览该文件' }))
    },

    operating,
    isBusy,
    isStuck,
    handleCancel,
    handleReapply: () => openPage('/pages/invoice/apply', { subOrderId: subOrderId.value }),
    emailModalVisible,
    emailValue,
    // Starts from the address on record each time, so text left from a dialog that was closed
    // unsent is dropped.
    handleOpenEmail(): void {
      emailValue.value = application.value?.userEmail ?? ''
      emailModalVisible.value = true
    },
    // Stays open while operating is set, so the buyer sees how the mail ends and can try again
    // with the same address.
    handleCloseEmail(): void {
      if (operating.value) toast({ title: '发送中...' })
      else emailModalVisible.value = false
    },
    handleSendEmail,

    openShop(): void {
      const id = order.value?.shopId
      if (id) void openPage('/pages/supplier/home', { id })
    },
    openOrder(): void {
      // One id of the three is enough, and orderId goes before id. Without an order all three are
      // undefined and no page opens.
      const { id, orderId, subOrderId: part } = order.value ?? {}
      if (orderId || id || part) void openPage('/pages/order/detail', { orderId: orderId || id, subOrderId: part })
    },
  }
}
