import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { onAppHide, onAppShow } from './appLife'
import { kelvWechatMiniapp, openUrl } from './device'
import { setHostSettings } from './settings'

const mapPicker = { amapScriptUrl: '', placeSearchUrl: '', reverseGeocodeUrl: '' }
const heard: string[] = []
onAppHide(() => heard.push('hide'))
onAppShow(() => heard.push('show'))

beforeEach(() => {
  heard.length = 0
  setHostSettings({ mapPicker, outsideApps: `${location.origin}/outside/` })
})
afterEach(() => vi.restoreAllMocks())

test('another app hides this one until its page says "close"', async () => {
  await openUrl('alipays://platformapi/startapp?appId=1&x=2')
  expect(heard).toEqual(['hide'])
  const frame = document.querySelector('iframe')
  expect(new URL(frame?.src ?? '').searchParams.get('url')).toBe('alipays://platformapi/startapp?appId=1&x=2')

  const say = (data: string, source: Window | null | undefined, origin = location.origin) =>
    window.dispatchEvent(new MessageEvent('message', { data, source, origin }))
  say('close', window)
  say('close', frame?.contentWindow, 'https://evil.test')
  expect(heard).toEqual(['hide'])
  say('close', frame?.contentWindow)
  await expect.poll(() => heard).toEqual(['hide', 'show'])
  await expect.poll(() => document.querySelector('iframe')).toBeNull()
})

test('a mini program opens the same way, and says so when it cannot', async () => {
  const launch = { appId: 'wx1', universalLink: '', userName: 'gh_1', path: 'pay?id=2', miniProgramType: 0 } as const
  const open = () =>
    new Promise((resolve) =>
      kelvWechatMiniapp.launchWechatMiniProgram({ ...launch, success: () => resolve('opened'), fail: resolve }),
    )
  expect(await open()).toBe('opened')
  const query = new URL(document.querySelector('iframe')?.src ?? '').searchParams
  expect(Object.fromEntries(query)).toEqual({ userName: 'gh_1', path: 'pay?id=2' })
  document.querySelector<HTMLElement>('.return')?.click()
  await expect.poll(() => heard).toEqual(['hide', 'show'])

  setHostSettings({ mapPicker })
  expect(await open()).toEqual({ errMsg: '' })
  await expect(openUrl('alipays://platformapi/startapp')).rejects.toMatchObject({ errMsg: '' })
})

test('web pages open in a new tab, from this machine where it serves them', async () => {
  const opened = vi.spyOn(window, 'open').mockReturnValue(null)
  setHostSettings({ mapPicker, pageAddresses: { 'https://www.sandbox.test/': 'http://127.0.0.1:9/www/' } })
  await openUrl('https://www.sandbox.test/app.apk')
  expect(opened).toHaveBeenCalledWith('http://127.0.0.1:9/www/app.apk', '_blank', 'noopener,noreferrer')
  expect(heard).toEqual([])
})
