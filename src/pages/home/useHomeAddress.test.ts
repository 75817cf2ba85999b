/*
 * Follows the text of the address pill and the permission dialog for a buyer who denied the
 * location before. The fake host collects the dialog titles, so their number tells whether a tap
 * asked for the permission or went straight to the addresses.
 */
import { createPinia, setActivePinia } from 'pinia'
import { expect, onTestFinished, test } from 'vitest'
import { memoryStorage, replaceHost } from '@/host/testing'
import { useUserStore } from '@/shared/account/userStore'
import { readAddress } from '@/shared/address/address'
import { useHomeAddress } from './useHomeAddress'

test('only an address that the products are chosen for is named; a buyer who has one is led to his addresses without a word', async () => {
  const said: string[] = []
  const undo = replaceHost({
    storage: memoryStorage({
      denied_native_permissions: { location: true },
      token: 'mine',
      user_info: { userId: '7', userType: 1 },
    }),
    log: { log: () => {} },
    ui: {
      modal: async ({ title }) => {
        said.push(title)
        return { confirm: true, cancel: false }
      },
    },
    pages: {
      pages: () => [{ route: 'pages/home/index', fullPath: 'pages/home/index', query: {}, title: '' }],
      push: async () => ({ opened: true }),
    },
  })
  onTestFinished(undo)
  setActivePinia(createPinia())
  const home = useHomeAddress({ onChange: () => {}, onLatePlace: () => {} })
  // Read before the location is tried, and again after the try has ended without a place: '定位中...'
  // turns into '请选择地址'.
  const seen = [home.addressText.value]
  await home.initCurrentAddressFromLocation()
  seen.push(home.addressText.value)
  home.chooseAddress()
  await expect.poll(() => said).toEqual(['需要位置权限'])

  // This sets the default address and not the current one, so the pill keeps its text, yet the
  // next tap finds a saved address and needs no dialog.
  useUserStore().setDefaultAddressData(readAddress({ addressId: '7', detailAddress: '文三路', houseNumber: '1层' }))
  expect([...seen, home.addressText.value]).toEqual(['定位中...', '请选择地址', '请选择地址'])
  home.chooseAddress()
  await new Promise((resolve) => setTimeout(resolve))
  expect(said).toHaveLength(1)
})
