/*
 * Runs the form that makes a new market post or edits one of the buyer's own. On load it picks one
 * of the two modes, fills the form from the cache, the server or a kept draft, and on each show it
 * offers the phone number and looks for the position. Submitting checks the fields, finds a
 * missing place, then either makes the post or changes the existing one, laying the buyer's edits
 * over the server's present state when asked to. The variable edited ties this together: it is set
 * once the post has loaded, supplies the region ids, and its id decides between changing and
 * making.
 */
import { computed, ref } from 'vue'
import { isHandledAuthError } from '@/base/login/authError'
import { resolveContentMediaUrl } from '@/base/media/cdn'
import { useImageUploader } from '@/base/media/useImageUploader'
import { useOwnPage } from '@/base/navigation/useOwnPage'
import { isCancelledOrGuarded, isPermissionDenied, isPermissionError } from '@/base/permission'
import { chooseLocation } from '@/base/place/location'
import { findMapStart } from '@/base/place/places'
import type { ProductRegion } from '@/base/place/region'
import { useLocation } from '@/base/place/useLocation'
import { useReverseGeocode } from '@/base/place/useReverseGeocode'
import { awaited } from '@/base/request/request'
import { showError, showReason } from '@/base/request/showError'
import { useWish } from '@/base/request/wish'
import { toNumberOrNull } from '@/base/values'
import { useDraft } from '@/components/forms/useDraft'
import { useLeaveQuestion } from '@/components/forms/useLeaveQuestion'
import { useSubmit } from '@/components/forms/useSubmit'
import type { Position } from '@/host/location'
import { onPageLoad, onPageShow } from '@/host/pages'
import { toast } from '@/host/ui'
import { useUserStore } from '@/shared/account/userStore'
import { createMarketPost, normalizeMarketPost, type MarketPost, type MarketPostForm } from '../market'
import { clearMarketVipStatus } from '../marketVip'
import { useMembership } from '../membership'
import { changePost, findOwnPost, holdsPost, listOwnPosts, myMarketPostCache, savedLate } from './ownPosts'

const LEAVE_AFTER = 500

/**
 * The price stays text while it is typed; body() turns it into a number.
 */
const emptyForm = {
  type: 1 as 1 | 2,
  title: '',
  description: '',
  price: '39.90',
  contactPhone: '',
  tradeAddress: '',
  province: '',
  city: '',
  district: '',
  detailAddress: '',
}
type Form = typeof emptyForm

/**
 * Any type but 1 becomes 2. A price of 39.9 becomes "39.90", and a missing or zero price becomes
 * an empty field, which problem() refuses. An address that is missing falls back to the post's
 * location.
 */
const toForm = (post: MarketPost): Form => ({
  type: post.type === 1 ? 1 : 2,
  title: post.title,
  description: post.description,
  price: post.salePrice ? post.salePrice.toFixed(2) : '',
  contactPhone: post.contactPhone,
  tradeAddress: post.tradeAddress || post.location || post.detailAddress,
  province: post.province,
  city: post.city,
  district: post.district,
  detailAddress: post.detailAddress || post.location,
})

/**
 * Resolved the same way as in shownPictures(), so that the two lists can be compared as text.
 */
const picturesOf = ({ images }: Pick<MarketPost, 'images'>) => images.map(resolveContentMediaUrl)

/** In yuan, as it is sent; 0 for anything that is no price: nobody means more than two decimals. */
const priceOf = (text: string): number => (/^\d*\.?\d{0,2}$/.test(text.trim()) ? (toNumberOrNull(text.trim()) ?? 0) : 0)

/** A new post, or a change of one's own. */
export function usePublishPage() {
  const user = useUserStore()
  const page = useOwnPage()
  const { location, locationError, getCurrentLocation } = useLocation()
  const { reverseGeocode } = useReverseGeocode()
  const membership = useMembership('useMarketHall')
  const pictures = useImageUploader({ maxCount: 9, scene: 'market-post', noun: '商品图片' })
  const wish = useWish<MarketPostForm, MarketPost>({
    send: createMarketPost,
    list: listOwnPosts,
    idOf: ({ id }) => id,
    holds: holdsPost,
    correct: ({ id }, wanted) => changePost(id, wanted),
    page,
  })

  const shownPictures = () => pictures.imageItems.value.map((one) => resolveContentMediaUrl(one.resourceUrl))
  let firstPictures: string[] = []
  /** The post's pictures as the form was filled with them, and all that were sent since. */
  let knownPictures: string[] = []
  // The joined text depends on order, so moving a picture counts as a change as well.
  const areChanged = () => shownPictures().join() !== firstPictures.join()
  /** What was added and deleted here stays so, and what another phone has added and deleted too. */
  function showPicturesOf(post: MarketPost): void {
    // A three-way merge. Say the form began with a, b, c; here b was deleted and x added, so a, c,
    // x are shown; the server now has a, b, d. Kept are a and x, since c was deleted elsewhere;
    // added is d, while b stays deleted. The result is a, x, d.
    const [first, shown, present] = [firstPictures, shownPictures(), picturesOf(post)]
    const kept = shown.filter((one) => present.includes(one) || !first.includes(one))
    const added = present.filter((one) => !shown.includes(one) && !first.includes(one))
    // Without changes here the server's list is taken as it is. The comparison needs the old
    // starting list, so firstPictures may move on only after this line.
    pictures.setInitialImages(areChanged() ? [...kept, ...added] : present)
    firstPictures = present
  }

  /** With the pictures that the list began with: another phone may change them before the buyer is back. */
  const keptPictures = {
    areChanged,
    unfinished: pictures.unfinished,
    uploading: pictures.uploading,
    imageItems: computed(() => [{ items: pictures.imageItems.value, first: firstPictures }]),
    // The starting list returns together with the pictures; otherwise areChanged() and the merge
    // would measure them against the wrong beginning.
    restoreImages(kept: { items: typeof pictures.imageItems.value; first: string[] }[]): void {
      for (const { items, first } of kept) {
        pictures.restoreImages(items)
        firstPictures = first
      }
    },
  }

  const draft = useDraft(emptyForm, {
    // Sends the form through the same trimming and conversion as a request and back, to get the
    // shape it would have as a stored post.
    asKept: () => toForm(normalizeMarketPost(body())),
    pictures: [keptPictures],
    wish,
  })
  const { form, isChanged, takeAnswer, takeRecord, putUpon, resumeDraft } = draft
  const {
    submitting: isSubmitting,
    submitOnce,
    isSent,
    mayBeSent,
  } = useSubmit(draft, (failure) => {
    // A failure may mean that the free count on the button is out of date, so the stored status is
    // dropped before the membership is loaded again.
    clearMarketVipStatus()
    void membership.load()
    showReason(failure, '发布失败，请稍后重试')
  })
  const askToLeave = useLeaveQuestion({
    page,
    // A running upload counts as unsaved work even while the fields and the picture list are still
    // as they began.
    isDirty: () => isChanged() || pictures.uploading.value || areChanged(),
    isSent,
    mayBeSent,
  })

  /** the post that is edited, once it has loaded */
  const edited = ref<MarketPost>()
  const isEditing = ref(false)
  const isLoading = ref(false)
  const isLocating = ref(false)
  const isChoosing = ref(false)

  async function loadMarketPostForEdit(id: string): Promise<void> {
    isLoading.value = true
    try {
      // The buyer's list fills this cache, so coming from there usually needs no request;
      // otherwise the server is asked.
      const post = myMarketPostCache.get(id) ?? (await findOwnPost(id))
      if (!post) throw new Error('发布记录不存在')
      // Each entry is a whole picture list joined into one string, so later comparisons are
      // between complete lists.
      knownPictures = [picturesOf(post).join()]
      takeRecord(toForm(post))
      resumeDraft(`market post ${id}`)
      // After resumeDraft(), because a resumed draft can bring back its own pictures and their
      // starting list, and the merge needs both.
      showPicturesOf(post)
      edited.value = post
    } catch (failure) {
      if (isHandledAuthError(failure)) return // the same buyer comes back to it
      showError(failure, '无法加载编辑内容')
      page.closeAfter(LEAVE_AFTER)
    } finally {
      isLoading.value = false
    }
  }

  /** Once: a buyer who empties the field means it. */
  let isPhoneOffered = false
  // Called on load and on each show, since the user's data may arrive later. The flag is set only
  // when there is a number to offer, so an early call without one does not use up the chance.
  function offerPhone(): void {
    const { phone, mobile } = user.userInfo ?? {}
    const contactPhone = phone || mobile
    if (isEditing.value || isPhoneOffered || !contactPhone) return
    isPhoneOffered = true
    takeAnswer({ contactPhone })
  }

  onPageLoad(({ type, mode, id = '' }) => {
    // Taken first, because the draft's key below contains the type: the two types keep separate
    // drafts.
    if (type === '1' || type === '2') takeAnswer({ type: Number(type) as 1 | 2 })
    // Must be known before offerPhone(), which leaves a post being edited alone.
    isEditing.value = mode === 'edit' && id !== ''
    offerPhone()
    if (isEditing.value) void loadMarketPostForEdit(id)
    else resumeDraft(`new market post ${form.value.type}`)
  })

  /** A post stands where it was written; editing it elsewhere moves nothing. */
  async function locate(): Promise<void> {
    // A second call returns at once instead of waiting for the first; problem() holds back a
    // submit while the position is being looked for.
    if (isEditing.value || isLocating.value) return
    isLocating.value = true
    const place = await getCurrentLocation(true)
    if (place?.district) takePlace(place, place.address) // without a name it says less than what the form knows
    isLocating.value = false
  }

  function takePlace({ province, city, district, street }: ProductRegion & { street: string }, address: string) {
    // With neither address nor street, the detail becomes city and district: 杭州市 and 西湖区 give "杭州市
    // 西湖区".
    const place = { province, city, district, detailAddress: address || street || `${city} ${district}` }
    takeAnswer(place)
    // Also written directly, so that all four fields hold the new place on return, whichever of
    // them takeAnswer() has set.
    Object.assign(form.value, place)
  }

  /** the trade place as it was picked on the map */
  let picked: (Position & { tradeAddress: string }) | undefined
  // The coordinates count only while the field still holds the text that came with them. Typing
  // another address puts them out of use, and typing the same one again brings them back.
  const pickedPlace = () => (picked?.tradeAddress === form.value.tradeAddress ? picked : undefined)

  const hasPlace = () => {
    const { province, city, district, detailAddress } = form.value
    return Boolean(province && city && district && detailAddress.trim())
  }

  /** The phone may not have found its place when the page opened. False when the buyer knows why there is none. */
  async function findPlace(): Promise<boolean> {
    const spot = pickedPlace()
    // An edited post is never located anew, and with a picked spot and a refused permission the
    // phone need not be asked: the spot can answer.
    const mayLocate = !isEditing.value && !(spot && isPermissionDenied('location'))
    if (mayLocate) await locate()
    if (hasPlace()) return true
    // The second source: the region is read from the coordinates picked on the map. Without a spot
    // this stays undefined. The message below is left out only when there is no spot and the
    // phone's own attempt left an error.
    const place = spot && (await reverseGeocode(spot.longitude, spot.latitude))
    if (place) takePlace(place, place.formattedAddress)
    else if (spot || !mayLocate || !locationError.value) {
      toast({ title: `无法获取${form.value.district ? '详细地址' : '定位'}，请检查定位权限` })
    }
    return hasPlace()
  }

  onPageShow(() => {
    offerPhone()
    if (!isEditing.value) wish.prepare(body())
    // who keeps his position private has heard of it, and comes back from the map that does without
    if (!(locationError.value && isPermissionDenied('location'))) void locate()
    void membership.load()
  })

  async function chooseTradePlace(): Promise<void> {
    if (isChoosing.value || isSubmitting.value) return
    isChoosing.value = true
    try {
      // The map search gets the picked spot, the typed address and the phone's position; any of
      // them may be missing.
      const start = await findMapStart({
        place: pickedPlace(),
        keyword: form.value.tradeAddress,
        phone: location.value,
      })
      if (!page.isOnTop() || isSubmitting.value) return // the buyer went on meanwhile
      const { address, name, longitude, latitude } = await chooseLocation(start)
      // The address comes before the name, and the cut to 100 characters is made before the empty
      // check.
      const tradeAddress = (address.trim() || name.trim()).slice(0, 100)
      if (!tradeAddress) return toast({ title: '未获取到有效交易地点' })
      // The field and picked receive the same string, because pickedPlace() compares the two.
      form.value.tradeAddress = tradeAddress
      picked = { tradeAddress, longitude, latitude }
    } catch (failure) {
      if (isCancelledOrGuarded(failure)) return
      toast({ title: isPermissionError(failure) ? '请开启位置权限后重试' : '选择交易地点失败，请稍后重试' })
    } finally {
      isChoosing.value = false
    }
  }

  /** What keeps the post from going out, in the order of the form. */
  function problem(): string | undefined {
    const { title, description, price, contactPhone, tradeAddress } = form.value
    // The first failing check gives the message. Text such as "39.999" or "abc" becomes 0 in
    // priceOf() and is refused here. A missing region is not listed, because submitting still
    // tries to find it.
    const checks: [boolean, string][] = [
      [!user.isLoggedIn, '请先登录'],
      [!title.trim(), '请输入标题'],
      [!description.trim(), '请输入内容描述'],
      [priceOf(price) <= 0, '请输入正确价格'],
      [!contactPhone.trim(), '请输入联系电话'],
      [!tradeAddress.trim(), '请输入或选择交易地点'],
      [pictures.uploading.value, '图片正在上传，请稍候'],
      [isLocating.value, '正在获取定位，请稍候'],
    ]
    return checks.find(([fails]) => fails)?.[1]
  }

  function body(): MarketPostForm {
    const { type, price, province, city, district } = form.value
    // Pictures without a resource address are left out, and the first one left becomes the cover;
    // with no pictures the cover is undefined.
    const images = pictures.imageItems.value.map(({ resourceUrl }) => resourceUrl).filter(Boolean)
    // The form has no fields for these ids, so they come from the loaded post and are undefined
    // for a new one.
    const { provinceId, cityId, districtId } = edited.value ?? {}
    return {
      type,
      province,
      city,
      district,
      provinceId,
      cityId,
      districtId,
      title: form.value.title.trim(),
      description: form.value.description.trim(),
      contactPhone: form.value.contactPhone.trim(),
      tradeAddress: form.value.tradeAddress.trim(),
      detailAddress: form.value.detailAddress.trim(),
      salePrice: priceOf(price),
      images,
      coverImage: images[0],
    }
  }

  // Builds the body for a change from the post as the server has it now: the buyer's edits are
  // laid upon it first, and body() is read only afterwards. If the post is not found, the form
  // goes out as it stands.
  async function putUponPresent(id: string): Promise<MarketPostForm> {
    const present = await findOwnPost(id, awaited)
    if (present) {
      putUpon(toForm(present))
      // A list that the form was filled with or has sent itself is no change from another phone.
      // Say a was replaced by x and sent, but the answer was lost, and then x by y: merging the
      // server's x would bring back a picture the buyer has deleted.
      if (!knownPictures.includes(picturesOf(present).join())) showPicturesOf(present)
      edited.value = present
    }
    const sent = body()
    // Noted before it goes out, so a later attempt recognises the list even if no answer came.
    knownPictures.push(picturesOf(sent).join())
    return sent
  }

  async function submitMarketPost(): Promise<void> {
    if (isSubmitting.value || isLoading.value) return
    const reason = problem()
    if (reason) return toast({ title: reason })
    await submitOnce(async () => {
      // Ends the attempt before any request, when no place was found or the buyer left the page
      // during the search.
      if (!hasPlace() && !((await findPlace()) && page.isOnTop())) return false
      const id = edited.value?.id
      // An edit hands over a callback as well, through which changePost can have the body built
      // again on the server's present post.
      await (id ? changePost(id, body(), () => putUponPresent(id)) : wish.make(body()))
      // The buyer may already be looking at the list again; the raised counter makes it renew.
      if (!page.isOnTop()) savedLate.value++
      toast({ title: edited.value ? '保存成功' : '发布成功', icon: 'success' })
      page.closeAfter(LEAVE_AFTER)
      return true
    })
  }

  return {
    form,
    pictures,
    membership,
    isEditing,
    isLoading,
    isChoosing,
    isSubmitting,
    isComplete: computed(() => !isLoading.value && !isChoosing.value && problem() === undefined),
    askToLeave,
    chooseTradePlace,
    submitMarketPost,
    submitText: computed(() => {
      // The order matters: a running submit hides the rest, and editing shows no count. A null
      // count is not known yet and is left out, while 0 is still shown as 剩余0次.
      if (isSubmitting.value) return isEditing.value ? '保存中...' : '发布中...'
      if (isEditing.value) return '保存修改'
      if (membership.isMember.value) return '发布需求（会员不限次数）'
      const { value } = membership.freeCount
      return value === null ? '免费发布' : `免费发布（剩余${value}次）`
    }),
  }
}
