/*
 * Plays the parts of the platform where buyers meet: used goods, jobs, services and recipes. A
 * second buyer lives in a browser context of his own, so that both sides of a sale or a chat run
 * at the same time, while `control` does what a reviewer would do in between. Results are read
 * from the sandbox's database, which runs in this same process, and failures are ordered from the
 * sandbox just before the request they are meant for.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { db, named } from '../../sandbox/kit'
import { logIn, phoneScreen, storedLogin } from './phone'
import { openRoad, type Road } from './road'

/** Posts and services are asked for where the phone is. */
async function allowLocation({ page }: Road): Promise<void> {
  // Both belong to the context, so they hold for its other tabs too, and they must be set before a
  // page asks for the position.
  await page.context().grantPermissions(['geolocation'])
  await page.context().setGeolocation({ latitude: 30.27, longitude: 120.13 })
}

/** The same platform on the phone of somebody else. */
async function otherBuyer({ page, url, control }: Road): Promise<Page> {
  const made = (await control('buyer.create')) as { buyerId: string; phone: string; token: string }
  const login = storedLogin({ id: made.buyerId, phone: made.phone, token: made.token })
  const browser = page.context().browser()
  // Playwright gives null for a context that was started without a browser of its own.
  if (!browser) throw new Error('no browser')
  // A separate context keeps the two logins apart. The stored login is filed under the bare
  // origin, because localStorage belongs to an origin and not to a path, and it is there before
  // the first page loads.
  const context = await browser.newContext({
    ...phoneScreen,
    storageState: { cookies: [], origins: [{ origin: new URL(url).origin, localStorage: login }] },
  })
  // Ties the second phone's life to the first one's, as the tests do not close it themselves.
  page.once('close', () => void context.close())
  return context.newPage()
}

test('a used mixer is sold: three pictures, a review, another buyer, taken down', async () => {
  const road = await openRoad({ buyer: 'demo', start: '/pages/market/index' })
  const { page, control, errors } = road
  await allowLocation(road)
  await page.getByText('发布', { exact: true }).tap()
  await page.getByText('发布闲置').tap()
  // The waiting starts before the tap, or the event could pass unheard. It is not awaited here,
  // since the chooser opens only after the next line.
  const chooser = page.waitForEvent('filechooser')
  await page.getByText('上传图片').tap()
  const picture = { mimeType: 'image/svg+xml', buffer: Buffer.from('<svg xmlns="http://www.w3.org/2000/svg"/>') }
  await (await chooser).setFiles(['1.svg', '2.svg', '3.svg'].map((name) => ({ name, ...picture })))
  // The third picture's label shows that all the files have been taken in.
  await page.getByLabel('查看图片3').waitFor()
  await page.getByPlaceholder('添加标题').fill('二手和面机')
  await page.getByPlaceholder(/^说明购买时间/).fill('用了一年，换大机器转手。')
  await page.getByPlaceholder('0.00').fill('1280')
  await page.getByPlaceholder('输入联系电话').fill('13800138000')
  await page.getByPlaceholder('请输入或选择交易地点').fill('文三路地铁站')
  // a look at the membership on the way costs nothing of it
  await page.getByText('规则', { exact: true }).tap()
  await page.locator('.member-unlock').getByText('免费发布（剩余').tap()
  // a second tap is no second post, and what goes out is what the form shows
  control('net.fail', { match: 'POST apis/community/buyer/my-market/add', as: 'slow', times: 1, ms: 2000 })
  // With the answer held back for two seconds, the second click of the double click falls into the
  // time when the first is still under way.
  await page.locator('.publish .main-button:not(.dimmed)').dblclick()
  // The form is locked while it is being sent, so it cannot be changed into something other than
  // what went out.
  await expect.poll(() => page.getByPlaceholder('0.00').isDisabled()).toBe(true)
  await page.goBack()
  await page.getByText('离开此页？').waitFor()
  await page.getByText('离开此页？').waitFor({ state: 'detached' }) // answered by the success
  await expect.poll(() => db.market.posts.filter(({ title }) => title === '二手和面机').length).toBe(1)
  // New posts stand at the front of the list.
  const post = db.market.posts[0]
  expect([post?.images.length, post?.salePrice, post?.status]).toEqual([3, 1280, 1])

  const other = await otherBuyer(road)
  // Until the review is passed, the other buyer would not find the post.
  await control('market.step', { id: post?.id, step: 'pass' })
  await other.goto(`${road.url}pages/market/index`)
  // each tab is found again where it was left
  const list = other.locator('.post-list:visible')
  await list.locator('.market-post-card').first().waitFor()
  // The cards must be there first, as an empty list has nothing to scroll. `list` is looked up
  // anew at each use and means the list of the tab then in sight, so the later reading is of this
  // same tab after the return.
  await list.evaluate((area) => area.scrollTo(0, 300))
  await other.getByRole('tab', { name: '出售' }).tap()
  await other.getByText('二手和面机').waitFor()
  await other.getByRole('tab', { name: '推荐' }).tap()
  await expect.poll(() => list.evaluate((area) => area.scrollTop)).toBe(300)
  await other.getByRole('tab', { name: '出售' }).tap()
  await other.getByText('二手和面机').tap()
  await other.getByText('1/3').waitFor()

  await road.open('/pages/market/my-publish')
  await page.getByText('二手和面机').tap()
  await page.getByText('取消发布').tap()
  // `post` is the database's own object, so its status can be watched without looking it up again.
  await expect.poll(() => post?.status).toBe(4)
  await other.goto(`${road.url}pages/market/detail?id=${post?.id}`)
  await other.getByText('内容不存在').waitFor()
  expect(errors).toEqual([])
})

test('a post that was sent without an answer stands once, at the price typed after a reload and an ended login', async () => {
  const road = await openRoad({ buyer: 'demo' })
  const { page, control, buyer } = road
  await allowLocation(road)
  // Listened for before the page opens and awaited before the failures are set. Otherwise the
  // page's first look at his posts could use up the single drop that is meant for the check after
  // sending.
  const known = page.waitForResponse('**/my-market/mine*')
  await road.open('/pages/market/publish?type=2')
  await page.getByPlaceholder('添加标题').fill('二手烤箱')
  await page.getByPlaceholder(/^说明购买时间/).fill('用了一年。')
  await page.getByPlaceholder('请输入或选择交易地点').fill('文三路地铁站')
  await known
  // Sending gets no answer, and the question whether the post arrived fails as well, so the app
  // can only say that it does not know.
  control('net.fail', { match: 'POST apis/community/buyer/my-market/add', as: 'lost', times: 1 })
  control('net.fail', { match: 'GET apis/community/buyer/my-market/mine', as: 'drop', times: 1 })
  const publish = page.locator('.main-button:not(.dimmed)')
  await publish.tap()
  await page.getByText('没有收到结果，请检查网络后查看').waitFor()

  await page.reload()
  await publish.waitFor()
  control('login.expire')
  // The price was left empty the first time, so a post with 2600 can only come from the later
  // sending.
  await page.getByPlaceholder('0.00').fill('2600')
  await publish.tap()
  await page.getByText('重新登录', { exact: true }).tap()
  await page.waitForURL('**/pages/login/index?*')
  await logIn(page, buyer?.phone ?? '')
  await page.waitForURL('**/pages/market/publish?*')
  // The login interrupted the sending, so it takes another tap once the form is back.
  await publish.tap()
  await page.getByText('发布成功').waitFor()
  // One comparison checks two things: a second post would make the list longer, and an unchanged
  // first one would carry another price.
  expect(db.market.posts.filter(({ title }) => title === '二手烤箱').map(({ salePrice }) => salePrice)).toEqual([2600])
})

test('a posted job brings an applicant into the chat with the one who posted it', async () => {
  const road = await openRoad({ buyer: 'demo', start: '/pages/recruitment/publish' })
  const { page, control, errors } = road
  const fields = {
    '如:烘焙裱花师傅': '早班面包师',
    最低薪资: '6000',
    最高薪资: '8000',
    请输入招聘人数: '1',
    '如:福建省厦门市思明区': '杭州市西湖区',
    '请填写岗位职责、任职要求、福利待遇等内容': '会开酥，能早起。',
    公司名称: '山月面包店',
    联系人姓名: '陈店长',
    联系人电话: '13800138000',
  }
  // Exact, so that a hint which is part of a longer one cannot match two fields.
  for (const [hint, text] of Object.entries(fields)) await page.getByPlaceholder(hint, { exact: true }).fill(text)

  // the keyboard takes half of the window, and the bar does not cover what is being typed
  await page.setViewportSize({ width: 375, height: 420 })
  // Scrolls the field to the lower edge and asks the browser what lies on top there. With left 16
  // and bottom 420 the point is (36, 410); if the bar covered it, the bar would be found instead
  // of the field.
  const isInSight = () =>
    page.getByPlaceholder('联系人电话').evaluate((field) => {
      field.scrollIntoView({ block: 'end' })
      const { left, bottom } = field.getBoundingClientRect()
      return document.elementFromPoint(left + 20, bottom - 10) === field
    })
  await expect.poll(isInSight).toBe(true)
  await page.setViewportSize(phoneScreen.viewport)

  // The delay leaves time to see the fields locked before the answer comes.
  control('net.fail', { match: 'POST apis/community/buyer/my-jobs/add', as: 'slow', times: 1, ms: 700 })
  await page.getByText('提交审核').tap()
  await expect.poll(() => page.getByPlaceholder('最低薪资').isDisabled()).toBe(true)
  // A function, so that each poll searches the list again.
  const posted = () => db.job.jobs.find(({ jobTitle }) => jobTitle === '早班面包师')
  await expect.poll(posted).toBeTruthy()
  await control('job.step', { id: posted()?.id, step: 'pass' })

  const applicant = await otherBuyer(road)
  await applicant.goto(`${road.url}pages/recruitment/index`)
  await applicant.getByText('早班面包师').tap()
  await applicant.getByText('立即沟通').tap()
  const chat = applicant.frameLocator('iframe')
  await chat.getByPlaceholder('在这里输入您的消息').fill('请问还招人吗？')
  await chat.getByPlaceholder('在这里输入您的消息').press('Enter')
  // The messages are searched as text, so the test does not depend on how a message is built.
  const heard = () => db.chat.conversations.find(({ messages }) => JSON.stringify(messages).includes('请问还招人吗？'))
  await expect.poll(heard).toBeTruthy()
  // The chat has ids of its own, so the poster's is looked up by his buyer id.
  expect(heard()?.members).toContain(db.chat.userIds.get(named('demo')))
  expect(errors).toEqual([])
})

test('a service is found by its category and ordered', async () => {
  const road = await openRoad({ buyer: 'demo' })
  const { page, open, errors } = road
  await allowLocation(road)
  await open('/pages/enablement/index')
  await page.locator('.buyer-product-card').first().tap()
  await page.getByText('立即购买').tap()
  await page.getByRole('button', { name: /^支付 ¥/ }).tap()
  // The confirm button of the payment page appears only once the order has been made.
  await page.getByText(/^确认支付¥/).waitFor()
  expect(errors).toEqual([])
})

test('a recipe is watched, its ingredients go into the cart, its files onto the phone', async () => {
  const { page, errors, open, control } = await openRoad({ buyer: 'demo' })
  // Without `times` these failures last until `net.clear`, so the retry cannot succeed before the
  // test wants it to.
  control('net.fail', { match: 'GET apis/content/buyer/material-category', as: 'drop' })
  control('net.fail', { match: 'POST apis/content/buyer/materials', as: 'drop' })
  await open('/pages/content/list')
  const retry = page.getByRole('button', { name: '重试' })
  await retry.waitFor()
  control('net.clear')
  // The dropped requests have left their errors. The array is emptied in place because the road
  // goes on writing into this same one.
  errors.length = 0
  await retry.tap()
  await page.getByText('饼干', { exact: true }).waitFor() // the categories come with the materials
  await page.getByText('日式生吐司配方').last().tap()
  const video = page.locator('video').first()
  await video.scrollIntoViewIfNeeded()
  await video.evaluate((one: HTMLVideoElement) => one.play())
  // A running clock shows that the video really plays; that `play()` was called would not.
  await expect.poll(() => video.evaluate((one: HTMLVideoElement) => one.currentTime)).toBeGreaterThan(0)

  const inCart = () => db.cart.get(named('demo'))?.length ?? 0
  const before = inCart()
  await page.getByLabel('加入购物车').first().tap()
  await expect.poll(inCart).toBe(before + 1)

  // the second file is gone from the storage: the first one stays, the third one has its own row
  const first = page.waitForEvent('download')
  await page.getByText('下载全部附件').tap()
  expect((await first).suggestedFilename()).toBe('配方说明.pdf')
  // The missing file stops the run with a message, and the third file is then fetched from its own
  // row.
  await page.getByText('附件下载地址已失效，请刷新页面后重试').waitFor()
  const third = page.waitForEvent('download')
  await page.getByText('门店海报.png').tap()
  expect((await third).suggestedFilename()).toBe('门店海报.png')
  await page.getByText('附件下载完成').waitFor()
  // The missing file is expected to leave a 404 and a log line of the download; anything else
  // counts as an error.
  expect(errors.filter((text) => !text.includes('404') && !text.includes('[ContentDownload]'))).toEqual([])
})

test.each([
  ['product', 'pages/product/detail', 'spu.single', '商品不存在'],
  ['post', 'pages/market/detail', 'post.public', '内容不存在'],
  ['job', 'pages/recruitment/detail', 'job.public', '招聘信息不存在或已删除'],
  ['material', 'pages/content/detail', 'material.full', '内容不存在'],
] as const)('a %s is called gone only when it is: any other failure tells itself', async (_, route, name, gone) => {
  const { page, open, control } = await openRoad({ buyer: 'demo' })
  // The match covers the reads of the API as a whole, so one helper serves all four kinds of page.
  // The text is what a refusal tells the user.
  const fail = (as: string) => control('net.fail', { match: 'GET apis', as, text: '操作太频繁' })
  const retry = page.getByRole('button', { name: '重试' })
  // Set before the page opens, so that its first load already fails.
  fail('refuse')
  await open(`${route}?id=${named(name)}`)
  await page.getByText('操作太频繁').waitFor()
  for (const [as, told] of [
    ['502', '服务器繁忙，请稍后重试'],
    ['drop', '请检查网络后重试'],
  ] as const) {
    // The old failure is cleared first, so that just one is in force at each retry.
    control('net.clear')
    fail(as)
    await retry.tap()
    await page.getByText(told).waitFor()
  }
  control('net.clear')
  await retry.tap()
  await retry.waitFor({ state: 'detached' })
  expect(await page.getByText(gone).count()).toBe(0)
  // No record has this id, so now the page has to say that the thing is gone, and it offers no
  // retry, which could not help.
  await open(`${route}?id=1`)
  await page.getByText(gone).waitFor()
  expect(await retry.count()).toBe(0)
})
