import { buildEnv } from '@/config/buildEnv'
import { systemInfo } from '@/host/system'

/** The setting that holds the code of each phone platform, and the code the backend knows it by. */
export const CLIENT_PLATFORM_TABLE: Record<string, { setting: string; expected: string }> = {
  'app-android': { setting: 'CLIENT_PLATFORM_ANDROID', expected: '2' },
  'app-ios': { setting: 'CLIENT_PLATFORM_IOS', expected: '4' },
}

/**
 * The code of this phone's platform. Fails for an unknown system and for a missing or wrong setting: a request
 * under another platform's code would be priced and routed as if it came from there.
 */
export function resolveClientPlatform(): string {
  const info: { osName?: string; platform?: string } = systemInfo()
  const os = info.osName || info.platform || ''
  const platform = CLIENT_PLATFORM_TABLE[`app-${os.trim().toLowerCase()}`]
  if (!platform) throw new Error(`[client-platform] 不支持的 App 操作系统: ${os || 'unknown'}`)
  const code = (buildEnv.clientPlatformCodes[platform.setting] ?? '').trim()
  if (!code) throw new Error(`[client-platform] 缺少环境变量 ${platform.setting}`)
  if (code !== platform.expected) {
    throw new Error(`[client-platform] ${platform.setting} 必须配置为 ${platform.expected}，当前值为 ${code}`)
  }
  return code
}
