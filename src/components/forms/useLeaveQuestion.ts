/*
 * Puts a question between the buyer and the loss of a form, both for the page's own way back,
 * which calls the returned function, and for the system's. Neither asks when the form was sent or
 * holds nothing.
 */
import { goBack } from '@/base/navigation/router'
import type { OwnPage } from '@/base/navigation/useOwnPage'
import { onSystemBack, pages } from '@/host/pages'
import { DANGER, modal } from '@/host/ui'

const unsent = {
  title: '放弃编辑？',
  content: '当前内容尚未提交，确认离开吗？',
  confirmText: '放弃',
  confirmColor: DANGER,
}
const unheard = {
  title: '离开此页？',
  content: '提交结果还没有收到，内容可能已经提交。离开后请先查看，以免重复提交。',
  confirmText: '离开',
}

/** Asks before the way back throws away what was typed. */
export function useLeaveQuestion(o: {
  page: OwnPage
  isDirty: () => boolean
  /** both from `useSubmit` */
  isSent: () => boolean
  /**
   * Picks the wording only; whether to ask at all depends on `isSent` and `isDirty`.
   */
  mayBeSent: () => boolean
  /** the way out where no page lies below */
  leaveAlone?: () => Promise<void>
}) {
  const isAtRisk = () => !o.isSent() && o.isDirty()
  let isAsking = false
  let isLeaving = false

  async function askToLeave(): Promise<void> {
    // A second tap while the question is open must not open another.
    if (isAsking) return
    if (isAtRisk()) {
      isAsking = true
      const { confirm } = await modal({ ...(o.mayBeSent() ? unheard : unsent), ofPage: true })
      isAsking = false
      // The page may have been left or covered while the question stood open; going back now would
      // close a different one.
      if (!confirm || !o.page.isOnTop()) return
    }
    isLeaving = true
    await (pages().length > 1 || !o.leaveAlone ? goBack() : o.leaveAlone())
  }

  onSystemBack(() => {
    if (isLeaving || !isAtRisk()) return false
    void askToLeave()
    return true
  })

  return askToLeave
}
