import { expect, test } from 'vitest'
import { lost, useBackend } from '@/base/request/testing'
import { confirmJobAction } from './jobActions'
import { normalizeRecruitmentJob } from './jobs'

const { backend } = useBackend()

test('an action whose answer was lost is looked for before the owner hears of a failure', async () => {
  let job: { id: string; auditStatus: number; publishStatus: number } | undefined
  job = { id: '9', auditStatus: 1, publishStatus: 1 }
  backend.answers.mine = () => ({ list: job ? [job] : [] })
  const shown = normalizeRecruitmentJob(job)

  backend.answers.publish = lost
  await expect(confirmJobAction(shown, 'offline')).rejects.toThrow()
  backend.answers.publish = ({ data }) => {
    job = { ...shown, ...(data as object) } as typeof job
    return lost()
  }
  expect(await confirmJobAction(shown, 'offline')).toBe('已下架')
  backend.answers.delete = lost
  const { mine } = backend.answers
  backend.answers.mine = () => new Error('操作太频繁')
  await expect(confirmJobAction(shown, 'delete')).rejects.toThrow()
  backend.answers.mine = mine
  backend.answers.delete = () => {
    job = undefined
    return lost()
  }
  expect(await confirmJobAction(shown, 'delete')).toBe('已删除')
})
