/*
 * Walks through adding an address in a browser, from the empty address book over the map in its
 * iframe to the saved entry. The form is saved twice: first without a house number, which must be
 * asked for, then complete but with the server's answer lost.
 */
import { expect, test } from 'vitest'
import { openRoad } from './road'

test('a buyer in a city without districts adds an address by picking a place on the map and finds it once in the address book, even if the answer is lost', async () => {
  const { page, control, errors } = await openRoad({ buyer: 'new', start: '/pages/user/address' })
  await page.getByText('暂无收货地址').waitFor()
  await page.getByText('新建地址').tap()

  await page.getByLabel('收货人').fill('张小禾')
  // Typed with spaces, as people group the digits; saving must still go through.
  await page.getByLabel('手机号').fill('138 0013 8000')
  await page.getByText('请选择地址位置').tap()
  const map = page.frameLocator('iframe')
  await map.getByPlaceholder('搜索地点').fill('东莞市民')
  await map.getByPlaceholder('搜索地点').press('Enter')
  await map.getByRole('option', { name: '东莞市民中心' }).tap()
  await map.getByText('完成').tap()
  await page.locator('iframe').waitFor({ state: 'detached' }) // it takes taps while it slides away

  await page.getByText('广东省东莞市南城街道').waitFor()
  await page.getByText('保存地址').tap()
  await page.getByText('请输入门牌号').waitFor()
  await page.getByLabel('门牌号').fill('1层')
  // Has to be set before the tap that sends the request.
  control('net.fail', { match: 'POST apis/user/buyer/address/add', as: 'lost' })
  await page.getByText('保存地址').tap()

  // The locator is strict: a second entry with this text would make the wait fail, which proves
  // that the address was added once.
  await page.getByText('广东省东莞市南城街道东莞市民中心1层').waitFor()
  expect(await page.getByRole('radio', { name: '默认地址' }).getAttribute('aria-checked')).toBe('true')
  expect(errors.filter((text) => !text.includes('ERR_'))).toEqual([]) // the browser tells of the lost answer
})
