/*
 * Requests the buyer's shipping addresses from the server and turns the answers into one `Address`
 * shape. Records pass through `readAddress`, and the `Address` type is derived from it, so a field
 * added there changes both the parsing and the type. Deleting and setting the default hand the
 * answer on unread. Nothing is kept here: a caller such as `refreshShippingAddresses` puts the
 * results into the user store.
 */
import { flag, list, number, orNull, record, required, trimmedText, type Read } from '@/base/records'
import { httpClient, quiet, type RequestOptions } from '@/base/request/request'
import { families } from '@/config/families'

/**
 * `??` replaces only null and undefined, so a coordinate of 0 stays 0.
 */
const coordinate = (value: unknown): number | null => number(value) ?? null

export const readAddress = record({
  /** "0" is the address made from the phone's position; it and an empty id are no saved address. */
  addressId: trimmedText,
  receiverName: trimmedText,
  receiverPhone: trimmedText,
  province: trimmedText,
  city: trimmedText,
  district: trimmedText,
  detailAddress: trimmedText,
  houseNumber: trimmedText,
  label: trimmedText,
  isDefault: (value): 0 | 1 => (flag(value) ? 1 : 0),
  lng: coordinate,
  lat: coordinate,
})
/** A shipping address of the buyer. */
export type Address = Read<typeof readAddress>

/**
 * `isDefault` is no part of a save; `setDefaultShippingAddress` is the call that changes it.
 */
export type AddressSaveRequest = Omit<Address, 'addressId' | 'isDefault' | 'lng' | 'lat'> & {
  /** of an update */
  addressId?: string
  lng?: number | null
  lat?: number | null
}

/** One without an id is left out: it can't be chosen, changed or deleted. */
export async function listShippingAddresses(options?: RequestOptions): Promise<Address[]> {
  const answer = await httpClient.get(`${families.address}/list`, undefined, options)
  // The filter runs on ids already read: an empty string is falsy and drops out, while the string
  // "0" is truthy and would stay.
  return list(readAddress)(answer).filter(({ addressId }) => addressId)
}

export async function getDefaultShippingAddress(options?: RequestOptions): Promise<Address | null> {
  return orNull(readAddress)(await httpClient.get(`${families.address}/default`, undefined, options))
}

export async function getShippingAddress(addressId: string, options: RequestOptions = quiet): Promise<Address | null> {
  return orNull(readAddress)(await httpClient.get(`${families.address}/getDetail`, { addressId }, options))
}

export async function createShippingAddress(body: AddressSaveRequest): Promise<Address> {
  // A save has to yield an address, so `required` stands where the lookups use `orNull`, and
  // callers get no null to handle.
  return required(readAddress)(await httpClient.post(`${families.address}/add`, body, quiet))
}

export async function updateShippingAddress(body: AddressSaveRequest): Promise<Address> {
  return required(readAddress)(await httpClient.post(`${families.address}/update`, body, quiet))
}

export function deleteShippingAddress(addressId: string): Promise<unknown> {
  return httpClient.post(`${families.address}/delete`, { addressId }, quiet)
}

export function setDefaultShippingAddress(addressId: string): Promise<unknown> {
  return httpClient.post(`${families.address}/setDefault`, { addressId }, quiet)
}
