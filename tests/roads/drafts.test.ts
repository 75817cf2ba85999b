/*
 * Ends a phone's app in the middle of a half-filled shop form and checks that text and photo come
 * back at the next start. The login and the draft both live in the phone's preferences, which
 * outlast the page, while `page` is replaced by each start.
 */
import { expect, test } from 'vitest'
import { newPhone } from './nativePhone'
import { loggedIn, storedLogin } from './phone'

test('a phone ends the app while a shop photographs its papers: all is there when it opens the form again', async () => {
  const { phone, sandbox } = await newPhone('android')
  for (const { name, value } of storedLogin(await loggedIn(sandbox, 'new'))) phone.preferences.set(name, value)
  phone.rights.photos = 'granted'

  let page = await phone.start()
  // A function, because after the second start it must look into the new page.
  const licence = () => page.getByRole('button', { name: '查看营业执照' }).locator('img')
  const openForm = async () => {
    await page.getByText('我的', { exact: true }).last().tap()
    await page.getByText('成为认证店铺').tap()
    await page.getByLabel('门店名称').waitFor()
  }
  await page.getByText('跳过').tap()
  await page.getByText('需要位置权限').waitFor()
  await page.getByText('取消', { exact: true }).last().tap()
  await openForm()
  await page.getByRole('button', { name: '上传营业执照' }).tap()
  await page.getByText('从相册选择').tap()
  await licence().waitFor()
  await page.getByLabel('门店名称').fill('小禾面包房')
  const kept = () => phone.preferences.get('open_forms')
  // The draft is stored a little after the typing, so the app must not be ended before it is
  // there.
  await expect.poll(kept).toContain('小禾面包房')
  expect(kept()).not.toContain('http') // a link would open the paper to whoever has it

  page = await phone.start()
  await openForm()
  await licence().waitFor()
  expect(await page.getByLabel('门店名称').inputValue()).toBe('小禾面包房')
  // Leaving the form on purpose drops the draft, unlike an app that was ended.
  await page.getByLabel('返回').last().tap()
  await expect.poll(kept).toBeUndefined()
})
