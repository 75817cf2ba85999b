/*
 * Runs the form where the buyer edits nickname, avatar, gender and birthday. The form starts from
 * what the login knows, takes up a kept draft on page load and then receives the profile read from
 * the server; until that reading has succeeded, a save only tries it again. The tap handlers
 * change nothing but the form, and a new avatar is uploaded at once but joins the profile on
 * saving. `handleSave` holds the lock and shows the outcome, while `save` checks, sends, and tells
 * the user centre and the login. After a success the page stays locked until it goes back.
 */
import { computed, ref } from 'vue'
import { maskPhone, pad2 } from '@/base/format'
import { oneAtATime, waitBriefly } from '@/base/lateAnswers'
import { IMAGE_PLACEHOLDER_PATH } from '@/base/media/packedPictures'
import { resolveCdnUrl } from '@/base/media/cdn'
import { uploadApi } from '@/base/media/upload'
import { goBack } from '@/base/navigation/router'
import { invalidatePageRefresh } from '@/base/navigation/refreshGate'
import { useOwnPage } from '@/base/navigation/useOwnPage'
import { usePageLoading } from '@/base/navigation/usePageLoading'
import { USER_PAGE } from '@/base/pagePath'
import { chooseImageWithPermission } from '@/base/media/choosePictures'
import { isCancelledOrGuarded } from '@/base/permission'
import { awaited, quiet, UnansweredError } from '@/base/request/request'
import { sendChange } from '@/base/request/sendChange'
import { showError, showErrorToast, showReason } from '@/base/request/showError'
import { useDraft } from '@/components/forms/useDraft'
import { now } from '@/host/clock'
import { log } from '@/host/log'
import { imageInfo, isChoiceAnswered, scaleForUpload, type ChosenFile } from '@/host/media'
import { onPageLoad } from '@/host/pages'
import { modal, pickDate, pickOne, toast } from '@/host/ui'
import { getBuyerProfileContext, updateBuyerProfile, type ProfileUpdateRequest } from '@/shared/account/profile'
import { useAuth } from '@/shared/account/useAuth'
import { useUserCenter } from './useUserCenter'

const LEAVE_AFTER = 1500
/** The index is what the server knows a gender by. */
const GENDERS = ['保密', '男', '女']

/**
 * Cuts a profile down to the four fields and fills the gaps, so that two profiles can be compared
 * and sent in one shape. A missing gender becomes 0, the first of `GENDERS`.
 */
const editable = ({ nickname, avatar, gender, birthday }: Partial<ProfileUpdateRequest>): ProfileUpdateRequest => ({
  nickname: nickname ?? '',
  avatar: avatar ?? '',
  gender: gender ?? 0,
  birthday: birthday ?? '',
})

/** For comparisons: a picture may come as its key or as its address. */
const contentOf = (profile: ProfileUpdateRequest): string =>
  JSON.stringify([profile.nickname, resolveCdnUrl(profile.avatar), profile.gender, profile.birthday])

/** `renew` puts what is wanted upon the profile as it is now. Answers what was sent. */
async function changeProfile(
  wanted: ProfileUpdateRequest,
  renew: (present: ProfileUpdateRequest) => ProfileUpdateRequest,
): Promise<ProfileUpdateRequest> {
  // Shared by the callbacks below: `read` replaces it with the merged profile, and both `isDone`
  // and the caller need that one, not the form's.
  let sent = wanted
  await sendChange({
    of: 'profile',
    to: JSON.stringify(wanted),
    // The present profile is read first, so that the wanted changes are put upon it as it stands
    // and not upon what the form once loaded.
    read: async () => (sent = renew(editable(await getBuyerProfileContext(awaited)))),
    send: updateBuyerProfile,
    // Tells from the server's own profile whether the change has arrived. It goes through
    // `contentOf`, since a plain comparison would fail where the avatar comes back as an address
    // and was sent as a key.
    isDone: async () => contentOf(editable(await getBuyerProfileContext(quiet))) === contentOf(sent),
  })
  return sent
}

/** The picker's first choice; a day that the month lacks gives way to its last. */
function birthdayToShow(birthday: string): string {
  // In 2026 a buyer without a birthday starts at 2006-01-01.
  if (!birthday) return `${new Date(now()).getFullYear() - 20}-01-01`
  const [year = 0, month = 0, day = 0] = birthday.split('-').map(Number)
  // JavaScript counts months from 0, and day 0 is the last day of the month before. For
  // '2023-02-31' this is `new Date(2023, 2, 0)`, 28 February, so the picker opens at 2023-02-28.
  const lastDay = new Date(year, month, 0).getDate()
  return `${year}-${pad2(month)}-${pad2(Math.min(day, lastDay))}`
}

/** What the buyer tells about themselves. */
export function useUserProfileEdit() {
  const loading = usePageLoading()
  const { user, refreshBuyerContext } = useAuth()
  const { compare, showSaved } = useUserCenter()
  const { later } = useOwnPage()
  const { form, isChanged, takeRecord, putUpon, resumeDraft, endDraft } = useDraft(editable(user.value ?? {}))
  const phone = ref(user.value?.phone)
  const avatarLoadFailed = ref(false)

  /** false: nobody has said yet what the buyer has left out */
  const isKnown = ref(false)
  // A failure is logged, shown and ends here, so callers can wait for it without a catch.
  // `isKnown` then keeps its value, which blocks saving if no reading has succeeded before.
  const fetchProfileContext = oneAtATime(async () => {
    try {
      const context = await getBuyerProfileContext(quiet)
      isKnown.value = true
      // The user centre may show older values; `compare` makes it load again only where one of
      // these differs.
      compare({ nickname: context.nickname, avatar: context.avatar, certStatus: context.certStatus })
      takeRecord(editable(context))
      phone.value = context.phone
      avatarLoadFailed.value = false
    } catch (failure) {
      log('error', '[useUserProfileEdit] 获取个人资料失败:', failure)
      showReason(failure, '个人资料加载失败')
    }
  })
  onPageLoad(() => {
    resumeDraft('profile')
    void fetchProfileContext()
  })

  async function uploadAvatar(chosen: ChosenFile) {
    const hideLoading = loading('上传中...', { mask: true })
    try {
      const { path, name } = await scaleForUpload(chosen)
      await imageInfo(path).catch(() => {
        throw new Error('头像上传失败') // no picture, whatever its name says
      })
      // Only the object key goes into the form. The profile on the server keeps its old picture
      // until the buyer saves.
      form.value.avatar = (await uploadApi.uploadBuyerAvatar(path, name)).objectKey
      avatarLoadFailed.value = false
    } catch (failure) {
      showErrorToast(failure, '头像上传失败')
    } finally {
      hideLoading()
    }
  }

  /** A phone's chooser may still be at work when the buyer is back on the page. */
  let isAvatarAwaited = false

  async function handleAvatarClick() {
    if (isAvatarAwaited) return
    // Where `isChoiceAnswered()` says false the flag stays down, and neither another tap nor a
    // save is held back while the chooser is open.
    isAvatarAwaited = isChoiceAnswered()
    try {
      const { files } = await chooseImageWithPermission({ count: 1, sizeType: ['compressed'] })
      if (files[0]) await uploadAvatar(files[0])
    } catch (failure) {
      // Concerns the choosing alone, as `uploadAvatar` shows its own failures. A buyer who
      // cancelled is told nothing.
      if (!isCancelledOrGuarded(failure)) toast({ title: '无法选择图片，请检查相册或相机权限' })
    } finally {
      isAvatarAwaited = false
    }
  }

  async function handleNicknameClick() {
    const texts = { title: '修改昵称', placeholder: '请输入昵称', content: form.value.nickname }
    const { confirm, content } = await modal({ ...texts, editable: true })
    // An empty answer leaves the old nickname. One of spaces only becomes '' here and is refused
    // by `save`.
    if (confirm && content) form.value.nickname = content.trim()
  }

  async function handleGenderClick() {
    const picked = await pickOne({ title: '选择性别', items: GENDERS, index: form.value.gender })
    // Index 0 is a valid choice, so only `undefined` counts as none.
    if (picked !== undefined) form.value.gender = picked
  }

  async function handleBirthdayClick() {
    const range = { start: '1900-01-01', end: `${new Date(now()).getFullYear()}-12-31` }
    const picked = await pickDate({ title: '选择生日', value: birthdayToShow(form.value.birthday), ...range })
    if (picked) form.value.birthday = picked
  }

  /** From the tap on until the page closes, or the failure is shown. */
  const isLocked = ref(false)
  // Ends with the attempt, whereas `isLocked` outlasts a success until the page is left.
  const saving = ref(false)
  /** A try without an answer may have changed the profile: then going back to what was there is a change too. */
  let isUnsure = false

  // True once the profile is saved, false when nothing was sent and the buyer may go on; a failed
  // sending throws to `handleSave`.
  async function save(): Promise<boolean> {
    if (!isKnown.value) {
      await fetchProfileContext() // what the form does not know yet would be wiped
      return false
    }
    // Trimmed in the form itself and before `isChanged()`, so that the check and the sending see
    // the same nickname.
    form.value.nickname = form.value.nickname.trim()
    const problem = !form.value.nickname ? '请输入昵称' : !isChanged() && !isUnsure ? '暂无修改' : ''
    if (problem) {
      toast({ title: problem })
      return false
    }
    saving.value = true
    const saved = await changeProfile(editable(form.value), (present) => editable(putUpon(present)))
    // Reached only after a successful change: when `changeProfile` throws, the draft is still
    // there for another try.
    endDraft()
    showSaved({ nickname: saved.nickname, avatar: saved.avatar })
    invalidatePageRefresh(USER_PAGE)
    // The profile is saved by now, so a failure to refresh the login's copy is logged and must not
    // be shown as a failed save.
    await waitBriefly(refreshBuyerContext(quiet)).catch((failure: unknown) =>
      log('warn', '[useUserProfileEdit] 保存后刷新资料失败:', failure),
    )
    return true
  }

  async function handleSave() {
    if (isLocked.value) return
    if (isAvatarAwaited) return toast({ title: '头像上传中，请稍候' })
    isLocked.value = true
    try {
      // Stays true after a success, so a second tap cannot send again in the 1500 ms before the
      // page goes back.
      isLocked.value = await save()
      if (!isLocked.value) return
      toast({ title: '保存成功', icon: 'success' })
      later(LEAVE_AFTER, () => void goBack())
    } catch (failure) {
      log('error', '[useUserProfileEdit] 保存失败:', failure)
      isLocked.value = false
      // `||=` keeps an earlier doubt: a later failure that did get an answer does not settle what
      // the unanswered try has done.
      isUnsure ||= failure instanceof UnansweredError
      showError(failure, '保存失败')
    } finally {
      saving.value = false
    }
  }

  return {
    form,
    saving,
    isLocked,
    avatarLoadFailed,
    phone: computed(() => maskPhone(phone.value)),
    unsetText: computed(() => (isKnown.value ? '未设置' : '')),
    genderText: computed(() => (isKnown.value || form.value.gender ? (GENDERS[form.value.gender] ?? '保密') : '')),
    profileAvatarSrc: computed(
      () => (!avatarLoadFailed.value && resolveCdnUrl(form.value.avatar)) || IMAGE_PLACEHOLDER_PATH,
    ),
    handleAvatarClick,
    handleNicknameClick,
    handleGenderClick,
    handleBirthdayClick,
    handleSave,
  }
}
