/*
 * Visits shops of the sandbox's seed as a buyer or as a visitor, and checks what they show when
 * all goes well, when the login ends and when calls or pictures fail. The tests look up ids by
 * name through the sandbox's control, set a position for the browser context, and then open a
 * shop, so that the page starts with the position known. Failures are ordered for a number of
 * calls before the step that is to meet them.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { logIn } from './phone'
import { openRoad } from './road'

/**
 * Method and path together are what net.fail is given to match, so a refusal meets this call and
 * leaves the shop's other ones alone.
 */
const CONTENT = 'GET apis/cms/buyer/anon/shop/decoration'
const PRODUCTS = 'POST apis/product/V1.0.0/buyer/products/listBySpuIds'

/** Shops are shown for the buyer's place. */
async function stayInHangzhou(page: Page) {
  // The position belongs to the context and not to the page, so it outlasts the page loads that
  // follow.
  await page.context().grantPermissions(['geolocation'])
  await page.context().setGeolocation({ longitude: 120.15, latitude: 30.28 })
}

test('each shop of the seed shows what it has published, or why it shows nothing', async () => {
  const { page, control, errors, open } = await openRoad({ buyer: 'demo' })
  const ids = (await control('names')) as Record<string, string>
  await stayInHangzhou(page)
  // The keys are the ends of seed names, so `full` is looked up as `shop.full`; the texts are what
  // must appear in that shop.
  const shows: Record<string, string[]> = {
    full: ['麦田物语烘焙原料', '满300减20，冷链商品江浙沪次日达', '掌柜推荐', '¥39.80'],
    draft: ['请配置图片', '巧克力精选'],
    old: ['该店铺装修版本已不支持'],
    bare: ['店铺正在装修中'],
    broken: ['加载失败，请稍后重试', '重新加载'],
    lone: ['模具包材，工厂直发'],
    service: ['开店省心，专业的人来做'],
  }
  for (const [shop, texts] of Object.entries(shows)) {
    await open(`/pages/supplier/home?id=${ids[`shop.${shop}`]}`)
    for (const text of texts) await page.getByText(text).first().waitFor()
    // count does not wait, so it has to come after the texts that show the page is ready.
    expect(await page.getByText('联系客服').count()).toBe(1)
  }
  // The loop ends in the shop `service`, as the entries keep their order, and the category page is
  // opened from there.
  await page.getByText('商品分类').tap()
  await page.waitForURL(/supplier\/category\?/)

  await open(`/pages/supplier/home?id=${ids['shop.full']}`)
  await page.getByText('商品分类').tap()
  await page.getByRole('button', { name: '全 部', expanded: false }).tap()
  const fold = page.getByText('点击收起')
  await fold.waitFor()
  await page.goBack() // closes what was opened last
  await fold.waitFor({ state: 'detached' })
  // The address is still that of the categories: going back has closed the fold and not left the
  // page.
  await page.waitForURL(/supplier\/category\?/)
  expect(errors).toEqual([])
})

test('a visitor follows a shop and fills the cart once logged in, each once', async () => {
  const { page, control, open } = await openRoad()
  const ids = (await control('names')) as Record<string, string>
  await stayInHangzhou(page)
  const made = (await control('buyer.create')) as { phone: string; buyerId: string }
  const sent: string[] = []
  page.on('request', (request) => {
    // followShop may stand anywhere in the address, while cart/add has to end it; the flag i lets
    // upper and lower case pass alike.
    if (/followShop|cart\/add$/i.test(request.url())) sent.push(new URL(request.url()).pathname)
  })

  await open(`/pages/supplier/home?id=${ids['shop.full']}`)
  await page.getByText('收藏', { exact: true }).tap()
  await page.getByText('去登录').tap()
  await logIn(page, made.phone)

  await page.waitForURL(/supplier\/home/)
  // Nobody taps 收藏 again after the login: the tap made before it is carried out on return.
  await page.getByText('已收藏', { exact: true }).waitFor()
  await page.getByLabel('加入购物车').first().tap()
  await page.locator('.in-cart').first().waitFor()
  // Comparing the whole list checks the order and also that neither call was sent twice.
  expect(sent.map((path) => path.split('/').slice(-1)[0])).toEqual(['followShop', 'add'])

  // the server ends the login while he is far down: he finds his place again, and in the cart what he tapped
  const products = page.getByTestId('product-waterfall').getByTestId('product-card')
  const more = page.getByTestId('product-waterfall-status')
  await expect
    .poll(async () => {
      // Scrolling to the status line makes the list load more, so this is repeated until the line
      // says that nothing is left.
      await more.scrollIntoViewIfNeeded()
      return more.textContent()
    })
    .toContain('没有更多商品了')
  const held = await products.count()
  expect(held).toBeGreaterThan(20)
  // A locator is resolved anew at each use, so after the login it finds the card in the page as it
  // is then.
  const last = products.filter({ has: page.getByLabel('加入购物车') }).last()
  control('login.revoke', { phone: made.phone })
  await last.getByLabel('加入购物车').tap()
  // The box is measured from the edge of the window, so it is equal later only if the scroll
  // position is too. It is taken after the tap, because a tap may scroll the card into view.
  const before = await last.boundingBox()
  await page.getByRole('button', { name: '重新登录' }).tap()
  await logIn(page, made.phone)
  await page.waitForURL(/supplier\/home/)
  // The product tapped before the login has to reach the cart without another tap.
  await last.locator('.in-cart').waitFor()
  expect([await products.count(), await last.boundingBox()]).toEqual([held, before])
})

test('a failed page can be loaded again, failed products leave the rest standing, and a known shop needs no answer', async () => {
  const { page, control, open } = await openRoad({ buyer: 'demo' })
  const ids = (await control('names')) as Record<string, string>
  await stayInHangzhou(page)
  await open(`/pages/supplier/home?id=${ids['shop.bare']}`)
  await page.waitForFunction(() => localStorage.getItem('current_address')) // a new place loads products anew
  await page.goto('about:blank') // so that nothing it still asks for meets the refusals

  // Each refusal is used up by one call, so the tap on 重新加载 gets a real answer.
  control('net.fail', { match: CONTENT, as: 'refuse', times: 1 })
  control('net.fail', { match: PRODUCTS, as: 'refuse', times: 1 })
  await open(`/pages/supplier/home?id=${ids['shop.full']}`)
  await page.getByText('重新加载').tap()
  await page.getByText('满300减20，冷链商品江浙沪次日达').waitFor()
  await page.getByText('重新加载').first().tap() // lists that are seen together ask together, and fail together
  await page.getByText('¥39.80').first().tap()
  await page.locator('.shop-card').waitFor()
  // From here on both GET and POST calls get no answer, so the shop can only be drawn from what
  // the app already holds.
  for (const match of ['GET', 'POST']) control('net.fail', { match, as: 'hang', times: 99 })
  await page.locator('.shop-card').tap()
  await page.waitForURL(/supplier\/home/)
  // The shop was opened before, so the text may be in the document twice; the last one belongs to
  // the page opened now. One second is enough for something that waits for no server.
  await page.getByText('掌柜推荐').last().waitFor({ timeout: 1000 })
})

test('pictures that do not load leave no torn mark: the placeholder, or the plain ground of a shop', async () => {
  const { page, control, open } = await openRoad({ buyer: 'demo' })
  const ids = (await control('names')) as Record<string, string>
  await stayInHangzhou(page)
  // The route is set on the context and stays through the page loads of the loop.
  await page.context().route(/sandbox\.test\/picture/, (request) => request.abort())
  const places = [
    [`pages/product/detail?id=${ids['spu.single']}`, '.slides img', /placeholders\/image\.png$/],
    [`pages/review/list?spuId=${ids['spu.single']}`, '.strip img', /placeholders\/image\.png$/],
    [`pages/supplier/home?id=${ids['shop.full']}`, '[data-testid="magic-cube-image"]', /^data:/],
  ] as const
  // An image that is complete but has no natural width has failed to load. Those without a src are
  // passed over, as they had nothing to load.
  const torn = () =>
    [...document.images].filter((image) => image.src && image.complete && !image.naturalWidth).map(({ src }) => src)
  for (const [address, selector, shown] of places) {
    await open(address)
    const picture = page.locator(selector).first()
    await picture.scrollIntoViewIfNeeded()
    // The picture is swapped after its load has failed, which takes a moment, so the attribute is
    // polled.
    await expect.poll(() => picture.getAttribute('src')).toMatch(shown)
    await expect.poll(() => page.evaluate(torn)).toEqual([])
  }
})
