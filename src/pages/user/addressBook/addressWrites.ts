/*
 * Changes, deletes and makes default an address through `sendChange`, handing it both the request
 * and a check, `isDone`, that asks the server whether the wanted state is already there. So a
 * change can be recognised by its result and not just by its own answer.
 */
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

/** `read` puts what is wanted upon the address as it is now. Answers the address as the server keeps it. */
export async function changeAddress(
  addressId: string,
  wanted: AddressSaveRequest,
  read = async () => wanted,
): Promise<Address> {
  // Filled by whichever comes to know the address: the answer to the update, or the check that
  // finds it in the list.
  let kept: Address | undefined
  await sendChange({
    of: `address ${addressId}`,
    to: JSON.stringify(wanted),
    read,
    send: async (body) => void (kept = await updateShippingAddress({ ...body, addressId })),
    async isDone(body = wanted) {
      const present = await findAddress(addressId)
      if (!present || !isSameAddress(present, body)) return false
      kept = present
      return true
    },
  })
  // another page has sent the same
  return kept ?? { ...wanted, addressId, isDefault: 0, lng: wanted.lng ?? null, lat: wanted.lat ?? null }
}

export const deleteAddress = (addressId: string): Promise<void> =>
  sendChange({
    of: `address ${addressId}`,
    to: 'deleted',
    send: () => deleteShippingAddress(addressId),
    // An address that is no longer in the list counts as deleted, whoever did it.
    isDone: async () => !(await findAddress(addressId)),
  })

/**
 * `of` is the same for all addresses, since they compete for one default.
 */
export const makeDefault = (addressId: string): Promise<void> =>
  sendChange({
    of: 'default address',
    to: addressId,
    send: () => setDefaultShippingAddress(addressId),
    isDone: async () => (await readAsDefault(addressId)) !== undefined,
  })
