import { createPinia, setActivePinia } from 'pinia'
import { expect, onTestFinished, test } from 'vitest'
import { memoryStorage, replaceHost } from '@/host/testing'
import { useUserStore } from '@/shared/account/userStore'
import { readAddress } from '@/shared/address/address'
import { useHomeAddress } from './useHomeAddress'

test('a phone that does not find its place names the address where things are sent, as the cart does', async () => {
  const location = { devicePosition: () => Promise.reject(new Error('denied')) }
  onTestFinished(replaceHost({ storage: memoryStorage(), log: { log: () => {} }, location }))
  setActivePinia(createPinia())
  const { addressText, initCurrentAddressFromLocation } = useHomeAddress({ onChange: () => {}, onLatePlace: () => {} })
  const seen = [addressText.value]
  await initCurrentAddressFromLocation()
  seen.push(addressText.value)
  useUserStore().setDefaultAddressData(readAddress({ addressId: '7', detailAddress: '文三路', houseNumber: '1层' }))
  expect([...seen, addressText.value]).toEqual(['定位中...', '请选择地址', '文三路 1层'])
})
