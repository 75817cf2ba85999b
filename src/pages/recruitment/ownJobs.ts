import { ref } from 'vue'
import { everyRecord } from '@/base/lists/everyRecord'
import { sendChange } from '@/base/request/sendChange'
import {
  deleteJob,
  fetchMyJobs,
  setJobPublishStatus,
  updateJob,
  type RecruitmentJob,
  type RecruitmentJobForm,
} from './jobs'

/** Grows with what is done to a job after the buyer has left its page or form: his list was loaded too early. */
export const changedLate = ref(0)

/** To the last one: only a whole list tells that a job is not there. */
export const listOwnJobs = (): Promise<RecruitmentJob[]> => everyRecord(fetchMyJobs)

export async function findOwnJob(id: string): Promise<RecruitmentJob | undefined> {
  return (await listOwnJobs()).find((job) => job.id === id)
}

const change = (id: string, to: string, send: () => Promise<void>, isDone: (job?: RecruitmentJob) => boolean) =>
  sendChange({ of: `job ${id}`, to, send, isDone: async () => isDone(await findOwnJob(id)) })

export const deleteOwnJob = (id: string): Promise<void> =>
  change(
    id,
    'deleted',
    () => deleteJob(id),
    (job) => job === undefined,
  )

export const publishOwnJob = (id: string, publishStatus: 0 | 1): Promise<void> =>
  change(
    id,
    `published ${publishStatus}`,
    () => setJobPublishStatus({ id, publishStatus }),
    (job) => job?.publishStatus === publishStatus,
  )

/** `read` puts what is wanted upon the job as it is now. A change that has arrived puts the job into review. */
export const changeOwnJob = (
  id: string,
  wanted: RecruitmentJobForm,
  read: () => Promise<RecruitmentJobForm>,
  holds: (job: RecruitmentJob, sent: RecruitmentJobForm) => boolean,
): Promise<void> =>
  sendChange({
    of: `job ${id}`,
    to: JSON.stringify(wanted),
    read,
    send: (body) => updateJob({ ...body, id }),
    async isDone(body = wanted) {
      const job = await findOwnJob(id)
      return job !== undefined && job.auditStatus === 0 && holds(job, body)
    },
  })
