import { spawn } from 'node:child_process'
import { createServer, type AddressInfo } from 'node:net'
import { setTimeout as sleep } from 'node:timers/promises'
import { onTestFinished } from 'vitest'
import { moved, moveDate } from '../../scripts/fixedDay'
import { findWebKit } from '../../scripts/webkit.mjs'

/** Under this name the driver's protocol hands out elements. */
const ELEMENT = 'element-6066-11e4-a52e-4f735466cecf'
type ElementRecord = Record<typeof ELEMENT, string>

/** The driver's own question takes a clipped text for a hidden one. */
const SHOWN = `return [...arguments].reverse().find((one) =>
  one.getClientRects().length && getComputedStyle(one).visibility !== 'hidden')`

const freePort = (): Promise<number> =>
  new Promise((resolve) => {
    const probe = createServer().listen(0, '127.0.0.1', () => {
      const { port } = probe.address() as AddressInfo
      probe.close(() => resolve(port))
    })
  })

/** By its own text, its label or its placeholder; what begins with "/" is an XPath. */
const pathTo = (name: string) =>
  name.startsWith('/')
    ? name
    : `//*[text()[normalize-space()="${name}"] or @aria-label="${name}" or @placeholder="${name}"]`

const fieldNamed = (name: string) =>
  `//*[self::input or self::textarea][@aria-label="${name}" or @placeholder="${name}" or ancestor::label[contains(., "${name}")]]`

/** For `serveApp`: this driver has no scripts of its own to put the page on the day of the tests. */
export const before = `(${moveDate})(${moved})`

/** A browser with an iPhone's engine. Its taps are a mouse's. Ends with the test. */
export async function openIphone() {
  const webkit = findWebKit()
  if (!webkit) throw new Error('no WebKit')
  const port = await freePort()
  const driver = spawn(webkit.screen, ['-a', '-s', '-screen 0 800x1000x24', webkit.driver, `--port=${port}`], {
    detached: true,
    stdio: 'ignore',
    env: { ...process.env, LANG: 'zh_CN.UTF-8', WEBKIT_DISABLE_SANDBOX_THIS_IS_DANGEROUS: '1' }, // else not for root
  })

  async function ask<T>(method: string, path: string, body?: object): Promise<T> {
    const answer = await fetch(`http://127.0.0.1:${port}${path}`, { method, body: body && JSON.stringify(body) })
    const { value } = (await answer.json()) as { value: T & { error?: string; message?: string } }
    if (value?.error) throw new Error(`${value.error}: ${value.message}`)
    return value
  }

  const browserOptions = { binary: webkit.browser, args: ['--automation'] }
  const capabilities = { alwaysMatch: { 'webkitgtk:browserOptions': browserOptions } }
  const start = async (): Promise<string> => {
    for (const end = Date.now() + 20_000; ; await sleep(100)) {
      try {
        return (await ask<{ sessionId: string }>('POST', '/session', { capabilities })).sessionId
      } catch (failure) {
        if (Date.now() > end) throw failure // it takes a moment until it listens
      }
    }
  }
  const session = `/session/${await start()}`
  onTestFinished(async () => {
    await ask('DELETE', session).catch(() => {})
    if (driver.pid) process.kill(-driver.pid)
  })
  const call = <T = null>(method: string, path: string, body?: object) => ask<T>(method, session + path, body)
  await call('POST', '/window/rect', { width: 390, height: 900 })

  const run = <T>(script: string, ...args: unknown[]) => call<T>('POST', '/execute/sync', { script, args })

  /** The last one in sight. */
  async function find(name: string): Promise<string> {
    for (const end = Date.now() + 20_000; ; await sleep(100)) {
      const found = await call<ElementRecord[]>('POST', '/elements', { using: 'xpath', value: pathTo(name) })
      const shown = await run<ElementRecord | null>(SHOWN, ...found)
      if (shown) return shown[ELEMENT]
      if (Date.now() > end) throw new Error(`not in sight: ${name}, but ${await run('return document.body.innerText')}`)
    }
  }

  /** A button's text may lie under the button's own press effect, and the driver refuses to tap through it. */
  const buttonOf = async (id: string) =>
    (await run<ElementRecord>('return arguments[0].closest("button, label") || arguments[0]', { [ELEMENT]: id }))[
      ELEMENT
    ]

  /** What slides in or is drawn anew meanwhile gets another try. */
  async function touch(name: string, act: (id: string) => Promise<unknown>): Promise<void> {
    for (const end = Date.now() + 10_000; ; await sleep(200)) {
      const id = await find(name)
      try {
        await act(id)
        return
      } catch (failure) {
        if (Date.now() > end) throw failure
      }
    }
  }

  return {
    find,
    run,
    go: (url: string) => call('POST', '/url', { url }),
    /** As the browser's own button: it passes over entries that a page has added to the history before a tap. */
    back: () => call('POST', '/back', {}),
    tap: (name: string) => touch(name, async (id) => call('POST', `/element/${await buttonOf(id)}/click`, {})),
    fill: (name: string, text: string) =>
      touch(fieldNamed(name), async (id) => {
        await call('POST', `/element/${id}/click`, {}) // in a frame the driver takes no other field for one to type into
        await call('POST', `/element/${id}/value`, { text })
      }),
    /** For the page's file field, which no buyer sees. */
    async choose(file: string) {
      const field = await call<ElementRecord>('POST', '/element', { using: 'css selector', value: 'input[type=file]' })
      await call('POST', `/element/${field[ELEMENT]}/value`, { text: file })
    },
    intoFrame: async () => call('POST', '/frame', { id: { [ELEMENT]: await find('//iframe') } }),
    outOfFrame: () => call('POST', '/frame', { id: null }),
    screenshot: async () => Buffer.from(await call<string>('GET', '/screenshot'), 'base64'),
  }
}
