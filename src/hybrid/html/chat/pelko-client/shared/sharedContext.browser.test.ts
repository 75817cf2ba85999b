/*
 * Logs two clients in through a real shared worker and a sandbox gateway, and checks that they
 * have one session and that it outlives the page that opened it.
 */
import { expect, it } from 'vitest'
import { connectSandbox } from '../../../../../../sandbox/browser/testing'
import { PelkoClient } from '../PelkoClient'

it('shares a connection in a real worker', async () => {
  const sandbox = await connectSandbox()
  const { token } = (await sandbox.control('buyer.create')) as { token: string }
  const answer = await fetch('https://api.sandbox.test/apis/im/buyer/chat/session', {
    method: 'POST',
    headers: { 'content-type': 'application/json', authorization: `Bearer ${token}` },
    body: '{}',
  })
  const { gatewayUrl, pelkoUserId: userId, token: password } = (await answer.json()).data

  const pages = [0, 1].map(() => new PelkoClient({ wsUrl: gatewayUrl, useSharedContext: true }))
  // One after the other, because a login that overlaps another one is refused.
  for (const { userService } of pages) await userService.login({ userId, password })
  const [first, second] = pages as [PelkoClient, PelkoClient]
  expect(second.driver.stateStore().sessionId).toBe(first.driver.stateStore().sessionId)
  await first.close()
  await expect(second.driver.sendHeartbeat()).resolves.toBeUndefined()
  await second.close()
})
