/*
 * Takes a new buyer in WebKit from the login to a paid order and a photo in the shop's chat, and
 * checks there how the back button behaves. The phone object finds things by visible text or by
 * XPath and looks into one frame at a time, so each `intoFrame` has to be undone before the page
 * itself can be used again.
 */
import { fileURLToPath } from 'node:url'
import { expect, onTestFinished, test } from 'vitest'
import { db, named } from '../../sandbox/kit'
import { serveApp, startSandbox } from '../../sandbox/serve'
import { findWebKit } from '../../scripts/webkit.mjs'
import { before, openIphone } from './iphone'

const photo = fileURLToPath(new URL('../../sandbox/media/files/file/invoice.png', import.meta.url))

// Skipped on a machine where no WebKit is found.
test.skipIf(!findWebKit())(
  "in an iPhone's engine a new buyer logs in, picks an address on the map, orders, pays, copies the number and sends the shop a photo",
  async () => {
    const sandbox = await startSandbox()
    // Registered right after the start, so that the sandbox is closed even if a later step fails.
    onTestFinished(() => sandbox.close())
    const served = await serveApp({ sandbox, before })
    onTestFinished(() => served.close())
    const phone = await openIphone()

    await phone.go(`${served.url}pages/product/detail?id=${named('spu.single')}`)
    await phone.tap('立即购买')
    await phone.tap('去登录')
    await phone.tap('//*[@role="checkbox"]')
    await phone.tap('手机号登录')
    await phone.fill('请输入手机号', '13800138001')
    await phone.tap('获取验证码')
    await phone.find('验证码已发送')
    await phone.fill('请输入验证码', '123456')
    await phone.tap('登录')

    await phone.find('登录成功')
    await phone.tap('请选择收货地址')
    await phone.tap('新建地址')
    await phone.fill('收货人', '张小禾')
    await phone.fill('手机号', '13800138001')
    await phone.tap('请选择地址位置')
    await phone.intoFrame()
    // The last character is WebDriver's code for the Enter key, which starts the search.
    await phone.fill('搜索地点', '东莞市民\uE007')
    await phone.tap('东莞市民中心')
    await phone.tap('完成')
    await phone.outOfFrame()
    await phone.find('广东省东莞市南城街道')
    await phone.fill('门牌号', '1层')
    await phone.tap('保存地址')
    // The saved address is read as one text: the area, the place picked on the map and the house
    // number typed by hand.
    await phone.tap('广东省东莞市南城街道东莞市民中心1层')

    await phone.tap('立即购买')
    // Matched by its beginning, since the amount follows.
    await phone.tap('//button[starts-with(normalize-space(), "支付 ¥")]')
    await phone.tap('//button[contains(., "确认支付")]')
    await phone.intoFrame()
    await phone.tap('确认支付')
    await phone.outOfFrame()
    await phone.find('支付成功')
    await phone.tap('查看订单')
    await phone.tap('待接单')
    await phone.tap('复制')
    await phone.find('复制成功')

    await phone.tap('联系商家')
    await phone.intoFrame()
    await phone.find('在这里输入您的消息')
    await phone.choose(photo)
    await phone.find('//*[contains(text(), "已收到您发来的[图片]")]')

    // A Map keeps the order of insertion, so the last value is the order just made.
    const ordered = [...db.order.orders.values()].pop()
    expect(ordered?.receiver).toMatchObject({ city: '东莞市', houseNumber: '1层' })
    expect([...db.order.parts.values()].pop()).toMatchObject({ orderId: ordered?.id, status: 1 })
  },
)

test.skipIf(!findWebKit())("an iPhone's back button closes what is open in a shop that a link has opened", async () => {
  const sandbox = await startSandbox()
  onTestFinished(() => sandbox.close())
  const served = await serveApp({ sandbox, before })
  onTestFinished(() => served.close())
  const phone = await openIphone()

  await phone.go(`${served.url}pages/product/detail?id=${named('spu.single')}`)
  // Gives the path together with whether the login prompt is in sight, so each step back is judged
  // by both.
  const shown = () => phone.run('return [location.pathname, document.body.innerText.includes("登录提示")]')
  await expect.poll(() => phone.run('return history.state')).not.toBeNull() // all that the page adds by itself is there
  await phone.tap('立即购买')
  await phone.find('登录提示')
  await phone.back()
  // The first step back closes the prompt and stays on the product. The second leaves the shop for
  // the blank page it was opened from, whose path reads "blank".
  await expect.poll(shown).toEqual(['/pages/product/detail', false])
  await phone.back()
  await expect.poll(shown).toEqual(['blank', false])
})
