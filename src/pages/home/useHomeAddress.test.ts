import { createPinia, setActivePinia } from 'pinia'
import { expect, onTestFinished, test } from 'vitest'
import { memoryStorage, replaceHost } from '@/host/testing'
import { useHomeAddress } from './useHomeAddress'

test('a phone that keeps its place private names the default address, and leads to the others without a word', async () => {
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
    network: { networkType: async () => ({ networkType: 'wifi' }) },
    http: {
      async request({ url }) {
        const address = { addressId: '7', detailAddress: '文三路', houseNumber: '1层', isDefault: 1 }
        return { statusCode: 200, data: { code: 0, data: url.endsWith('/list') ? [address] : address }, header: {} }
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
  expect(home.addressText.value).toBe('定位中...')
  await home.initCurrentAddressFromLocation()
  expect(home.addressText.value).toBe('请选择地址')
  home.chooseAddress()
  await expect.poll(() => said).toEqual(['需要位置权限'])

  await expect.poll(() => home.addressText.value).toBe('文三路 1层')
  home.chooseAddress()
  await new Promise((resolve) => setTimeout(resolve))
  expect(said).toHaveLength(1)
})
