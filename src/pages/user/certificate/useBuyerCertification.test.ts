/*
 * Tests the certification page against a small backend kept in two variables, `status` and
 * `detail`, which the answers read at the time of each request. A test sets them, opens the page
 * through `open`, acts on the returned refs and functions, and then looks at the requests sent,
 * the toasts and the page's state. The cases cover mending a rejected application, the order of
 * the complaints, a lost answer, a login that ends midway and the choice of a tag.
 */
import { beforeEach, expect, test } from 'vitest'
import { clearSession } from '@/base/login/clearSession'
import { uploadApi } from '@/base/media/upload'
import { lost, useBackend } from '@/base/request/testing'
import type { HttpRequest } from '@/host/http'
import { inPage } from '@/host/testing'
import { useUserStore } from '@/shared/account/userStore'
import { preferredTagValue } from './businessTags'
import { useBuyerCertification } from './useBuyerCertification'

const { backend, countOf } = useBackend()
/**
 * Two tags share a label on purpose: cleaning keeps the first, so '烘焙店' leads to BAKERY and OTHER
 * is not offered.
 */
const tags = [
  { val: 'CAKE', label: '蛋糕店' },
  { val: 'BAKERY', label: '烘焙店' },
  { val: 'OTHER', label: '烘焙店' },
]
const papers = { businessLicenseImage: 'l', legalPersonIdPortraitImage: 'p', legalPersonIdEmblemImage: 'e' }
const shown = { showLegalPersonIdPortraitImage: 'https://b.test/p', showLegalPersonIdEmblemImage: 'https://b.test/e' }
/**
 * Its tag value GONE is no longer on offer, so the tag can be found by its name only.
 */
const rejected = {
  id: '3',
  shopName: '麦子烘焙',
  businessAddress: '文三路477号',
  status: 2,
  rejectReason: '有遮挡',
  businessTags: ['GONE'],
  businessTagNames: ['烘焙店'],
  ...papers,
  ...shown,
  showBusinessLicenseImage: 'http://b.test/l',
}
let status: number
let detail: object | null

// Tests change both the variables and single answers, so everything is put back before the next
// one.
beforeEach(() => {
  status = 0
  detail = null
  uploadApi.createBuyerTemporaryImageUrl = async (key) => `https://b.test/${key}`
  backend.answers = {
    getStatus: () => ({ status }),
    getDetail: () => detail,
    'business-tags': () => tags,
    // Behaves like an accepted application: the buyer's status becomes 1 while the application's
    // own is 0, and later readings find it.
    submit(request: HttpRequest) {
      status = 1
      detail = { ...(request.data as object), id: '4', status: 0 }
      return { id: 4, submittedTime: '2026-05-01 10:00:00' }
    },
  }
})

/**
 * Waits for all three loads, because the tags and the application are asked for only after the
 * status has come.
 */
const open = async () => {
  const page = inPage(useBuyerCertification)
  const { statusLoading, tagsLoading, detailLoading } = page.result
  await expect.poll(() => statusLoading.value || tagsLoading.value || detailLoading.value).toBe(false)
  return page
}

test('a rejected application is mended and sent again', async () => {
  status = 3
  detail = rejected
  // The tags fail while the page opens, so `startRejectedEditing` has to load them again before
  // the form can be filled.
  backend.answers['business-tags'] = lost
  const { result } = await open()
  backend.answers['business-tags'] = () => tags
  // The fixture holds an http address, and the preview is expected as https.
  expect(result.businessLicenseUpload.imageItems.value[0]?.previewUrl).toBe('https://b.test/l')
  await result.submit()
  expect(countOf('/submit')).toBe(0) // not before the buyer has chosen to

  await result.startRejectedEditing()
  expect([result.isEditable.value, result.form.value]).toMatchObject([true, { selectedTagValue: 'BAKERY' }])
  result.form.value.shopName = ' 麦子面包 '
  // Sent twice at once: the second call meets `submitting` and returns, so the list below holds
  // one request. It also shows the shop name without its spaces.
  await Promise.all([result.submit(), result.submit()])
  expect(backend.sent.filter(({ url }) => url.endsWith('/submit')).map(({ data }) => data)).toEqual([
    { ...papers, shopName: '麦子面包', businessAddress: '文三路477号', businessTags: ['BAKERY'], storefrontImage: '' },
  ])
  expect([result.certificationStatus.value, result.isEditable.value, result.detail.value?.shopName]).toEqual([
    1,
    false,
    '麦子面包',
  ])
  expect(backend.toasts.slice(-1)).toEqual(['提交成功，请等待平台审核'])
})

test('what is missing is named, one after the other', async () => {
  backend.answers['business-tags'] = lost
  const { result } = await open()
  const problem = async () => {
    await result.submit()
    // `pop` takes the toast away, so a later call cannot pass on an earlier message.
    return backend.toasts.pop()
  }
  expect(await problem()).toBe('请输入门店名称')
  // 61 characters, one above the limit; the name is now filled, so the address is the next thing
  // to be named.
  result.form.value = { ...result.form.value, shopName: '麦', businessAddress: '文'.repeat(61) }
  expect(await problem()).toBe('经营地址不能超过60个字')
  result.form.value.businessAddress = '文三路'
  expect(await problem()).toBe('请先重新加载经营标签')
  backend.answers['business-tags'] = () => tags
  await result.loadBusinessTags()
  // Not among the offered tags, so the choice is ignored and the form still has none.
  result.selectBusinessTag('GONE')
  expect(await problem()).toBe('请选择经营标签')
  result.selectBusinessTag('CAKE')
  expect(await problem()).toBe('请上传营业执照')
  expect(countOf('/submit')).toBe(0)
})

test('an application whose answer was lost is not sent twice', async () => {
  status = 3
  detail = rejected
  const { result } = await open()
  await result.startRejectedEditing()
  // The backend takes the application but its answer is lost. The page has to find it by reading
  // again, and still reports a success after one request.
  backend.answers.submit = ({ data }) => {
    status = 1
    detail = { ...(data as object), id: '4', status: 0 }
    return lost()
  }
  await result.submit()
  expect([countOf('/submit'), result.certificationStatus.value, backend.toasts.slice(-1)]).toEqual([
    1,
    1,
    ['提交成功，请等待平台审核'],
  ])
})

test('what the buyer had changed when the login ended is there again after it', async () => {
  status = 3
  detail = rejected
  const { result, close } = await open()
  await result.startRejectedEditing()
  // One field emptied and one picture added: both count as changes and have to outlive the login.
  result.form.value.businessAddress = ''
  result.storefrontUpload.restoreImages([{ objectKey: 's', status: 'resolving', autoRefreshAttempted: false }])
  clearSession('server-expired')
  close()

  const userInfo = { userId: '7', userType: 1, username: '' } as const
  useUserStore().setSession({ token: 'c.d', expiresAt: null, userInfo })
  const { result: again } = await open()
  // The address stays empty although the rejected application has one, so the draft wins over the
  // record; the untouched name comes from either.
  expect(again.form.value).toMatchObject({ shopName: '麦子烘焙', businessAddress: '', isRejectedEditing: true })
  await expect.poll(() => again.storefrontUpload.imageItems.value[0]).toMatchObject({ objectKey: 's', status: 'ready' })
})

test('a tag that is no longer offered is found again by its name', () => {
  // X is unknown but CAKE is offered, and a match by value goes before the name, which would have
  // given BAKERY.
  expect(preferredTagValue({ businessTags: ['X', 'CAKE'], businessTagNames: ['烘焙店'] }, tags)).toBe('CAKE')
  expect(preferredTagValue({ businessTags: ['X'], businessTagNames: ['Y'] }, tags)).toBe('')
})
