/*
 * Checks which platform code is chosen for a phone's system, and the exact text of each failure.
 * Each row replaces the host's system info and the configured codes, and both are put back
 * afterwards.
 */
import { afterEach, expect, test } from 'vitest'
import { buildEnv } from '@/config/buildEnv'
import { replaceHost } from '@/host/testing'
import { resolveClientPlatform } from './clientPlatform'

const { clientPlatformCodes } = buildEnv
let restore = () => {}
afterEach(() => {
  restore()
  buildEnv.clientPlatformCodes = clientPlatformCodes
})

/** The code, or the text that the start fails with. */
function resolve(system: { osName?: string; platform?: string }, codes: Record<string, string> = {}): string {
  // The row's codes are laid over a sound default pair, so a row names only the setting it spoils.
  restore = replaceHost({ system: { systemInfo: () => system as never } })
  buildEnv.clientPlatformCodes = { CLIENT_PLATFORM_ANDROID: '2', CLIENT_PLATFORM_IOS: '4', ...codes }
  try {
    return resolveClientPlatform()
  } catch (failure) {
    return failure instanceof Error ? failure.message : ''
  }
}

// Blanks and capitals don't matter, and an empty osName gives way to platform. A blank setting
// counts as missing. The last row gives Android the code of iOS: it is filled in, but still
// refused.
test.each([
  [{ osName: ' Android ' }, {}, '2'],
  [{ osName: '', platform: 'iOS' }, {}, '4'],
  [{ osName: 'android' }, { CLIENT_PLATFORM_ANDROID: ' 2 ' }, '2'],
  [{ osName: 'harmonyos' }, {}, '[client-platform] 不支持的 App 操作系统: harmonyos'],
  [{}, {}, '[client-platform] 不支持的 App 操作系统: unknown'],
  [{ osName: 'ios' }, { CLIENT_PLATFORM_IOS: ' ' }, '[client-platform] 缺少环境变量 CLIENT_PLATFORM_IOS'],
  [
    { osName: 'android' },
    { CLIENT_PLATFORM_ANDROID: '4' },
    '[client-platform] CLIENT_PLATFORM_ANDROID 必须配置为 2，当前值为 4',
  ],
])('%j with %j is %s', (system, codes, result) => {
  expect(resolve(system, codes)).toBe(result)
})
