import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest'
import { spus } from './families/catalog'
import { startSandbox, type Sandbox } from './server'

let sandbox: Sandbox
beforeAll(async () => {
  sandbox = await startSandbox()
})
beforeEach(() => sandbox.control('reset'))
afterAll(() => sandbox.close())

async function call(method: 'GET' | 'POST', path: string, o: { body?: string | object; token?: string } = {}) {
  const response = await fetch(`http://127.0.0.1:${sandbox.port}/api.sandbox.test/${path}`, {
    method,
    headers: { 'content-type': 'application/json', ...(o.token && { authorization: `Bearer ${o.token}` }) },
    body: typeof o.body === 'object' ? JSON.stringify(o.body) : o.body,
  })
  return { status: response.status, ...(await response.json()) }
}
const newBuyer = () => sandbox.control('buyer.create') as { token: string; phone: string; buyerId: string }
const newAddress = {
  ...{ receiverName: '王麦', receiverPhone: '13900000000', province: '浙江省', city: '杭州市', district: '西湖区' },
  detailAddress: '文三路1号',
}

describe('logins', () => {
  const visitors = 'apis/product/V1.0.0/buyer/product-categories/tree'
  const buyers = 'apis/user/buyer/profile/context'

  it('asks visitors for a login only where one is needed, and anybody whose login is gone', async () => {
    expect(await call('GET', visitors)).toMatchObject({ status: 200, code: '0' })
    expect(await call('GET', buyers)).toMatchObject({ status: 401, code: '1002', message: '登录已失效，请重新登录' })

    const { token } = newBuyer()
    expect(await call('GET', buyers, { token })).toMatchObject({ status: 200, code: '0' })
    sandbox.control('clock.advance', { ms: 7 * 24 * 3600 * 1000 })
    expect(await call('GET', buyers, { token })).toMatchObject({ status: 401 })
    expect(await call('GET', visitors, { token })).toMatchObject({ status: 401 })
    const login = { phone: '13800138000', verifyCode: '123456' }
    expect(await call('POST', 'apis/buyer/auth/login', { token, body: login })).toMatchObject({ code: '0' })

    sandbox.control('login.form', { as: 'code' })
    expect(await call('GET', buyers, { token })).toMatchObject({ status: 200, code: '1002' })
  })

  it('sends one code a minute and lets it run out', async () => {
    const mobile = '13811112222'
    const login = () => call('POST', 'apis/buyer/auth/login', { body: { phone: mobile, verifyCode: '123456' } })
    const send = () => call('POST', 'apis/user/sms/code', { body: { mobile, scene: 'BUYER_LOGIN' } })
    expect(await send()).toMatchObject({ code: '0', data: { expireSeconds: 300, cooldownSeconds: 60 } })
    expect(await send()).toMatchObject({ code: '500' })
    sandbox.control('clock.advance', { ms: 300_000 })
    expect(await login()).toMatchObject({ code: '500', message: '验证码错误或已过期' })
    await send()
    expect(await login()).toMatchObject({ code: '0', data: { mobile, userType: 2 } })
  })
})

describe('calls', () => {
  it('keeps ids whole, whether they come as text or as number', async () => {
    const { token } = newBuyer()
    const { data } = await call('POST', 'apis/user/buyer/address/add', { token, body: newAddress })
    expect(data.addressId).toMatch(/^\d{19}$/)
    expect(String(Number(data.addressId))).not.toBe(data.addressId)
    const asNumber = { token, body: `{"addressId":${data.addressId}}` }
    expect(await call('POST', 'apis/user/buyer/address/delete', asNumber)).toMatchObject({ code: '0' })
    expect(await call('GET', 'apis/user/buyer/address/default', { token })).toMatchObject({ code: '0', data: null })
  })

  it("answers another buyer's id like a missing one, and a missing endpoint with 501", async () => {
    const { data } = await call('POST', 'apis/user/buyer/address/add', { token: newBuyer().token, body: newAddress })
    const foreign = { token: newBuyer().token, body: { addressId: data.addressId } }
    expect(await call('POST', 'apis/user/buyer/address/delete', foreign)).toMatchObject({ message: '地址不存在' })
    expect(await call('GET', 'apis/nobody/serves/this')).toMatchObject({ status: 501 })
  })

  it('fails as planned, as often as planned', async () => {
    const path = 'apis/product/buyer/listing/categories'
    sandbox.control('net.fail', { match: `GET ${path}`, as: 'drop', times: 1 })
    await expect(call('GET', path)).rejects.toThrow()
    sandbox.control('net.fail', { match: `GET ${path}`, as: 502, times: 1 })
    expect(await call('GET', path)).toMatchObject({ status: 502 })
    sandbox.control('net.fail', { match: `GET ${path}`, as: 'refuse', text: '太忙了' })
    expect(await call('GET', path)).toMatchObject({ status: 200, code: '500', message: '太忙了' })
    sandbox.control('net.clear')
    expect(await call('GET', path)).toMatchObject({ code: '0' })
  })
})

it('seeds the catalogue with products that nobody mixes up', async () => {
  expect(new Set(spus().map(({ mainImages }) => mainImages[0])).size).toBe(88)
  const skus = spus().flatMap((spu) => spu.skus)
  expect(skus.filter(({ retailPrice, stockQty }) => !(retailPrice > 0 && stockQty >= 0))).toEqual([])
  const first = { categoryId: '10000', pageSize: 5 }
  const page = (body: object) => call('POST', 'apis/product/V1.0.0/buyer/product-categories/products/page', { body })
  const one = await page(first)
  const two = await page({ ...first, cursor: one.data.nextCursor })
  expect([one.data.list.length, two.data.list.length, two.data.hasMore, two.data.nextCursor]).toEqual([
    5,
    3,
    false,
    null,
  ])
})
