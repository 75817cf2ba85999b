import { setClipboard } from '@/host/device'
import { toast } from '@/host/ui'

export async function copyText(text: string, done = '复制成功'): Promise<void> {
  try {
    await setClipboard(text)
    toast({ title: done, icon: 'success' })
  } catch {
    toast({ title: '复制失败' })
  }
}
