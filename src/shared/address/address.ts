import { httpClient, quiet, type RequestOptions } from '@/base/request/request'
import { families } from '@/config/families'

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

export type AddressSaveRequest = Omit<Address, 'addressId' | 'isDefault' | 'lng' | 'lat'> & {
  /** of an update */
  addressId?: string
  lng?: number | null
  lat?: number | null
}

export function listShippingAddresses(options?: RequestOptions): Promise<Address[]> {
  return httpClient.get(`${families.address}/list`, undefined, options)
}

export function getDefaultShippingAddress(options?: RequestOptions): Promise<Address | null> {
  return httpClient.get(`${families.address}/default`, undefined, options)
}

export function getShippingAddress(addressId: string): Promise<Address | null> {
  return httpClient.get(`${families.address}/getDetail`, { addressId }, quiet)
}

export function createShippingAddress(body: AddressSaveRequest): Promise<Address> {
  return httpClient.post(`${families.address}/add`, body, quiet)
}

export function updateShippingAddress(body: AddressSaveRequest): Promise<Address> {
  return httpClient.post(`${families.address}/update`, body, quiet)
}

export function deleteShippingAddress(addressId: string): Promise<unknown> {
  return httpClient.post(`${families.address}/delete`, { addressId }, quiet)
}

export function setDefaultShippingAddress(addressId: string): Promise<unknown> {
  return httpClient.post(`${families.address}/setDefault`, { addressId }, quiet)
}
