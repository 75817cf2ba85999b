/*
 * Drives the sandbox through its HTTP calls and checks the rules every family of routes relies on:
 * logins, ids and planned failures. Requests go through `call`, while `control` moves the clock or
 * plans trouble for the calls after it, so the order of steps within a test matters. Buyers come
 * from `newBuyer`, whose token decides on whose behalf a call is made.
 */
import { describe, expect, it } from 'vitest'
import { useSandbox } from './testing'

const { call, control, newBuyer } = useSandbox()
const newAddress = {
  receiverName: '王麦',
  receiverPhone: '13900000000',
  province: '浙江省',
  city: '杭州市',
  district: '西湖区',
  detailAddress: '文三路1号',
}

describe('logins', () => {
  const forVisitors = 'apis/product/V1.0.0/buyer/product-categories/tree'
  const forBuyers = 'apis/user/buyer/profile/context'

  it('asks visitors for a login only where one is needed, and anybody whose login is gone', async () => {
    expect(await call(forVisitors)).toMatchObject({ status: 200, code: '0' })
    expect(await call(forBuyers)).toMatchObject({ status: 401, code: '1002', message: '登录已失效，请重新登录' })

    const { token } = newBuyer()
    expect(await call(forBuyers, { token })).toMatchObject({ status: 200, code: '0' })
    control('clock.advance', { ms: 7 * 24 * 3600 * 1000 })
    expect(await call(forBuyers, { token })).toMatchObject({ status: 401 })
    // Even a route open to visitors refuses a token that no longer belongs to a buyer; only a call
    // with no token counts as a visitor's.
    expect(await call(forVisitors, { token })).toMatchObject({ status: 401 })
    const login = { phone: '13800138000', verifyCode: '123456' }
    // The dead token goes along on purpose: the login paths ignore it, or nobody could get back
    // in.
    expect(await call('apis/buyer/auth/login', { token, body: login })).toMatchObject({ code: '0' })

    control('login.form', { as: 'code' })
    // The same expiry now shows only in the body: status 200 with code 1002.
    expect(await call(forBuyers, { token })).toMatchObject({ status: 200, code: '1002' })
  })

  it('sends one code a minute and lets it run out', async () => {
    const mobile = '13811112222'
    const login = () => call('apis/buyer/auth/login', { body: { phone: mobile, verifyCode: '123456' } })
    const send = () => call('apis/user/sms/code', { body: { mobile, scene: 'BUYER_LOGIN' } })
    expect(await send()).toMatchObject({ code: '0', data: { expireSeconds: 300, cooldownSeconds: 60 } })
    expect(await send()).toMatchObject({ code: '500' })
    // 300,000 ms is exactly the 300 seconds of `expireSeconds`, so the code is already void at
    // that moment; the 60-second cooldown is over too, which lets the next `send` through.
    control('clock.advance', { ms: 300_000 })
    expect(await login()).toMatchObject({ code: '500', message: '验证码错误或已过期' })
    await send()
    expect(await login()).toMatchObject({ code: '0', data: { mobile, userType: 2 } })
  })
})

describe('calls', () => {
  it('keeps ids whole, whether they come as text or as number', async () => {
    const { token } = newBuyer()
    const { data } = await call('apis/user/buyer/address/add', { token, body: newAddress })
    expect(data.addressId).toMatch(/^\d{19}$/)
    // 19 digits lie beyond 2^53, so a trip through Number would change the id.
    expect(String(Number(data.addressId))).not.toBe(data.addressId)
    // Written by hand to leave the digits unquoted and unrounded; the server's parser turns such a
    // big integer back into text.
    const asNumber = { token, body: `{"addressId":${data.addressId}}` }
    expect(await call('apis/user/buyer/address/delete', asNumber)).toMatchObject({ code: '0' })
    expect(await call('apis/user/buyer/address/default', { token })).toMatchObject({ code: '0', data: null })
  })

  it("answers another buyer's id like a missing one, and a missing endpoint with 501", async () => {
    const { data } = await call('apis/user/buyer/address/add', { token: newBuyer().token, body: newAddress })
    const foreign = { token: newBuyer().token, body: { addressId: data.addressId } }
    expect(await call('apis/user/buyer/address/delete', foreign)).toMatchObject({ message: '地址不存在' })
    expect(await call('apis/nobody/serves/this')).toMatchObject({ status: 501 })
  })

  it('fails as planned, as often as planned', async () => {
    const path = 'apis/product/buyer/listing/categories'
    // `match` names no host for the platform's own API. A drop destroys the socket, so `call`
    // rejects instead of getting an answer.
    control('net.fail', { match: `GET ${path}`, as: 'drop', times: 1 })
    await expect(call(path)).rejects.toThrow()
    control('net.fail', { match: `GET ${path}`, as: 502, times: 1 })
    expect(await call(path)).toMatchObject({ status: 502 })
    // No `times` here, hence `net.clear` before the last call.
    control('net.fail', { match: `GET ${path}`, as: 'refuse', text: '太忙了' })
    expect(await call(path)).toMatchObject({ status: 200, code: '500', message: '太忙了' })
    control('net.clear')
    expect(await call(path)).toMatchObject({ code: '0' })
  })
})
