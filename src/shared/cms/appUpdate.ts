/*
 * Asks the server for a newer app version, offers it in a dialog and hands its address to the
 * system. A check reads the installed version, turns the answer into an offer or null, and keeps
 * it in updateInfo, from which the prompt, the force rule and the download all read. The refs and
 * flags are shared by every caller of useAppUpdate, so a check made in one place is seen in all
 * others. A check has to come before promptUpdate, which does nothing without an offer.
 */
import { computed, ref, shallowRef } from 'vue'
import { oneAtATime } from '@/base/lateAnswers'
import { readStorage, writeStorage } from '@/base/storage'
import { toFiniteNumber } from '@/base/values'
import { now, timeSince } from '@/host/clock'
import { errorMessageOr } from '@/host/error'
import { fetchForTap } from '@/host/fetchedLater'
import { log } from '@/host/log'
import { appVersion, systemInfo } from '@/host/system'
import { modal } from '@/host/ui'
import { fetchAppVersion, type AppVersionInfo } from './cms'

const CHECK_INTERVAL = 6 * 3_600_000
const POSTPONEMENT = 24 * 3_600_000
const SKIPPED_VERSION_KEY = 'app_update_skipped_version'
const SKIPPED_AT_KEY = 'app_update_skipped_at'

const isSupported = (): boolean => ['android', 'ios', 'harmony', 'openharmony'].includes(systemInfo().osName)

// One for the whole app: the start, every return to it and the settings page speak of the same update.
const updateInfo = shallowRef<AppVersionInfo | null>(null)
const installed = shallowRef({ name: '0.0.0', code: 0 })
const checking = ref(false)
const downloading = ref(false)
let isPromptOpen = false
/**
 * Minus infinity makes the first check always due.
 */
let lastCheck = -Infinity

const isForceUpdate = computed(() => {
  const update = updateInfo.value
  const { code } = installed.value
  // A code of 0 means the installed version is unknown, and then nothing is forced. Otherwise the
  // server's flag or a minimum above the installed code is enough: 100 against a minimum of 101 is
  // forced.
  return update !== null && code > 0 && (update.forceUpdate || code < update.minSupportedVersionCode)
})

function readInstalled(): void {
  const { name, code } = appVersion()
  installed.value = { name: name || '0.0.0', code }
}

function toOffer(answer: AppVersionInfo | null): AppVersionInfo | null {
  const { code } = installed.value
  if (!answer || answer.versionCode <= 0) return null
  // An offer need not be newer: a forced 90 is kept for an installed 100.
  const isNeeded = answer.versionCode > code || answer.forceUpdate || code < answer.minSupportedVersionCode
  return isNeeded ? answer : null
}

const askServer = oneAtATime(async (): Promise<AppVersionInfo | null> => {
  checking.value = true
  try {
    const answer = await fetchAppVersion()
    // Set only once an answer is there, so a failed request leaves the old time and the next call
    // asks again. An answer without an offer counts too: null is then kept for six hours.
    lastCheck = now()
    updateInfo.value = toOffer(answer)
    return updateInfo.value
  } finally {
    checking.value = false
  }
})

/** An answer counts for six hours; `force` asks anew. */
async function checkForUpdate(force = false): Promise<AppVersionInfo | null> {
  // While a request runs, the kept answer is passed over and the call goes on to askServer to
  // share the running one.
  if (!checking.value && !force && timeSince(lastCheck) < CHECK_INTERVAL) return updateInfo.value
  if (!isSupported()) return null
  readInstalled()
  return installed.value.code ? askServer() : null
}

/** Whether to offer the update without being asked. */
function shouldAutoOpen(): boolean {
  if (!updateInfo.value) return false
  const isPostponed =
    toFiniteNumber(readStorage(SKIPPED_VERSION_KEY)) === updateInfo.value.versionCode &&
    timeSince(toFiniteNumber(readStorage(SKIPPED_AT_KEY))) < POSTPONEMENT
  return isForceUpdate.value || !isPostponed
}

function skipCurrentUpdate(): void {
  // A forced update cannot be postponed. Only one version is remembered, so postponing 121
  // replaces the note about 120.
  if (!updateInfo.value || isForceUpdate.value) return
  writeStorage(SKIPPED_VERSION_KEY, updateInfo.value.versionCode)
  writeStorage(SKIPPED_AT_KEY, now())
}

/** Hands the download to the system: the app itself downloads and installs nothing. */
async function startUpdate(): Promise<void> {
  if (!updateInfo.value || downloading.value || !isSupported()) return
  const url = updateInfo.value.url.trim()
  // Thrown before the try, so this message reaches the buyer instead of the general one below, and
  // downloading stays false.
  if (!url) throw new Error('更新地址为空')
  downloading.value = true
  try {
    const device = await fetchForTap(() => import('@/host/device')) // the app's start has no use for it
    if (!device) throw new Error('not loaded')
    await device.openUrl(url)
  } catch {
    throw new Error('无法打开更新地址')
  } finally {
    downloading.value = false
  }
}

/** Until the system has taken the address, or the buyer gives up. */
async function update(): Promise<void> {
  for (let isWanted = true; isWanted;) {
    try {
      // The await is needed here: without it a rejection would leave the function past the catch,
      // and no retry would be offered.
      return await startUpdate()
    } catch (failure) {
      log('error', '[AppUpdate] 更新失败:', failure)
      const answer = await modal({
        title: '更新失败',
        content: errorMessageOr(failure, '更新失败，请重试'),
        cancelText: '稍后再试',
        showCancel: !isForceUpdate.value || !updateInfo.value?.url.trim(), // another try needs an address
        confirmText: '重新下载',
      })
      isWanted = answer.confirm
    }
  }
}

async function promptUpdate(): Promise<void> {
  const offer = updateInfo.value
  if (!offer || isPromptOpen) return
  // Set before the first await, so a second call in the same moment finds it and opens no other
  // dialog. It is cleared when the dialog closes or fails, before the download begins.
  isPromptOpen = true
  const answer = await modal({
    title: isForceUpdate.value ? '版本过低，请立即更新' : `发现新版本 v${offer.versionNo}`,
    content: offer.remark || '优化应用体验，修复已知问题。',
    cancelText: '稍后更新',
    showCancel: !isForceUpdate.value,
    confirmText: '立即更新',
  }).finally(() => (isPromptOpen = false))
  if (answer.confirm) await update()
  else if (answer.cancel) skipCurrentUpdate()
}

export function useAppUpdate() {
  // Gives the version name before any check has run; a code of 0 is read again at the next use.
  if (!installed.value.code) readInstalled()
  return {
    currentVersionName: computed(() => installed.value.name),
    updateInfo,
    checking,
    isAppUpdateSupported: isSupported(),
    isForceUpdate,
    checkForUpdate,
    shouldAutoOpen,
    promptUpdate,
    // Prompts even for a postponed version, since shouldAutoOpen is left to the caller. A failed
    // request rejects here.
    async checkAndPromptUpdate(force = false): Promise<AppVersionInfo | null> {
      const offer = await checkForUpdate(force)
      if (offer) await promptUpdate()
      return offer
    },
  }
}
