import { formatRegion } from '@/base/format'
import { UNNAMED_SPOT } from '@/base/place/coordinates'
import type { ReverseGeocodeResult } from '@/base/place/useReverseGeocode'
import { isMobilePhone } from '@/base/validation'
import type { Address, AddressSaveRequest } from '@/shared/address/address'

export const ADDRESS_LABELS = ['家', '公司', '学校', '其他'] as const

export const emptyAddress: Readonly<Address> = {
  addressId: '',
  receiverName: '',
  receiverPhone: '',
  province: '',
  city: '',
  district: '',
  detailAddress: '',
  houseNumber: '',
  label: '',
  isDefault: 0,
  lng: null,
  lat: null,
}

/** The first thing to mend before the address can be saved. */
export function addressProblem(form: Address): string | undefined {
  const nameLength = [...form.receiverName.trim()].length
  if (!nameLength) return '请输入收货人姓名'
  if (nameLength < 2 || nameLength > 20) return '姓名需 2-20 个字符'
  if (!form.receiverPhone.trim()) return '请输入手机号'
  if (!isMobilePhone(form.receiverPhone)) return '请输入正确的手机号'
  if (!form.province || !form.city || !form.district) return '请选择地址位置'
  if (!form.detailAddress.trim()) return '请输入详细地址'
  if (!form.houseNumber.trim()) return '请输入门牌号'
  return undefined
}

/** As they are saved: without the blanks that were typed around them. */
export const addressTexts = (address: Address) => ({
  receiverName: address.receiverName.trim(),
  receiverPhone: address.receiverPhone.trim(),
  province: address.province.trim(),
  city: address.city.trim(),
  district: address.district.trim(),
  detailAddress: address.detailAddress.trim(),
  houseNumber: address.houseNumber.trim(),
  label: address.label.trim(),
})

/** A house number of one street is wrong in another, so these go together. */
export const PLACE_FIELDS = ['province', 'city', 'district', 'detailAddress', 'houseNumber', 'lng', 'lat'] as const

const receiverFields = ['receiverName', 'receiverPhone', 'province', 'city', 'district', 'detailAddress'] as const
type Receiver = Pick<AddressSaveRequest, (typeof receiverFields)[number]>

const withoutSpaces = (text: string) => text.replace(/\s/g, '')

export const isSamePlaceAndReceiver = (a: Receiver, b: Receiver): boolean =>
  receiverFields.every((field) => withoutSpaces(a[field]) === withoutSpaces(b[field]))

/** All that was typed. The server may round the coordinates. */
export const isSameAddress = (a: AddressSaveRequest, b: AddressSaveRequest): boolean =>
  isSamePlaceAndReceiver(a, b) &&
  withoutSpaces(a.houseNumber) === withoutSpaces(b.houseNumber) &&
  withoutSpaces(a.label) === withoutSpaces(b.label)

/** Being the default is no part of it: that has a request of its own. */
export const buildAddressSaveRequest = (form: Address): AddressSaveRequest => ({
  ...addressTexts(form),
  lng: form.lng ?? undefined,
  lat: form.lat ?? undefined,
})

/**
 * A picked place as the line below its region. Where nothing has a name the map gives the whole address, which would
 * repeat the region, or a text that no courier can find.
 */
export function detailOfPlace(name: string, place: ReverseGeocodeResult): string {
  const text = name.trim()
  if (text === UNNAMED_SPOT) return place.street
  const region = formatRegion(place)
  return (text.startsWith(region) ? text.slice(region.length) : text) || place.street
}
