/*
 * Runs the page on which a buyer applies to have their shop certified. The status is read first
 * and decides the rest: the tags are loaded in any case, an unverified buyer gets an empty form
 * with any kept draft, and the others get their last application. A rejected one also fills the
 * form, which opens for editing after `startRejectedEditing`. Form and pictures share one draft,
 * so the papers have to be in place before it is resumed. `submit` checks, sends a single
 * application, shows it as pending and then reads it back from the server.
 */
import { computed, ref } from 'vue'
import { usePrivateImageUploads } from '@/base/media/usePrivateImageUploads'
import { required } from '@/base/records'
import { sendSingle } from '@/base/request/sendSingle'
import { showError } from '@/base/request/showError'
import { useAnswer } from '@/base/useAnswer'
import { useDraft } from '@/components/forms/useDraft'
import { log } from '@/host/log'
import { toast } from '@/host/ui'
import type { CertStatus } from '@/shared/account/profile'
import { useUserCenter } from '../centre/useUserCenter'
import { cleanBusinessTags, preferredTagValue, tagNamesOf } from './businessTags'
import {
  getCertificationDetail,
  getCertificationStatus,
  listBusinessTags,
  normalizeCertificationRecord,
  submitCertification,
  type CertificationApplication,
  type CertificationSubmitRequest,
  type CertificationSubmitResult,
} from './certification'

/**
 * These four number the buyer's status; an application's own numbers go through
 * `applicationStatuses`.
 */
const UNVERIFIED = 0
const PENDING = 1
const APPROVED = 2
const REJECTED = 3
/** what an application's own status is for each status of the buyer */
const applicationStatuses: Partial<Record<CertStatus, number>> = { 1: 0, 2: 1, 3: 2 }

export const SHOP_NAME_LENGTH = 30
export const SHOP_ADDRESS_LENGTH = 60

/**
 * Copied with a spread when the form is reset, so that edits do not reach this shared object.
 */
const emptyForm = {
  shopName: '',
  businessAddress: '',
  selectedTagValue: '',
  /** the buyer mends a rejected application */
  isRejectedEditing: false,
}

const paper = (noun: string) => usePrivateImageUploads({ scene: 'certification', maxCount: 1, noun })

/** The application that waits for an answer or has got a good one: a second one is refused. */
async function findStanding(): Promise<CertificationApplication | undefined> {
  // Unverified and rejected buyers have nothing standing, which spares the second request. For the
  // other two the application must be there, hence `required`.
  const { status } = await getCertificationStatus()
  if (status !== PENDING && status !== APPROVED) return undefined
  return required(normalizeCertificationRecord)(await getCertificationDetail())
}

/** Whether an application holds what was sent. */
const isSameApplication = (record: CertificationApplication, request: CertificationSubmitRequest): boolean =>
  Object.entries(request).every(
    ([name, value]) => JSON.stringify(record[name as keyof CertificationSubmitRequest]) === JSON.stringify(value),
  )

/** The certification of the buyer's shop: its state, and the application with its private papers. */
export function useBuyerCertification() {
  const { compare } = useUserCenter()
  const {
    value: status,
    loading: statusLoading,
    failure: statusError,
    reload: initialize,
  } = useAnswer(
    async () => {
      const answer = await getCertificationStatus()
      // Narrows a plain number to the four known statuses. Another one, such as 4, throws, so the
      // page shows a failure instead of treating it as unverified.
      const known = ([0, 1, 2, 3] as const).find((one) => one === answer.status)
      if (known !== undefined) return known
      log('error', '[BuyerCertification] 收到未知认证状态:', answer.status)
      throw new Error('认证状态异常')
    },
    {
      logText: '[BuyerCertification] 获取认证状态失败:',
      taken(known) {
        compare({ certStatus: known })
        // `form`, `uploads` and `resumeDraft` are declared further down. That works because
        // `initialize` is first called at the end of the composable, when they exist.
        form.value = { ...emptyForm }
        void loadBusinessTags()
        // The draft is not resumed on this path: a rejected application has to arrive first, and
        // `loadDetail` resumes it then.
        if (known !== UNVERIFIED) return void loadDetail()
        resetDetail()
        uploads.forEach(({ resetImages }) => resetImages())
        resumeDraft('certification')
      },
    },
  )
  const certificationStatus = computed((): CertStatus | null => status.value ?? null)

  const businessLicenseUpload = paper('营业执照')
  const portraitIdUpload = paper('身份证人像面')
  const emblemIdUpload = paper('身份证国徽面')
  const storefrontUpload = paper('门头照')
  // The order matters: `showPapers` and `firstPapers` match their entries to these uploads by
  // index.
  const uploads = [businessLicenseUpload, portraitIdUpload, emblemIdUpload, storefrontUpload]

  /** The papers of the application that the buyer mends, as the form was filled with them. */
  let firstPapers: string[] = []
  const { form, takeAnswer, resumeDraft, endDraft } = useDraft(emptyForm, {
    pictures: uploads.map((upload, i) => ({
      ...upload,
      // A missing picture counts as '' on both sides. With 'l' as first paper, key 'l' is
      // unchanged, while a removed picture gives '' and is a change.
      areChanged: () => (upload.objectKeys.value[0] ?? '') !== (firstPapers[i] ?? ''),
    })),
  })
  const isEditable = computed(
    () =>
      certificationStatus.value === UNVERIFIED ||
      (certificationStatus.value === REJECTED && form.value.isRejectedEditing),
  )

  // --- the tags to choose from

  const {
    value: loadedTags,
    loading: tagsLoading,
    failure: tagsFailure,
    reload: loadBusinessTags,
  } = useAnswer(async () => cleanBusinessTags(await listBusinessTags()), {
    logText: '[BuyerCertification] 获取经营标签失败:',
    taken() {
      // Tags and application load side by side. If the application came first, its tag was looked
      // up in an empty list and became '', so the form is filled again.
      if (detail.value) fillForm(detail.value) // its tag could not be told before
    },
  })
  const businessTags = computed(() => loadedTags.value ?? [])
  // An older failure is hidden while a new load runs. An empty list gets a message of its own, and
  // a list not loaded yet gets none.
  const tagsError = computed(() => {
    if (tagsLoading.value) return ''
    if (tagsFailure.value) return '经营标签加载失败'
    return loadedTags.value?.length === 0 ? '暂无可用经营标签' : ''
  })

  // --- the last application

  const {
    value: detail,
    loading: detailLoading,
    failure: detailFailure,
    reload: loadDetail,
    reset: resetDetail,
  } = useAnswer(getCertificationDetail, {
    logText: '[BuyerCertification] 获取认证详情失败:',
    taken(record) {
      if (!record) return
      const userStatus = status.value ?? UNVERIFIED
      // Buyer status 3 belongs to application status 2, for example. A mismatch is only logged;
      // the application is shown all the same.
      if (record.status !== applicationStatuses[userStatus]) {
        const statuses = { userStatus, applicationStatus: record.status }
        log('warn', '[BuyerCertification] 用户认证状态与申请详情状态不一致', statuses)
      }
      // Goes before `resumeDraft`: set afterwards, the application's papers would replace the
      // pictures that the draft had brought back.
      showPapers(record)
      // Pending and approved applications are only displayed, so they neither fill the form nor
      // take up a draft.
      if (userStatus !== REJECTED) return
      fillForm(record)
      resumeDraft('certification')
    },
  })
  const detailError = computed(() => {
    if (detailLoading.value) return ''
    if (detailFailure.value) return '认证资料加载失败'
    // Null means that the server has no application; `undefined`, not loaded yet, is no error.
    return detail.value === null ? '认证资料暂不可用' : ''
  })

  function showPapers(record: CertificationApplication): void {
    const papers = [
      { objectKey: record.businessLicenseImage, previewUrl: record.showBusinessLicenseImage },
      { objectKey: record.legalPersonIdPortraitImage, previewUrl: record.showLegalPersonIdPortraitImage },
      { objectKey: record.legalPersonIdEmblemImage, previewUrl: record.showLegalPersonIdEmblemImage },
      { objectKey: record.storefrontImage, previewUrl: record.showStorefrontImage },
    ]
    uploads.forEach((upload, i) => upload.setInitialImageItems(papers.slice(i, i + 1)))
    // Read back from the uploads and not from the record, so that `areChanged` later compares like
    // with like.
    firstPapers = uploads.map(({ objectKeys }) => objectKeys.value[0] ?? '')
  }

  function fillForm(record: CertificationApplication): void {
    takeAnswer({
      shopName: record.shopName,
      businessAddress: record.businessAddress,
      selectedTagValue: preferredTagValue(record, businessTags.value),
    })
  }

  // Editing needs the application and a list of tags without error or running load; otherwise the
  // form could open without its tag.
  const canStartRejectedEditing = computed(
    () =>
      certificationStatus.value === REJECTED &&
      ![detailError.value, tagsError.value, detailLoading.value, tagsLoading.value].some(Boolean) &&
      Boolean(detail.value) &&
      businessTags.value.length > 0,
  )

  // --- the application

  const submitting = ref(false)

  /** "" when it can be sent. */
  function firstValidationError(): string {
    const shopName = form.value.shopName.trim()
    const businessAddress = form.value.businessAddress.trim()
    // A picture still on its way is not missing; the later rule about busy uploads speaks for it.
    const isMissing = ({ imageItems, uploading }: typeof storefrontUpload) =>
      !imageItems.value.length && !uploading.value
    // The order is the order in which the buyer hears of problems, since the first broken rule
    // wins. Loading tags stand before the tag rules, which would otherwise ask for a reload too
    // early. No rule asks for the storefront picture, so it may be left out.
    const rules: [isBroken: boolean, text: string][] = [
      [!shopName, '请输入门店名称'],
      [shopName.length > SHOP_NAME_LENGTH, `门店名称不能超过${SHOP_NAME_LENGTH}个字`],
      [!businessAddress, '请输入经营详细地址'],
      [businessAddress.length > SHOP_ADDRESS_LENGTH, `经营地址不能超过${SHOP_ADDRESS_LENGTH}个字`],
      [tagsLoading.value, '经营标签正在加载，请稍候'],
      [tagsError.value !== '' || !businessTags.value.length, '请先重新加载经营标签'],
      [!businessTags.value.some(({ val }) => val === form.value.selectedTagValue), '请选择经营标签'],
      [isMissing(businessLicenseUpload), '请上传营业执照'],
      [isMissing(portraitIdUpload), '请上传身份证人像面'],
      [isMissing(emblemIdUpload), '请上传身份证国徽面'],
      [uploads.some(({ isBusy }) => isBusy.value), '图片正在上传或加载，请稍候'],
      [uploads.some(({ hasUnreadyImages }) => hasUnreadyImages.value), '请处理加载失败的图片后再提交'],
    ]
    return rules.find(([isBroken]) => isBroken)?.[1] ?? ''
  }

  // Trims as the check did, so the lengths that were checked are those sent. A left-out storefront
  // picture goes as ''.
  function buildSubmitForm(): CertificationSubmitRequest {
    const keyOf = ({ objectKeys }: typeof storefrontUpload) => objectKeys.value[0] ?? ''
    return {
      shopName: form.value.shopName.trim(),
      businessAddress: form.value.businessAddress.trim(),
      businessTags: [form.value.selectedTagValue],
      businessLicenseImage: keyOf(businessLicenseUpload),
      legalPersonIdPortraitImage: keyOf(portraitIdUpload),
      legalPersonIdEmblemImage: keyOf(emblemIdUpload),
      storefrontImage: keyOf(storefrontUpload),
    }
  }

  async function submit(): Promise<void> {
    // The flag is raised below before the first `await`, so a second tap in the meantime ends
    // here.
    if (submitting.value || !isEditable.value) return
    const problem = firstValidationError()
    if (problem) return toast({ title: problem })
    submitting.value = true
    try {
      const request = buildSubmitForm()
      // Stays `undefined` when no answer to the sending came back but the application was found to
      // be there.
      let result: CertificationSubmitResult | undefined
      const { isMine, present } = await sendSingle({
        of: 'certification',
        wanted: request,
        send: async () => (result = await submitCertification(request)),
        find: findStanding,
        // Tells the buyer's own application from an older or different one that already stands.
        holds: (record) => isSameApplication(record, request),
      })
      // Set at once, without asking the server: the form closes and the pending state shows even
      // if the reading at the end fails.
      status.value = PENDING
      form.value.isRejectedEditing = false
      // Comes only after the sending has succeeded; a failure jumps to the catch and leaves the
      // draft for another try.
      endDraft()
      // An earlier failure to load the application would otherwise keep its error text beside the
      // one now shown.
      detailFailure.value = undefined
      // Without a found record one is put together from the request and the answer, with 0 for a
      // pending application. Spreading an `undefined` result adds nothing.
      const sent = present ?? normalizeCertificationRecord({ ...request, ...result, status: 0 })
      // The request carries tag values only, so the names are looked up: ['BAKERY'] gives ['烘焙店'].
      // Names that the record already has are kept.
      detail.value = { ...sent, businessTagNames: tagNamesOf(sent, businessTags.value) }
      compare({ certStatus: PENDING })
      if (isMine) toast({ title: '提交成功，请等待平台审核', icon: 'success' })
      else toast({ title: '已提交过认证申请，请核对' })
      // Replaces the assembled copy with the server's record. `submitting` stays up until this has
      // ended.
      await loadDetail()
    } catch (failure) {
      log('error', '[BuyerCertification] 提交认证失败:', failure)
      showError(failure, '提交失败，请稍后重试')
    } finally {
      submitting.value = false
    }
  }

  // Has to stay below the declarations above, since the status handler uses the form, the uploads
  // and both other loaders.
  void initialize()

  return {
    certificationStatus,
    statusLoading,
    statusError,
    initialize,
    detail,
    detailLoading,
    detailError,
    detailFailure,
    loadDetail,
    businessTags,
    tagsLoading,
    tagsError,
    loadBusinessTags,
    displayBusinessTagNames: computed(() => (detail.value ? tagNamesOf(detail.value, businessTags.value) : [])),
    form,
    isEditable,
    submitting,
    businessLicenseUpload,
    portraitIdUpload,
    emblemIdUpload,
    storefrontUpload,
    canStartRejectedEditing,
    async startRejectedEditing(): Promise<void> {
      if (tagsError.value && !tagsLoading.value) await loadBusinessTags() // nothing else on the page offers it
      // Asked again after the wait, because the reload may have failed or brought no tags.
      if (!canStartRejectedEditing.value || !detail.value) return
      // Filled before the flag is raised, so the form opens with the application's values and a
      // tag that is still offered, or '' if there is none.
      fillForm(detail.value)
      form.value.isRejectedEditing = true
    },
    selectBusinessTag(val: string): void {
      // A value outside the offered tags is ignored and the earlier choice stays, as does any
      // choice while the form is closed.
      if (isEditable.value && businessTags.value.some((tag) => tag.val === val)) form.value.selectedTagValue = val
    },
    submit,
  }
}
