/*
 * Follows one rejected buyer from a second application to approval; each step relies on the state
 * that the previous one left, so the order of calls matters.
 */
import { expect, it } from 'vitest'
import { useSandbox } from '../testing'

const { call, control, logIn, named } = useSandbox()
const path = 'apis/user/buyer/certification'

it('takes a refused application again, with papers that the buyer has handed in', async () => {
  const token = await logIn('13800138002')
  const { data: before } = await call(`${path}/getDetail`, { token })
  expect(before).toMatchObject({ status: 2, rejectReason: expect.stringContaining('国徽面') })

  const submit = (change = {}) => call(`${path}/submit`, { token, body: { ...before, ...change } })
  const foreign = `private/certification/${named('demo')}/1.jpg`
  expect(await submit({ businessLicenseImage: foreign })).toMatchObject({ code: '500' })
  expect(await submit()).toMatchObject({ code: '0', data: { statusDesc: '待审核' } })
  expect(await submit()).toMatchObject({ code: '500' })

  control('certification.step', { id: named('peer'), step: 'pass' })
  // Here 2 is the buyer's own status, approved; in getDetail above, 2 was the application's
  // status, rejected.
  expect(await call(`${path}/getStatus`, { token })).toMatchObject({ data: { status: 2 } })
})
