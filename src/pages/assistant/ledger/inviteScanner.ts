import { computed, ref } from 'vue'
import {
  isPermissionDenied,
  isPermissionError,
  markPermissionDenied,
  showPermissionSettingsModal,
} from '@/base/permission'
import { toText } from '@/base/values'
import { scanQr } from '@/host/device'
import { decodeText } from '@/host/pages'
import { toast } from '@/host/ui'

function inviteCodeInJson(text: string): string {
  try {
    const { inviteCode, code } = JSON.parse(text) as { inviteCode?: unknown; code?: unknown }
    return toText(inviteCode || code).trim()
  } catch {
    return ''
  }
}

/** Reads the code out of whatever a team's QR code may hold: the code alone, a record, or a link. */
export function readInviteCode(scanned: string): string {
  const text = scanned.trim()
  const [, value] = /(?:^|[?&#])(?:inviteCode|code)=([^&#]+)/i.exec(text) ?? []
  return inviteCodeInJson(text) || (value ? decodeText(value).trim() : text)
}

const reasonOf = (failure: unknown) => toText((failure as { errMsg?: unknown } | undefined)?.errMsg).toLowerCase()

/** Scans a team's invitation. What goes wrong is told here, so the page only waits for a code. */
export function useInviteCodeScanner(onCode: (code: string) => void) {
  /** More than one where the browser doesn't tell that the buyer has closed the first: another tap must open it again. */
  const openScanners = ref(0)

  async function scan(): Promise<void> {
    if (isPermissionDenied('camera')) return showPermissionSettingsModal('camera')
    openScanners.value++
    try {
      const { text } = await scanQr().finally(() => openScanners.value--)
      const code = readInviteCode(text)
      if (code) onCode(code)
      else toast({ title: '未识别到有效邀请码' })
    } catch (failure) {
      if (/cancel/.test(reasonOf(failure))) return
      if (isPermissionError(failure)) {
        markPermissionDenied('camera')
        showPermissionSettingsModal('camera')
      } else if (/camera|相机|摄像头/.test(reasonOf(failure))) toast({ title: '请允许相机权限后重试' })
      else toast({ title: '无法打开扫码，请重试' })
    }
  }

  return { scanning: computed(() => openScanners.value > 0), scan }
}
