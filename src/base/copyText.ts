import { setClipboard } from '@/host/device'
import { toast } from '@/host/ui'

export async function copyText(text: string): Promise<void> {
  try {
    await setClipboard(text)
    toast({ title: '复制成功', icon: 'success' })
  } catch {
    toast({ title: '复制失败' })
  }
}
