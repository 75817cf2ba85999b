/** A shipping address of the buyer. */
export interface Address {
  /** "0" is the address made from the phone's position; it and an empty id are no saved address. */
  addressId: string
  receiverName: string
  receiverPhone: string
  province: string
  city: string
  district: string
  detailAddress: string
  houseNumber: string
  label: string
  isDefault: 0 | 1
  lng: number | null
  lat: number | null
}
