import { goBack, replacePage } from '@/base/navigation/router'
import { pages } from '@/host/pages'
import { DANGER, modal } from '@/host/ui'
import type { JobAction, RecruitmentJob } from './jobs'
import { deleteOwnJob, publishOwnJob } from './ownJobs'

export const MY_JOBS = '/pages/recruitment/mine'

/** The buyer's own list, where he has left it when it lies below. */
export async function backToMyJobs(): Promise<void> {
  const [below] = pages().slice(-2, -1)
  await (below && `/${below.route}` === MY_JOBS ? goBack() : replacePage(MY_JOBS))
}

/** What an owner's action asks before, sends, and says after. "edit" opens the form instead. */
const actions: Partial<Record<JobAction, { question: string; done: string; send: (id: string) => Promise<void> }>> = {
  publish: {
    question: '确认上架该招聘？上架后将立即公开展示。',
    done: '已上架',
    send: (id) => publishOwnJob(id, 1),
  },
  offline: {
    question: '确认下架该招聘？下架后其他用户将无法查看。',
    done: '已下架',
    send: (id) => publishOwnJob(id, 0),
  },
  delete: {
    question: '确认删除该招聘？删除后不可恢复。',
    done: '已删除',
    send: deleteOwnJob,
  },
}

/** Asks first. Undefined: the buyer has declined; else what to say of the action that was carried out. */
export async function confirmJobAction(job: RecruitmentJob, action: JobAction): Promise<string | undefined> {
  const chosen = actions[action]
  if (!chosen) return undefined
  const confirmColor = action === 'delete' ? DANGER : '#4D7FF0'
  const { confirm } = await modal({ title: '操作确认', content: chosen.question, confirmColor })
  if (!confirm) return undefined
  await chosen.send(job.id)
  return chosen.done
}
