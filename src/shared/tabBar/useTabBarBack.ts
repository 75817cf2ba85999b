import { ref } from 'vue'
import { logFailure } from '@/base/navigation/router'
import type { TabBarEntry } from '@/base/navigation/tabPages'
import { toPagePath } from '@/base/pagePath'
import { readStorage, removeStorage, writeStorage } from '@/base/storage'
import { LAST_TAB_BAR_PATH_KEY, TAB_BAR_ENTRY_KEY } from '@/base/storageKeys'
import { now } from '@/host/clock'
import { back, pages, push, relaunch, replace } from '@/host/pages'

/** How long after the switch the tab page may still take it up, in ms. */
const ENTRY_LIFE = 300_000

/** Whether a tab page shows a back arrow and where it leads: only back to a page that switched here by itself. */
export function useTabBarBack(pagePath: string, allowNavigateBack = false) {
  const showBack = ref(false)
  const backUrl = ref('')
  const backType = ref<TabBarEntry['backType'] | 'switchTab'>('switchTab')

  /** On every show of the page. */
  function consumeTabBarEntry(): void {
    writeStorage(LAST_TAB_BAR_PATH_KEY, toPagePath(pagePath))
    const entry = readStorage<TabBarEntry>(TAB_BAR_ENTRY_KEY)
    removeStorage(TAB_BAR_ENTRY_KEY)
    if (!entry && showBack.value) return // back from a page above: the way it came is still there

    const isMine = entry?.path === pagePath && now() - entry.timestamp < ENTRY_LIFE
    const cameFromPage = isMine && entry.source === 'programmatic'
    const mayGoBack = !isMine && allowNavigateBack && pages().length > 1
    showBack.value = cameFromPage || mayGoBack
    backUrl.value = (cameFromPage && entry.backUrl) || ''
    backType.value = (cameFromPage && entry.backType) || (mayGoBack ? 'navigateBack' : 'switchTab')
  }

  async function leave(): Promise<unknown> {
    const url = backUrl.value
    if (backType.value === 'navigateBack' || !url) return pages().length > 1 ? back() : undefined
    if (backType.value === 'navigateTo') return push({ url })
    if (backType.value === 'redirectTo') return replace({ url }).catch(() => relaunch({ url }))
    return relaunch({ url }).catch(() => push({ url }))
  }

  return { showBack, backUrl, backType, consumeTabBarEntry, handleTabBarBack: () => leave().catch(logFailure('back')) }
}
