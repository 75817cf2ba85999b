import { setClipboard } from '@/host/device'
import { toast } from '@/host/ui'

/** True when the text is on the clipboard; the buyer has been told either way. */
export async function copyText(text: string, done = '复制成功'): Promise<boolean> {
  try {
    await setClipboard(text)
    toast({ title: done, icon: 'success' })
    return true
  } catch {
    toast({ title: '复制失败' })
    return false
  }
}
