/*
 * Runs the update check and its dialogs against a host made of plain variables: the clock, the
 * server's answer, the buyer's taps and the stored values. Each test starts the app anew through
 * startApp, changes those variables between calls, and reads the results from the counters and
 * lists that the fake host fills. Since the host's functions read the variables at call time, a
 * new offer or a later hour takes effect without another start.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { hostError } from '@/host/error'
import { memoryStorage } from '@/host/testing'

const HOUR = 3_600_000
let phone: ReturnType<typeof memoryStorage>
let now: number
let offer: Record<string, unknown> | undefined
let requests: number
let opened: string[]
let asked: [title: string, content: string | undefined, hasCancel: boolean | undefined][]
/** what the buyer taps in the next modals, then "cancel" */
let choices: 'confirm'[]

beforeEach(() => {
  phone = memoryStorage()
  now = Date.UTC(2026, 4, 1)
  offer = { versionCode: '120', versionNo: '1.2.0', url: 'https://www.sandbox.test/app.apk' }
  requests = 0
  opened = []
  asked = []
  choices = []
})

/** The update's state lives as long as the app. */
async function startApp(code = 100) {
  // The state lives in module variables, so the modules are loaded afresh. The host has to be
  // replaced through the newly imported testing module, before appUpdate is imported.
  vi.resetModules()
  const { replaceHost } = await import('@/host/testing')
  replaceHost({
    storage: phone,
    clock: { now: () => now },
    log: { log: () => {} },
    network: { networkType: async () => ({ networkType: 'wifi' }) },
    system: { appVersion: () => ({ name: '1.0.0', code }), systemInfo: () => ({ osName: 'android' }) as never },
    device: {
      async openUrl(url) {
        await null // the refusal comes a moment later
        if (url.startsWith('bad')) throw hostError('')
        opened.push(url)
      },
    },
    http: {
      async request() {
        requests++
        if (!offer) throw hostError('request:fail')
        return { statusCode: 200, data: { code: '0', data: offer }, header: {} }
      },
    },
    ui: {
      async modal({ title, content, showCancel }) {
        asked.push([title, content, showCancel])
        // An empty list gives undefined, which counts as cancel; this is what ends the retry loop
        // in update().
        const choice = choices.shift()
        return { confirm: choice === 'confirm', cancel: !choice }
      },
    },
  })
  return (await import('./appUpdate')).useAppUpdate()
}

// An older version is still offered when forced (90 against 100), and so is an equal one below the
// supported minimum (100 against 101). An installed code of 0 means unknown, and then nothing is
// offered.
test.each([
  [100, { versionCode: 101 }, true, false],
  [100, { versionCode: 101, forceUpdate: '1' }, true, true],
  [100, { versionCode: 90, forceUpdate: true }, true, true],
  [100, { versionCode: 100, minSupportedVersionCode: '101' }, true, true],
  [100, { versionCode: 100 }, false, false],
  [100, { forceUpdate: 1 }, false, false],
  [0, { versionCode: 101 }, false, false],
])('version %i with the answer %j', async (installed, answer, isOffered, isForced) => {
  offer = answer
  const { checkForUpdate, isForceUpdate } = await startApp(installed)
  expect([(await checkForUpdate()) !== null, isForceUpdate.value]).toEqual([isOffered, isForced])
})

test('an answer counts for six hours, a failure for nothing, and callers share a running check', async () => {
  const { checkForUpdate } = await startApp()
  const answer = offer
  offer = undefined
  await expect(checkForUpdate()).rejects.toThrow()
  offer = answer
  // Two calls at once cost one request, even though one of them forces. With the failed one
  // before, that makes two.
  await Promise.all([checkForUpdate(), checkForUpdate(true)])
  now += 6 * HOUR - 1
  expect((await checkForUpdate())?.versionCode).toBe(120)
  expect(requests).toBe(2)
  // At exactly six hours the answer no longer counts, so this call asks, and the forced one after
  // it asks again: four in all.
  now += 1
  await checkForUpdate()
  await checkForUpdate(true)
  expect(requests).toBe(4)
})

test('"later" silences this version for a day, and no other', async () => {
  const { checkAndPromptUpdate, checkForUpdate, shouldAutoOpen } = await startApp()
  await checkAndPromptUpdate()
  expect([asked, shouldAutoOpen()]).toEqual([[['发现新版本 v1.2.0', '优化应用体验，修复已知问题。', true]], false])
  now += 24 * HOUR - 1
  expect(shouldAutoOpen()).toBe(false)
  // The stored postponement names version 120, so 121 opens although the day is not over.
  offer = { ...offer, versionCode: 121 }
  await checkForUpdate(true)
  expect(shouldAutoOpen()).toBe(true)
})

test('a forced update leaves no way around it, and says when its address does not open', async () => {
  offer = { ...offer, forceUpdate: 1, remark: '修复支付', url: 'bad' }
  const { checkAndPromptUpdate, promptUpdate, checkForUpdate, shouldAutoOpen } = await startApp()
  // Two confirms cover the offer and one retry; the third dialog finds the list empty and is
  // cancelled, which ends the loop.
  choices = ['confirm', 'confirm']
  await checkAndPromptUpdate()
  expect(asked).toEqual([
    ['版本过低，请立即更新', '修复支付', false],
    ['更新失败', '无法打开更新地址', false],
    ['更新失败', '无法打开更新地址', false],
  ])
  // No postponement was stored, so the forced update would open again.
  expect([shouldAutoOpen(), phone.content.size]).toEqual([true, 0])

  offer = { ...offer, url: ' ' }
  await checkForUpdate(true)
  choices = ['confirm']
  await promptUpdate()
  // splice takes the new dialogs out and leaves the first three, so the next one makes the count
  // four.
  expect(asked.splice(3)).toEqual([
    ['版本过低，请立即更新', '修复支付', false],
    ['更新失败', '更新地址为空', true], // no try can help
  ])

  offer = { ...offer, url: 'https://www.sandbox.test/app.apk' }
  await checkForUpdate(true)
  choices = ['confirm']
  // The second call returns at once because the first has already marked the prompt as open.
  await Promise.all([promptUpdate(), promptUpdate()])
  expect([opened, asked.length]).toEqual([['https://www.sandbox.test/app.apk'], 4])
})
