import { quiet } from '@/base/request/request'
import { sendChange } from '@/base/request/sendChange'
import {
  deleteShippingAddress,
  listShippingAddresses,
  setDefaultShippingAddress,
  updateShippingAddress,
  type Address,
  type AddressSaveRequest,
} from '@/shared/address/address'
import { isSameAddress } from './addressForm'
import { readAsDefault } from './defaultAddress'

const findAddress = async (id: string): Promise<Address | undefined> =>
  (await listShippingAddresses(quiet)).find(({ addressId }) => addressId === id)

/** Answers the address as the server keeps it. */
export async function changeAddress(addressId: string, body: AddressSaveRequest): Promise<Address> {
  let kept: Address | undefined
  await sendChange({
    of: `address ${addressId}`,
    to: JSON.stringify(body),
    send: async () => void (kept = await updateShippingAddress({ ...body, addressId })),
    async isDone() {
      kept = await findAddress(addressId)
      return kept !== undefined && isSameAddress(kept, body)
    },
  })
  // another page has sent the same
  return kept ?? { ...body, addressId, isDefault: 0, lng: body.lng ?? null, lat: body.lat ?? null }
}

export const deleteAddress = (addressId: string): Promise<void> =>
  sendChange({
    of: `address ${addressId}`,
    to: 'deleted',
    send: () => deleteShippingAddress(addressId),
    isDone: async () => !(await findAddress(addressId)),
  })

export const makeDefault = (addressId: string): Promise<void> =>
  sendChange({
    of: 'default address',
    to: addressId,
    send: () => setDefaultShippingAddress(addressId),
    isDone: async () => (await readAsDefault(addressId)) !== undefined,
  })
