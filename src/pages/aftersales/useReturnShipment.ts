/*
 * Keeps the state of a form that says how returned goods travel, and sends it for one aftersales
 * case. Opening the page takes the case id from the query, resumes the draft named after it and
 * loads the case together with the logistics companies. Submitting turns the form into a request
 * or a message, sends the request through `sendSingle`, then signals changed order data and closes
 * the page. Method 1 needs a company and a tracking number, method 2 neither.
 */
import { computed, ref } from 'vue'
import { useImageUploader } from '@/base/media/useImageUploader'
import { useOwnPage } from '@/base/navigation/useOwnPage'
import { sendSingle } from '@/base/request/sendSingle'
import { showError } from '@/base/request/showError'
import { useAnswer } from '@/base/useAnswer'
import { useDraft } from '@/components/forms/useDraft'
import { useSubmit } from '@/components/forms/useSubmit'
import { onPageLoad } from '@/host/pages'
import { pickOne, toast } from '@/host/ui'
import {
  aftersaleApi,
  type Aftersale,
  type ReturnMethod,
  type ReturnShipmentRequest,
} from '@/shared/aftersale/aftersales'
import { notifyOrderDataChanged } from '@/shared/order/orderData'
import { listLogisticsCompanies, type LogisticsCompany } from './logistics'

export const MAX_PICTURES = 5
export const REMARK_LENGTH = 500
const LEAVE_AFTER = 300

const nothingSent = {
  returnMethod: 1 as ReturnMethod,
  selectedCompany: undefined as LogisticsCompany | undefined,
  trackingNo: '',
  remark: '',
}

/** How the goods of a case go back to the merchant. */
export function useReturnShipment() {
  const page = useOwnPage()
  const evidence = useImageUploader({ maxCount: MAX_PICTURES, scene: 'aftersales', noun: '凭证' })
  const draft = useDraft(nothingSent, { pictures: [evidence] })
  const { form, resumeDraft } = draft
  const submission = useSubmit(draft, (failure) => showError(failure, '提交退货信息失败'))

  const aftersaleId = ref('')
  // Both requests must succeed before there is a first value: index 0 is the case, index 1 the
  // companies. Until then the picker gets an empty list and `submit` finds no id to send for.
  const {
    value: loaded,
    loading,
    failure: error,
    reload: load,
  } = useAnswer(() => Promise.all([aftersaleApi.getAftersaleDetail(aftersaleId.value), listLogisticsCompanies()]), {
    logText: '[ReturnShipment] 获取售后详情失败:',
  })
  const detail = computed(() => loaded.value?.[0])
  const isBusy = computed(() => loading.value || submission.isBusy.value)

  onPageLoad((query) => {
    aftersaleId.value = (query.aftersaleId ?? '').trim()
    // The draft's name contains the id, so the id has to be set first; otherwise different cases
    // would share one draft name.
    resumeDraft(`return of ${aftersaleId.value}`)
    if (aftersaleId.value) void load()
  })

  function setReturnMethod(returnMethod: ReturnMethod): void {
    if (isBusy.value || returnMethod === form.value.returnMethod) return
    // Company and number belong to the method that was left, so switching there and back starts
    // them empty. Remark and pictures stay.
    Object.assign(form.value, { returnMethod, selectedCompany: undefined, trackingNo: '' })
  }

  async function chooseCompany(): Promise<void> {
    const companies = loaded.value?.[1] ?? []
    const items = companies.map(({ companyName }) => companyName)
    // Without a chosen company, or with one that is no longer listed, `indexOf` gives -1 and the
    // picker opens on the first entry.
    const index = Math.max(0, items.indexOf(form.value.selectedCompany?.companyName ?? ''))
    const picked = await pickOne({ title: '物流公司', items, index })
    // Submitting is checked again because it may have begun while the picker was open. Comparing
    // with `undefined` keeps index 0 a valid choice.
    if (picked !== undefined && !submission.submitting.value) form.value.selectedCompany = companies[picked]
  }

  /** What goes to the server; a text tells the buyer what is missing. */
  function toRequest(id: string): ReturnShipmentRequest | string {
    const { returnMethod, selectedCompany } = form.value
    const [trackingNo, remark] = [form.value.trackingNo.trim(), form.value.remark.trim()]
    if (returnMethod === 1 && !selectedCompany?.id) return '请选择物流公司'
    if (returnMethod === 1 && !trackingNo) return '请输入物流单号'
    if (remark.length > REMARK_LENGTH) return '备注不能超过500字'
    // For method 2 the spread receives `false` and adds nothing, so the company and number keys
    // are absent rather than empty.
    return {
      aftersaleId: id,
      returnMethod,
      ...(returnMethod === 1 && { logisticsCompanyId: selectedCompany?.id, trackingNo }),
      remark,
      evidenceUrls: evidence.imageItems.value.map(({ resourceUrl }) => resourceUrl),
    }
  }

  /** Of a parcel the record keeps the way back and the number. */
  function isSent({ returnMethod, carrierName, trackingNo }: Aftersale['returnInfo']): boolean {
    const { returnMethod: wantedMethod, selectedCompany, trackingNo: wantedNo } = form.value
    // Once either side is method 2, the methods alone decide: wanted 2 and recorded 2 match,
    // wanted 1 and recorded 2 don't. Carrier and number are compared only for parcels.
    if (wantedMethod === 2 || returnMethod === 2) return wantedMethod === returnMethod
    return carrierName === selectedCompany?.companyName && trackingNo === wantedNo.trim()
  }

  async function submit(): Promise<void> {
    const { id } = detail.value ?? {}
    if (!id || loading.value) return
    const request = toRequest(id)
    if (typeof request === 'string') return toast({ title: request })
    await submission.submitOnce(async () => {
      const { isMine } = await sendSingle({
        of: `return of ${id}`,
        wanted: request,
        send: () => aftersaleApi.submitReturnShipment(request),
        // A case without a `shippedTime` counts as having no shipment yet, even though its
        // `returnInfo` object exists.
        async find() {
          const { returnInfo } = await aftersaleApi.getAftersaleDetail(id)
          return returnInfo.shippedTime ? returnInfo : undefined
        },
        holds: isSent,
      })
      notifyOrderDataChanged()
      if (isMine) toast({ title: '退货信息已提交', icon: 'success' })
      else toast({ title: '该商品已提交过退货信息，请核对' })
      page.closeAfter(LEAVE_AFTER)
    })
  }

  return {
    aftersaleId,
    detail,
    loading,
    error,
    load,
    form,
    setReturnMethod,
    chooseCompany,
    evidence,
    submitting: submission.submitting,
    isBusy,
    submit,
  }
}
