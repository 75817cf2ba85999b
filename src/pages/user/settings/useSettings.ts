/*
 * Backs a settings screen with reactive state and the handlers for its entries. The shown cache
 * size is read once at set-up and again after the cache has been cleared. Clearing and logging out
 * ask for confirmation first, and the update state decides both the version text and what a tap on
 * it does. Logging out tells the server first and then ends the local session through useAuth.
 */
import { computed, ref } from 'vue'
import { waitBriefly } from '@/base/lateAnswers'
import { isHandledAuthError } from '@/base/login/authError'
import { clearSession } from '@/base/login/clearSession'
import { openPage } from '@/base/navigation/router'
import { log } from '@/host/log'
import { usedKB } from '@/host/storage'
import { modal, toast } from '@/host/ui'
import { requestLogout } from '@/shared/account/auth'
import { useAuth } from '@/shared/account/useAuth'
import { useAppUpdate } from '@/shared/cms/appUpdate'
import { AGREEMENT_CODES } from '@/shared/cms/cms'
import { useAgreement } from '@/shared/cms/useAgreement'
import { clearAppCache } from './appCache'

/** In the largest unit that gives a number below 1024. */
export function formatStorageSize(kilobytes: number): string {
  const bytes = kilobytes * 1024
  // Written as a negation so that NaN ends here too, not just negative numbers.
  if (!(bytes >= 0)) return '0 B'
  const units = ['B', 'KB', 'MB', 'GB', 'TB']
  // Ten bits make one unit: 1536 KB is 1572864 bytes, log2 is about 20.58, so power is 2 and the
  // result "1.50 MB". Below one byte the logarithm would be negative, or -Infinity for 0, and
  // would index no unit. The upper bound keeps huge sizes in TB.
  const power = bytes < 1 ? 0 : Math.min(units.length - 1, Math.floor(Math.log2(bytes) / 10))
  const size = bytes / 1024 ** power
  return `${power ? size.toFixed(2) : size} ${units[power]}`
}

function readCacheSize(): string {
  try {
    return formatStorageSize(usedKB())
  } catch {
    return '0 KB'
  }
}

export function useSettings() {
  const { isLoggedIn, logout } = useAuth()
  const { openAgreement } = useAgreement()
  const update = useAppUpdate()
  const cacheSize = ref(readCacheSize())
  const isLoggingOut = ref(false)

  return {
    isLoggedIn,
    cacheSize,
    isLoggingOut,
    isAppUpdateSupported: update.isAppUpdateSupported,
    hasUpdate: computed(() => update.updateInfo.value !== null),
    versionText: computed(() => {
      if (update.isForceUpdate.value) return '必须更新'
      return update.updateInfo.value ? '有新版本' : `v${update.currentVersionName.value}`
    }),

    async handleClearCache(): Promise<void> {
      const { confirm } = await modal({ title: '清除缓存', content: '将清除临时数据，不影响登录状态和个人信息' })
      if (!confirm) return
      try {
        clearAppCache()
        cacheSize.value = readCacheSize()
        toast({ title: '缓存已清除', icon: 'success' })
      } catch (failure) {
        log('error', '[useSettings] 清除缓存失败:', failure)
        toast({ title: '清除失败' })
      }
    },

    async handleVersionCheck(): Promise<void> {
      if (update.checking.value) return
      // An update that is already known goes straight to the prompt, without another check.
      if (update.updateInfo.value) return update.promptUpdate()
      try {
        if (!(await update.checkAndPromptUpdate(true))) toast({ title: '当前已是最新版本' })
      } catch (failure) {
        log('warn', '[useSettings] 版本检查失败:', failure)
        toast({ title: '版本检查失败，请稍后重试' })
      }
    },

    handleAbout: () => modal({ title: '关于我们', content: '酥禾仓 - 专业烘焙原料采购平台', showCancel: false }),
    handleUserAgreement: () => openAgreement(AGREEMENT_CODES.USER_SERVICE),
    handlePrivacyPolicy: () => openAgreement(AGREEMENT_CODES.PRIVACY),
    openCancellation: () => openPage('/pages/user/account-cancellation'),

    async handleLogout(): Promise<void> {
      if (isLoggingOut.value) return
      const { confirm } = await modal({ title: '提示', content: '确定退出登录吗？' })
      // Asked again because the flag is set after the dialog: two quick taps can both get past the
      // first test and open two dialogs.
      if (!confirm || isLoggingOut.value) return
      isLoggingOut.value = true
      try {
        // The server is told while the session still exists; logout() below ends it. Apart from
        // the handled login error, a failure here is logged and the local logout still follows.
        await waitBriefly(requestLogout())
      } catch (failure) {
        if (isHandledAuthError(failure)) {
          clearSession('logout') // it had ended already, and he is being told; but nothing is to wait for his return
          return
        }
        log('error', '[useSettings] 后端退出登录失败:', failure)
      } finally {
        // Runs on the early return as well, so the flag can't stay set.
        isLoggingOut.value = false
      }
      logout()
    },
  }
}
