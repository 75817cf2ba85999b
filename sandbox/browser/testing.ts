import { claimPage } from './page.mjs'

/**
 * For tests in a browser: from here on the platform's https hosts answer from the sandbox behind the test server. All
 * test files share it, so each makes its own buyer and uses no control that reaches the others.
 */
export async function connectSandbox() {
  await claimPage()
  return {
    async control(name: string, args: object = {}): Promise<unknown> {
      const body = JSON.stringify(args)
      const headers = { 'content-type': 'application/json' }
      const answer = await fetch(`/__sandbox/control/${name}`, { method: 'POST', headers, body })
      const result: unknown = await answer.json()
      if (!answer.ok) throw new Error(JSON.stringify(result))
      return result
    },
  }
}
