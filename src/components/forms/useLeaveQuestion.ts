import { goBack } from '@/base/navigation/router'
import type { OwnPage } from '@/base/navigation/useOwnPage'
import { onSystemBack, pages } from '@/host/pages'
import { DANGER, modal } from '@/host/ui'

/** Asks before the way back throws away what was typed. `leaveAlone` is the way out where no page lies below. */
export function useLeaveQuestion(o: { page: OwnPage; isDirty: () => boolean; leaveAlone?: () => Promise<void> }) {
  let isAsking = false
  let isLeaving = false

  async function askToLeave(): Promise<void> {
    if (isAsking) return
    if (o.isDirty()) {
      isAsking = true
      const { confirm } = await modal({
        title: '放弃编辑？',
        content: '当前内容尚未提交，确认离开吗？',
        confirmText: '放弃',
        confirmColor: DANGER,
      })
      isAsking = false
      if (!confirm || !o.page.isOnTop()) return
    }
    isLeaving = true
    await (pages().length > 1 || !o.leaveAlone ? goBack() : o.leaveAlone())
  }

  onSystemBack(() => {
    if (isLeaving || !o.isDirty()) return false
    void askToLeave()
    return true
  })

  return askToLeave
}
