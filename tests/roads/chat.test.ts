/*
 * Tests the buyer's chat, which runs in an iframe above the app's pages, against the sandbox. Each
 * test opens its own road as the buyer `demo`, acts through the page or the frame, and uses
 * `control` where it needs the shop to speak or the network, chat or login to be disturbed. What
 * the screen shows is compared with `db.chat`, which the helpers read directly, so an answer is
 * awaited on the screen before messages are counted there.
 */
import type { Page } from 'playwright'
import { expect, test } from 'vitest'
import { db, named } from '../../sandbox/kit'
import { logIn } from './phone'
import { openPhone, openRoad } from './road'

/**
 * Looked up anew at each use and strict: two frames at once make it fail, so the tests wait for a
 * closed chat to vanish or ask for nth=1.
 */
const chatOn = (page: Page) => page.frameLocator('iframe')
const conversation = (label: string) => db.chat.conversations.find(({ id }) => id === named(label))
const said = (label: string) => conversation(label)?.messages ?? []
/** Types into the field that has the focus, as a keyboard that keeps the last word underlined. */
async function typeUnderlined(page: Page, text: string): Promise<void> {
  // Needs Chromium, since the composition goes through the DevTools protocol. Nothing commits it,
  // so the next tap or key meets a word still being composed.
  const keyboard = await page.context().newCDPSession(page)
  const [selectionStart, selectionEnd] = [text.length, text.length]
  await keyboard.send('Input.imeSetComposition', { text, selectionStart, selectionEnd })
}
/** By the buyer, as far as the server knows. */
const lastRead = (of = conversation('chat.long')) => of?.read.get(of.members[0] ?? '')?.text

test('a buyer shows the shop a product, a picture and an order, hears back, and finds the chat again', async () => {
  const { page, open, errors, buyer } = await openRoad({ buyer: 'demo' })
  // Has to be registered before `open`, as it takes effect in documents loaded afterwards, the
  // chat's frame included.
  await page.addInitScript(() => {
    const { now } = Date
    Date.now = () => now() + 3_660_000 // his phone's clock is an hour fast: what it signed by it, no storage would take
  })
  const logged: string[] = [] // what a web server would write down
  // A fragment stays in the browser and is no part of the request, so it is cut off; the token may
  // stand there, but in no logged address.
  page.on('request', (request) => logged.push(request.url().replace(/#.*/, '')))
  await open(`pages/product/detail?id=${named('spu.multi')}`)
  await page.getByText('联系商家').click()
  const chat = chatOn(page)
  await chat.getByRole('heading', { name: '麦田物语烘焙原料' }).waitFor()
  const before = said('chat.long').length

  await chat.getByText('发送商品').click()
  await chat.getByText('已收到您发来的[商品]').waitFor()
  await chat.locator('input[type=file]').setInputFiles('sandbox/media/files/file/invoice.png')
  await chat.getByText('已收到您发来的[图片]').waitFor()
  // An image element is there even when its file fails to load; a natural width above zero proves
  // that the picture was decoded.
  await expect
    .poll(() =>
      chat
        .getByAltText('聊天图片')
        .last()
        .evaluate((image: HTMLImageElement) => image.naturalWidth),
    )
    .toBeGreaterThan(0)
  const list = chat.locator('.messages')
  // What is left to scroll: 2000 high, 600 in view and scrolled to 1400 leaves 0.
  const fromEnd = () => list.evaluate((area) => area.scrollHeight - area.clientHeight - area.scrollTop)
  await chat.getByLabel('打开工具').click()
  await expect.poll(fromEnd).toBeLessThan(2) // the newest message stays in sight above the tools
  await chat.getByText('订单', { exact: true }).click()
  await chat.getByRole('dialog').getByText('发送').first().click()
  await chat.getByText('已收到您发来的[订单]').waitFor()
  const field = chat.getByPlaceholder('在这里输入您的消息')
  await field.fill('要10袋，not ')
  await typeUnderlined(page, 'today')
  await chat.getByRole('button', { name: '发送', exact: true }).tap()
  await chat.getByText('您好，消息已收到').waitFor()
  expect(await field.inputValue()).toBe('')
  // Product, picture, order and text, each with the shop's answer: 4 × 2 = 8. The last is
  // therefore an answer, and the buyer's text stands at -2.
  expect(said('chat.long').slice(before)).toHaveLength(8)
  expect(said('chat.long').at(-2)?.text).toBe('要10袋，not today')

  await chat.getByText('查看订单').last().scrollIntoViewIfNeeded()
  const place = await list.evaluate((area) => area.scrollTop)
  await field.fill('明天')
  await chat.getByText('查看订单').last().click()
  await page.getByText('价格明细').waitFor()
  await page.getByText('联系商家', { exact: true }).last().click()
  // The order page opens a second chat above the first. Both show one draft: it arrives here, and
  // what is changed here is found in the first one afterwards.
  const sameField = page.frameLocator('iframe >> nth=1').getByPlaceholder('在这里输入您的消息')
  await expect.poll(() => sameField.inputValue()).toBe('明天')
  await sameField.fill('明天呢？')
  await page.goBack()
  // `list` and `field` need a single frame, so the second must be gone before they are used again.
  await expect.poll(() => page.locator('iframe').count()).toBe(1)
  await page.getByLabel('返回').last().click()
  await expect.poll(() => list.evaluate((area) => area.scrollTop)).toBe(place)
  expect(await field.inputValue()).toBe('明天呢？')
  expect(logged.filter((url) => url.includes(buyer?.token ?? ''))).toEqual([])
  expect(errors).toEqual([])
})

test('an order and an after-sales case open the chat of their shop, ready to be shown', async () => {
  const { page, open, control } = await openRoad({ buyer: 'demo' })
  const chat = chatOn(page)
  await open(`pages/aftersales/detail?aftersaleId=${named('aftersale.7')}`)
  await page.getByText('联系商家', { exact: true }).click()
  await chat.getByText('发送售后订单').click()
  await chat.getByText('已收到您发来的[售后]').waitFor()
  await chat.getByText('售后详情').click()
  await page.getByText('等待商家收货').last().waitFor()

  await open(`pages/order/detail?orderId=${named('order.7')}&subOrderId=${named('order.7.part')}`)
  await page.getByText('联系商家', { exact: true }).click()
  await chat.getByText('发送订单').click()
  await chat.getByText('已收到您发来的[订单]').waitFor()

  // while another page lies on top nothing is read; back in the chat the buyer stands at its end
  await chat.getByText('查看订单').last().click()
  await page.getByText('价格明细').last().waitFor()
  const newest = db.chat.conversations.at(-1)
  await control('chat.say', { conversationId: newest?.id, text: '今天送到' })
  // That something does not happen can't be polled for: the check would pass at once. The second
  // gives a wrong reading time to arrive.
  await page.waitForTimeout(1000)
  expect(lastRead(newest)).not.toBe('今天送到')
  await page.getByLabel('返回').last().click()
  await chat.getByText('今天送到').waitFor()
  await expect.poll(() => lastRead(newest)).toBe('今天送到')
})

test('what is unread stands in the list until it was on the screen', async () => {
  const { page, open, control } = await openRoad({ buyer: 'demo' })
  await open('pages/user/index')
  await page.getByText('消息/会话').click()
  const chat = chatOn(page)
  const row = chat.locator('.row', { hasText: '麦田物语烘焙原料' })
  expect(await row.locator('.unread').textContent()).toContain('2')
  const longText = '货到了，'.repeat(400) // higher than the screen: whoever sees its end has read it
  await control('chat.say', { conversationId: named('chat.long'), text: longText })
  // The badge runs along: 2 at first, 3 with the long text, 4 with the next, and 3 again after the
  // recall, which also brings the earlier text back into the row.
  await expect.poll(() => row.innerText()).toMatch(/货到了，[^]+\s3$/)
  await control('chat.say', { conversationId: named('chat.long'), text: '每箱50元' })
  await expect.poll(() => row.innerText()).toMatch(/每箱50元[^]+\s4$/)
  await control('chat.recall', { conversationId: named('chat.long') })
  await expect.poll(() => row.innerText()).toMatch(/货到了，[^]+\s3$/)

  await row.click()
  await chat.getByText('货到了').waitFor()
  await expect.poll(() => lastRead()).toBe(longText)
  await chat.getByLabel('返回').click()
  await expect.poll(() => row.locator('.unread').count()).toBe(0)
})

test('a buyer who leaves is asked about what is still on its way, and finds the rest when he is back', async () => {
  const { page, open, control } = await openRoad({ buyer: 'demo' })
  // Messages of the browser's own dialogs; within this test the name hides the helper above.
  const said: string[] = []
  // Once somebody listens for dialogs, Playwright leaves them open until they are answered, and
  // the page would hang.
  page.on('dialog', (dialog) => {
    said.push(dialog.message())
    void dialog.accept()
  })
  await open('pages/user/index')
  const chat = chatOn(page)
  const enter = async () => {
    await page.getByText('联系客服').click()
    await chat.getByText('企业认证需要多久').waitFor()
  }
  await enter()
  // Offline comes before the drop; with the network up the chat could reconnect before the message
  // is written.
  await page.context().setOffline(true)
  control('chat.drop')
  await chat.locator('textarea').fill('在吗')
  await chat.locator('textarea').press('Enter')
  await chat.locator('.again').waitFor()
  await page.context().setOffline(false)

  // An answer held back for 60 seconds keeps the upload under way while the buyer tries to leave,
  // first by the back key and then by the button.
  control('net.fail', { match: 'GET apis/basic/buyer/upload/sts-token', as: 'slow', ms: 60_000, times: 1 })
  await chat.locator('input[type=file]').setInputFiles('sandbox/media/files/file/invoice.png')
  await chat.locator('.upload').waitFor()
  await page.goBack()
  await chat.getByText('继续等待').click()
  await chat.getByLabel('返回').click()
  await chat.getByText('仍要离开').click()
  await expect.poll(() => page.locator('iframe').count()).toBe(0)

  const opened = page.waitForEvent('popup')
  // A window opened by script starts with a copy of the opener's sessionStorage, so an unsent
  // message kept there exists twice.
  await page.evaluate(() => void window.open(location.href))
  const double = await opened // with all that the tab has kept
  await double.getByText('联系客服').click()
  await enter()
  await expect.poll(() => said).toEqual(['图片发送失败'])
  const agains = [page, double].map((tab) => chatOn(tab).locator('.again'))
  await Promise.all(agains.map((again) => again.waitFor()))
  // Clicked inside the pages, without Playwright's checks before each click, to bring the two
  // tries close together. One message on the server is the expected outcome.
  await Promise.all(agains.map((again) => again.evaluate((button: HTMLElement) => button.click())))
  for (const again of agains) await expect.poll(() => again.count()).toBe(0)
  await Promise.all([page, double].map((tab) => chatOn(tab).getByText('您好，消息已收到').waitFor()))
  await expect.poll(() => conversation('chat.platform')?.messages.filter(({ text }) => text === '在吗')).toHaveLength(1)
})

test('pictures that were lost with the line are told of when the line is back, and sent by "重试"', async () => {
  const { page, open, control } = await openRoad({ buyer: 'demo' })
  await open(`pages/product/detail?id=${named('spu.multi')}`)
  await page.getByText('联系商家').click()
  const chat = chatOn(page)
  await chat.getByText('请问这单什么时候能到').waitFor()
  const before = said('chat.long').length
  const broken = { name: '1.png', mimeType: 'image/png', buffer: Buffer.from('no picture') }
  await chat.locator('input[type=file]').setInputFiles(broken) // no other try would help
  await chat.getByText('无法读取图片').waitFor()
  await page.context().setOffline(true)
  control('chat.drop')
  await chat.locator('input[type=file]').setInputFiles('sandbox/media/files/file/invoice.png')
  await chat.getByText('聊天服务器连接失败').waitFor()
  await chat.locator('input[type=file]').setInputFiles({ ...broken, buffer: await page.screenshot() })
  await chat.locator('.upload').waitFor({ state: 'detached' })
  await chat.locator('input[type=file]').setInputFiles('sandbox/media/files/file/invoice.png') // he tries that one again
  await chat.locator('.upload').waitFor({ state: 'detached' })
  await page.context().setOffline(false)
  await chat.getByText('图片发送失败').waitFor()
  await chat.getByText('重试', { exact: true }).click()
  await chat.getByText('已收到您发来的[图片]').nth(1).waitFor()
  // Three choices were made offline, but the invoice was one of them twice: two pictures and two
  // answers make 4.
  expect(said('chat.long').slice(before)).toHaveLength(4)
  expect(await chat.getByRole('alert').count()).toBe(0)

  control('chat.pushOut')
  await chat.getByText('聊天已在其他设备上打开').waitFor()
  await chat.getByText('重新连接').click()
  await chat.getByRole('button', { name: '发送商品' }).and(chat.locator(':enabled')).waitFor()
  expect(await chat.getByRole('alert').count()).toBe(0)
})

test('the chat is on the phone that the buyer holds, whatever the network of the other one does', async () => {
  const road = await openRoad({ buyer: 'demo' })
  const { page, open, control, buyer } = road
  if (!buyer) throw new Error('no buyer')
  control('chat.onePhone', { on: true })
  const enter = async (phone: Page) => {
    await phone.getByText('联系客服').click()
    await chatOn(phone).getByText('企业认证需要多久').waitFor()
  }
  const notice = (phone: Page) => chatOn(phone).getByText('聊天已在其他设备上打开')
  await open('pages/user/index')
  await enter(page)
  const other = await openPhone(road, buyer, 'pages/user/index')
  await enter(other)
  await notice(page).waitFor()
  // The network of the first phone goes and returns; this must not win the chat back from the
  // other one.
  await page.context().setOffline(true)
  await page.context().setOffline(false)
  await chatOn(other).locator('textarea').focus()
  await typeUnderlined(other, 'ok')
  await other.keyboard.press('Enter')
  await chatOn(other).getByText('您好，消息已收到').waitFor()
  expect([await notice(page).count(), await notice(other).count()]).toEqual([1, 0])

  await chatOn(page).getByText('重新连接').click()
  await notice(other).waitFor()
  await chatOn(page).getByText('您好，消息已收到').waitFor()
  expect(await notice(page).count()).toBe(0)
})

test('what fails on the way in is offered again, and the back key leads out step by step', async () => {
  const { page, open, control } = await openRoad({ buyer: 'demo' })
  const chat = chatOn(page)
  // Takes the page or the frame, because the two failures show in different places: the missing
  // script in the app, the refused session inside the chat.
  const tryAgain = (where: Page | typeof chat) => where.getByRole('button', { name: '重试' }).click()
  await open('pages/user/index')
  await page.route(/hybrid\/html\/chat\/index.*\.js$/, (route) => route.abort(), { times: 2 }) // ahead, and again
  control('net.fail', { match: 'POST apis/im/buyer/chat/session', as: '500', times: 1 })
  await page.getByText('消息/会话').click()
  await page.getByText('客服加载失败').waitFor()
  await tryAgain(page)
  await chat.getByText('无法打开客服').waitFor()
  await tryAgain(chat)

  // The next request for the conversations takes a second longer, so the orders are asked for
  // while it is under way.
  control('net.fail', { match: 'GET apis/im/buyer/chat/conversations', as: 'slow', ms: 1000, times: 1 })
  await chat.getByText('麦田物语烘焙原料').click()
  await chat.getByLabel('打开工具').click()
  await chat.getByText('订单', { exact: true }).click() // before anybody knows the shop
  await chat.getByRole('dialog').getByText('发送').first().waitFor()
  const steps = [chat.getByRole('dialog'), chat.locator('textarea'), page.locator('iframe')]
  // From the innermost outwards: the dialog, the conversation, the frame. For i = 0 and 1 two
  // quick steps back count as one and the iframe stays; the last single step closes it.
  for (const [i, step] of steps.entries()) {
    await page.waitForTimeout(700) // sooner it would be a double tap
    await page.goBack()
    if (i < 2) await page.goBack() // and that is one step
    await expect.poll(() => step.count()).toBe(0)
    expect(await page.locator('iframe').count()).toBe(i < 2 ? 1 : 0)
  }
})

test('an ended login closes the chat, once', async () => {
  const { page, open, control } = await openRoad({ buyer: 'demo' })
  await open('pages/user/index')
  await page.getByText('联系客服').click()
  await chatOn(page).getByText('企业认证需要多久').waitFor()
  await control('login.expire')
  await page.getByText('登录已失效').first().waitFor()
  await expect.poll(() => page.locator('iframe').count()).toBe(0)
  // The address of the page underneath: had the chat been closed twice, the second step could have
  // left this page as well.
  expect(new URL(page.url()).pathname).toBe('/pages/user/index')
})

test('a login that ends while the buyer looks at a product takes nothing from the chat', async () => {
  const { page, open, control, buyer, url } = await openRoad({ buyer: 'demo' })
  await open(`pages/product/detail?id=${named('spu.multi')}`)
  await page.getByText('联系商家').click()
  const chat = chatOn(page)
  await chat.getByText('发送商品').click()
  await chat.getByText('已收到您发来的[商品]').waitFor()
  const field = chat.getByPlaceholder('在这里输入您的消息')
  await field.fill('今天能到吗？')
  await chat.getByText('去购买').last().click()
  await page.getByText('买家评价').last().waitFor()
  // Requests still under way could otherwise meet the ended login themselves, before the buyer
  // taps anything.
  await page.waitForLoadState('networkidle')
  control('login.expire')
  await page.getByText('加入购物车').last().tap()
  await page.getByText('确认加购').tap()
  await page.getByText('重新登录', { exact: true }).tap()
  await logIn(page, buyer?.phone ?? '')
  await page.waitForURL('**/pages/product/detail?*')
  await page.goBack()
  // The draft typed before the login ended is still in the field, and goes out under the new
  // login.
  await field.press('Enter')
  await chat.getByText('您好，消息已收到').waitFor()

  // a link may bring a stranger's login
  const link = `${url}hybrid/html/chat/index.html#token=${buyer?.token}&scene=platform-support&clientPlatform=2`
  // Opened directly, without the app around it, the chat must not take the login from the
  // fragment.
  await page.goto(link)
  await page.getByText('无法打开客服').waitFor()
  // ... by way of a stranger's page, which the web viewer has to let go where it likes
  await open('pages/agreement/detail')
  await page.evaluate((address) => {
    const frame = document.createElement('iframe')
    // No allow-top-navigation, so the framed chat can't replace the page around it. The attribute
    // is set before the frame is inserted, since it binds what is loaded afterwards.
    frame.setAttribute('sandbox', 'allow-scripts allow-same-origin')
    frame.src = address
    document.body.replaceChildren(frame)
  }, link)
  await chat.getByText('无法打开客服').waitFor()
})

test('a chat opened on a phone that lies on its side leaves the bar its room when the phone stands up', async () => {
  const { page, open } = await openRoad({ buyer: 'demo' })
  const phone = await page.context().newCDPSession(page)
  const turn = async (width: number, height: number, top: number) => {
    await phone.send('Emulation.setSafeAreaInsetsOverride', { insets: { top } })
    await page.setViewportSize({ width, height })
  }
  // Turned before anything is opened, so that the chat starts with an inset of 0 and has to learn
  // of the 47 later.
  await turn(812, 375, 0)
  await open(`pages/product/detail?id=${named('spu.multi')}`)
  await page.getByText('联系商家').click()
  const back = chatOn(page).getByLabel('返回')
  await back.waitFor()
  await turn(375, 812, 47)
  // Measured from the top of the chat's own frame, so the room has to be left inside it; polled,
  // as the new layout takes a moment.
  await expect.poll(() => back.evaluate((button) => button.getBoundingClientRect().top)).toBeGreaterThanOrEqual(47)
})
