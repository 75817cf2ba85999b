/*
 * Holds the form of one shipping address and the actions that load, place and save it. On page
 * load the id in the query decides between changing an address, which is shown from the list and
 * then read from the server, and preparing a new one. A save checks the form, sends it, sees to
 * the default as a separate step, puts the result into the user store and closes the page. `id`
 * stays as the query gave it, while the form's `addressId` is filled after a first save, so a
 * repeated try changes what was created. `saving` and `isPlaceBusy` keep saving and picking a
 * place from running into each other.
 */
import { computed, ref } from 'vue'
import { formatRegion } from '@/base/format'
import { HELP_PATIENCE, oneAtATime } from '@/base/lateAnswers'
import { isHandledAuthError } from '@/base/login/authError'
import { goBack } from '@/base/navigation/router'
import { useOwnPage } from '@/base/navigation/useOwnPage'
import { isCancelledOrGuarded, isPermissionError } from '@/base/permission'
import { isValidCoordinate } from '@/base/place/coordinates'
import { chooseLocation, getCurrentPosition, type LocationPick } from '@/base/place/location'
import { findMapStart } from '@/base/place/places'
import { useReverseGeocode } from '@/base/place/useReverseGeocode'
import { isSilent } from '@/base/request/droppedError'
import { awaited, quiet, UnknownEndError } from '@/base/request/request'
import { errorMessageOf, showError, showNotice } from '@/base/request/showError'
import { useWish } from '@/base/request/wish'
import { sleep } from '@/base/values'
import { useDraft } from '@/components/forms/useDraft'
import type { Position } from '@/host/location'
import { log } from '@/host/log'
import { onPageLoad, openerChannel } from '@/host/pages'
import { toast } from '@/host/ui'
import { useUserStore } from '@/shared/account/userStore'
import {
  createShippingAddress,
  getShippingAddress,
  listShippingAddresses,
  type Address,
  type AddressSaveRequest,
} from '@/shared/address/address'
import {
  ADDRESS_LABELS,
  addressProblem,
  addressTexts,
  buildAddressSaveRequest,
  detailOfPlace,
  emptyAddress,
  isSameAddress,
  PLACE_FIELDS,
} from './addressForm'
import { changeAddress, makeDefault } from './addressWrites'
import { confirmDefaultAddress, defaultAddressTaker } from './defaultAddress'

/**
 * ms that a notice stays before the page closes by itself
 */
const LEAVE_AFTER = 1500
/** ms that the map waits for the phone's position before it opens without */
const POSITION_PATIENCE = 3000

/**
 * Compares with null instead of testing for truth, so a coordinate of 0 is not mistaken for a
 * missing one.
 */
function positionOf({ lng, lat }: Address): Position | undefined {
  if (lng === null || lat === null || !isValidCoordinate(lng, lat)) return undefined
  return { longitude: lng, latitude: lat }
}

/** Adds a shipping address, or changes the one that the query names. */
export function useAddressEdit() {
  const user = useUserStore()
  const opener = openerChannel()
  const page = useOwnPage()
  const { isOnTop, later } = page
  const { isReverseGeocoding, reverseGeocodeError, reverseGeocode } = useReverseGeocode()

  // Creates an address without making it twice. When an answer was lost, `list` and `holds` serve
  // to find the address that was made after all, and `correct` brings it up to what the buyer has
  // typed since.
  const wish = useWish<AddressSaveRequest, Address>({
    send: createShippingAddress,
    list: () => listShippingAddresses(quiet),
    idOf: ({ addressId }) => addressId,
    holds: isSameAddress,
    correct: ({ addressId }, wanted) => changeAddress(addressId, wanted),
    page,
  })
  // The place fields stand or fall together: a change to one keeps the buyer's version of all, so
  // a house number is not joined to another street.
  const { form, isChanged, takeAnswer, takeRecord, putUpon, resumeDraft, endDraft } = useDraft(emptyAddress, {
    unit: PLACE_FIELDS,
    wish,
  })
  const saving = ref(false)
  const regionText = computed(() => formatRegion(form.value))

  // --- the page

  /** of the address to change; "" for a new one */
  let id = ''
  // True once the server's own record has been read. The copy from the list does not count, as it
  // may be out of date.
  let isKnown = false
  let cancelLeaving = () => {}

  // Whether anything was typed is asked when the time is up, not now, so a buyer who starts typing
  // after the notice keeps the page.
  function leaveSoon(title: string) {
    if (!isOnTop()) return
    toast({ title })
    cancelLeaving = later(LEAVE_AFTER, () => {
      if (!isChanged()) void goBack()
    })
  }

  const loading = ref(false)
  // Runs on page load, and again from a save that finds the record unread. It catches its own
  // failures, so the caller has to look at `isKnown` to learn how it ended.
  const load = oneAtATime(async () => {
    loading.value = true
    try {
      const address = await getShippingAddress(id)
      if (!address) return leaveSoon('未找到地址信息')
      // Set before the region is looked up, because that lookup only helps and a save need not
      // depend on it.
      isKnown = true
      takeRecord(address)
      const position = positionOf(form.value)
      if (!position) return
      const place = await reverseGeocode(position.longitude, position.latitude, { timeout: HELP_PATIENCE })
      // Brings the region in line with the coordinates, but as an answer, so that it does not
      // overwrite what the buyer has changed.
      if (place) takeAnswer({ province: place.province, city: place.city, district: place.district })
    } catch (failure) {
      log('error', '[AddressEdit] 获取地址详情失败:', failure)
      if (!isHandledAuthError(failure)) leaveSoon(errorMessageOf(failure, '获取地址信息失败'))
    } finally {
      loading.value = false
    }
  })

  function initializeAddressEdit(query: Record<string, string>) {
    const asked = query.id ?? ''
    // Tested before trimming: an id of blanks is refused below as invalid and does not open the
    // form for a new address.
    if (asked) {
      id = asked.trim()
      // Ids stay strings throughout; "8001" passes, while "0", "-1" and "80a" do not.
      if (!/^\d+$/.test(id) || id === '0') return leaveSoon('地址参数无效')
      const listed = user.addressList.find(({ addressId }) => addressId === id)
      if (listed) takeAnswer(listed)
    }
    // The draft goes on top of the listed address and must be there before the server answers. The
    // id is part of its key, so each address has a draft of its own and a new one uses "address ".
    resumeDraft(`address ${id}`)
    if (id) void load()
    else wish.prepare(buildAddressSaveRequest(form.value))
  }

  onPageLoad(initializeAddressEdit)

  // --- the place

  const choosing = ref(false)
  // A load counts as well, since it ends in a lookup by the same reverse geocoder.
  const isPlaceBusy = computed(() => choosing.value || loading.value || isReverseGeocoding.value)

  /** The map is the app's own: without a place to begin with it would open in the capital. */
  const phonePosition = () =>
    Promise.race([getCurrentPosition(), sleep(POSITION_PATIENCE)]).catch((failure: unknown) =>
      log('warn', '[AddressEdit] 获取当前位置失败，将使用手动选点:', failure),
    )

  async function applyLocationPick({ name, longitude, latitude }: LocationPick) {
    if (!Number.isFinite(longitude) || !Number.isFinite(latitude)) return toast({ title: '未获取到有效的位置坐标' })
    const before = form.value.detailAddress
    const place = await reverseGeocode(longitude, latitude)
    if (!place) return toast({ title: reverseGeocodeError.value || '地址解析失败，请重新选择' })
    const { province, city, district } = place
    // Text typed during the lookup wins. If the field is unchanged or has been emptied, the detail
    // comes from the picked place.
    const typed = form.value.detailAddress !== before && form.value.detailAddress // while the place was looked up
    const detailAddress = typed || detailOfPlace(name, place)
    // Region, detail and coordinates change in one assignment, so the form does not show half of
    // one place and half of another.
    form.value = { ...form.value, province, city, district, detailAddress, lng: longitude, lat: latitude }
  }

  async function handleChooseLocation() {
    if (isPlaceBusy.value || saving.value) return
    choosing.value = true
    // A close that is still pending would otherwise fall due while the buyer is at the map.
    cancelLeaving()
    try {
      const keyword = regionText.value || form.value.detailAddress
      const start = await findMapStart({ place: positionOf(form.value), keyword, locate: phonePosition })
      if (!isOnTop() || saving.value) return // the buyer went on meanwhile
      await applyLocationPick(await chooseLocation(start))
    } catch (failure) {
      if (isCancelledOrGuarded(failure)) return
      const isRefused = isPermissionError(failure)
      toast({ title: isRefused ? '请开启位置权限后重试' : '选择位置失败，请检查定位服务或高德地图配置' })
    } finally {
      choosing.value = false
    }
  }

  // --- saving

  async function putUponPresent(): Promise<AddressSaveRequest> {
    // Reads the record afresh and lays the buyer's changes upon it, so fields saved elsewhere
    // meanwhile survive. If there is none, the form goes out as it is.
    const present = await getShippingAddress(id, awaited)
    return buildAddressSaveRequest(present ? putUpon(present) : form.value)
  }

  async function send(): Promise<Address> {
    const body = buildAddressSaveRequest(form.value)
    const { addressId, lng, lat } = form.value
    // An address created by an earlier try has an `addressId` but no `id`, and is changed without
    // being read first.
    if (addressId) return changeAddress(addressId, body, id ? putUponPresent : undefined)
    const made = await wish.make(body)
    if (!made) throw new Error('保存失败')
    return { ...made, ...addressTexts(form.value), lng, lat } // it may have been made before he corrected it
  }

  /** The address itself is saved by then, and the next tap on the button tries the rest again. */
  function tellDefaultFailed(failure: unknown) {
    log('error', '[AddressEdit] 设为默认地址失败:', failure)
    if (isSilent(failure)) return
    // Without an answer the default may well have been set, so the notice must not say that it
    // failed.
    const isUnknown = failure instanceof UnknownEndError
    const reason = isUnknown ? '没有收到结果，请检查网络后查看' : errorMessageOf(failure, '请重试')
    showNotice('地址已保存', `${isUnknown ? '设为默认地址' : '未能设为默认地址'}：${reason}`)
  }

  async function save() {
    const problem = addressProblem(form.value)
    if (problem) return toast({ title: problem })
    Object.assign(form.value, addressTexts(form.value))
    const takeDefault = defaultAddressTaker()

    let saved = await send()
    const isDefault = form.value.isDefault === 1 // another phone may have chosen another default since
    form.value.addressId = saved.addressId // should a later step fail, the next try changes this address
    let failure: unknown
    if (isDefault) {
      // The failure is kept and not thrown, because the address is saved and must still reach the
      // store and the opener.
      if (saved.isDefault !== 1) await makeDefault(saved.addressId).catch((reason: unknown) => (failure = reason))
      if (!failure) saved = await confirmDefaultAddress(saved, 'AddressEdit')
    }
    if (isDefault && !failure) takeDefault(saved)
    // After a failed default step `id` is still empty, so the next try adds the same `addressId`
    // again; the list must then hold it only once.
    if (id) user.updateAddress(saved)
    else user.addAddress(saved)
    opener?.emit('addressSaved', saved)
    // Returns before the draft ends and the page closes, so the buyer can tap again.
    if (failure) return tellDefaultFailed(failure)
    endDraft()
    if (!isOnTop()) return // after a new login the form may be open again, with other words in it
    toast({ title: '保存成功', icon: 'success' })
    await goBack()
  }

  async function handleSave() {
    if (saving.value) return
    if (isReverseGeocoding.value) return toast({ title: '地址解析中，请稍候' })
    saving.value = true
    try {
      if (id && !isKnown) await load()
      // If the load has failed, nothing is sent; the load has dealt with its own failure.
      if (!id || isKnown) await save()
    } catch (failure) {
      log('error', '[AddressEdit] 保存失败:', failure)
      showError(failure, '保存失败')
    } finally {
      saving.value = false
    }
  }

  return {
    form,
    saving,
    isReverseGeocoding,
    isPlaceBusy,
    regionText,
    tagOptions: ADDRESS_LABELS,
    handleChooseLocation,
    // A tap on the chosen label takes it off again.
    handleTagClick(tag: string) {
      form.value.label = form.value.label === tag ? '' : tag
    },
    // Marks the wish only; the server hears of it when the form is saved.
    handleDefaultChange(isOn: boolean) {
      form.value.isDefault = isOn ? 1 : 0
    },
    handleSave,
  }
}
