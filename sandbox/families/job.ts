/*
 * Runs the job board: buyers post jobs, a review passes or refuses them, and passed jobs can be
 * put online or taken off. `add` and `update` both end in `review`, which resets the job to
 * waiting and, if `auto` is set, plans its passing. Otherwise the `job.step` control decides. What
 * a caller gets to see depends on `isPublic` and `seenBy`: strangers see jobs that are passed and
 * online, with the phone number masked.
 */
import {
  clock,
  db,
  defineFamily,
  HOUR,
  name,
  named,
  newestFirst,
  newId,
  page,
  Refusal,
  time,
  type Fields,
} from '../kit'
import { jobs as seeds } from '../seed/jobs'

interface Job {
  id: string
  userId: string
  jobTitle: string
  /** 1 full time to 5 internship */
  jobType: number
  salaryMin: number
  salaryMax: number
  /** 1 by month to 4 by piece */
  salaryType: number
  workAddress: string
  hireCount: number
  jobDescription: string
  companyName: string
  companyIntro: string
  contactName: string
  contactPhone: string
  /**
   * Non-zero puts the job online as soon as it passes.
   */
  autoPublish: number
  /** 0 open, 1 passed, 2 refused */
  auditStatus: number
  /**
   * 1 online, 0 offline; going online takes a passed review.
   */
  publishStatus: number
  publishedTime: string
  offlineTime: string
  createdTime: string
  rejectReason: string
}
declare module '../kit' {
  interface Db {
    /**
     * `auto` is the number of seconds after which a review passes by itself; 0 turns that off.
     */
    job: { jobs: Job[]; auto: number }
  }
}

const isPublic = ({ auditStatus, publishStatus }: Job) => auditStatus === 1 && publishStatus === 1
/**
 * 13800138000 becomes 138****8000. A text that is not exactly eleven digits comes back unchanged.
 */
const hidden = (phone: string) => phone.replace(/^(\d{3})\d{4}(\d{4})$/, '$1****$2')
/**
 * The owner gets the stored job, others a copy, so the masking never touches the stored number. A
 * visitor without a login has an undefined id, which equals no owner's.
 */
const seenBy = (buyerId: string | undefined, job: Job) =>
  job.userId === buyerId ? job : { ...job, contactPhone: hidden(job.contactPhone) }

/**
 * A job of somebody else is refused like a missing one.
 */
function own(c: Fields & { buyer: { id: string } }): Job {
  const found = db.job.jobs.find(({ id, userId }) => id === c.text('id') && userId === c.buyer.id)
  if (!found) throw new Refusal('招聘信息不存在')
  return found
}

function publish(job: Job) {
  Object.assign(job, { publishStatus: 1, publishedTime: time() })
}
function pass(job: Job) {
  job.auditStatus = 1
  if (job.autoPublish) publish(job)
}
/**
 * Clears the last outcome and takes the job offline before it waits again.
 */
function review(job: Job) {
  Object.assign(job, { auditStatus: 0, publishStatus: 0, rejectReason: '' })
  // The timer looks at the status again when it fires, so a job refused or passed by hand in the
  // meantime is left alone. The delay is fixed here; a later change of `auto` does not move it.
  if (db.job.auto) clock.at(clock.now() + db.job.auto * 1000, () => job.auditStatus === 0 && pass(job))
}

function fields(c: Fields) {
  const [salaryMin, salaryMax] = [c.number('salaryMin'), c.number('salaryMax')]
  if (!c.text('jobTitle').trim() || !c.text('companyName').trim()) throw new Refusal('请填写完整')
  // Written as a negation so that NaN is refused as well, since each comparison with it is false.
  // Equal bounds are allowed.
  if (!(salaryMin >= 0 && salaryMax >= salaryMin)) throw new Refusal('薪资范围不正确')
  if (!/^1[3-9]\d{9}$/.test(c.text('contactPhone'))) throw new Refusal('请输入正确的手机号')
  // Refuses titles containing the characters for male or female.
  if (/[男女]/.test(c.text('jobTitle'))) throw new Refusal('职位名称含有性别要求，请修改')
  return {
    salaryMin,
    salaryMax,
    jobType: c.number('jobType', 1),
    salaryType: c.number('salaryType', 1),
    hireCount: c.number('hireCount', 1),
    autoPublish: c.number('autoPublish', 1),
    jobTitle: c.text('jobTitle'),
    workAddress: c.text('workAddress'),
    jobDescription: c.text('jobDescription'),
    companyName: c.text('companyName'),
    companyIntro: c.text('companyIntro'),
    contactName: c.text('contactName'),
    contactPhone: c.text('contactPhone'),
  }
}

const J = 'apis/community/buyer/jobs'
const MY = 'apis/community/buyer/my-jobs'

export default defineFamily({
  name: 'job',
  after: ['login'],
  routes: {
    // Open to visitors, so `c.buyer` may be missing. An empty keyword matches every public job.
    [`○ POST ${J}/jobs-public`](c, db) {
      const words = c.text('keyword').trim()
      const found = db.job.jobs.filter(
        (job) => isPublic(job) && [job.jobTitle, job.companyName, job.workAddress].some((text) => text.includes(words)),
      )
      return page(
        c,
        found.map((job) => seenBy(c.buyer?.id, job)),
      )
    },
    [`○ GET ${J}/jobs-detail`](c, db) {
      const job = db.job.jobs.find(({ id }) => id === c.text('id'))
      // Owners can open their own jobs in any state; for others a job that is not public looks
      // deleted.
      if (!job || !(isPublic(job) || job.userId === c.buyer?.id)) throw new Refusal('招聘信息不存在或已删除')
      return seenBy(c.buyer?.id, job)
    },
    [`GET ${MY}/statistics`](c, db) {
      const mine = db.job.jobs.filter(({ userId }) => userId === c.buyer.id)
      // Counts one pair of statuses. A job waiting or refused is offline, because `review` takes
      // it down and publishing needs a passed review, so these routes lead to no pair beyond the
      // four below.
      const count = (audit: number, published: number) =>
        mine.filter(({ auditStatus, publishStatus }) => auditStatus === audit && publishStatus === published).length
      return {
        totalCount: mine.length,
        pendingCount: count(0, 0),
        onlineCount: count(1, 1),
        offlineCount: count(1, 0),
        rejectedCount: count(2, 0),
      }
    },
    [`POST ${MY}/mine`]: (c, db) =>
      page(
        c,
        db.job.jobs.filter(
          ({ userId, auditStatus, publishStatus }) =>
            userId === c.buyer.id &&
            (!c.has('auditStatus') || auditStatus === c.number('auditStatus')) &&
            (!c.has('publishStatus') || publishStatus === c.number('publishStatus')),
        ),
      ),
    [`POST ${MY}/add`](c, db) {
      const states = { auditStatus: 0, publishStatus: 0, publishedTime: '', offlineTime: '', rejectReason: '' }
      // `fields` throws on bad input before the job is put in the list, so a refused request
      // leaves nothing behind.
      const job = { id: newId(), userId: c.buyer.id, createdTime: time(), ...states, ...fields(c) }
      db.job.jobs.unshift(job)
      review(job)
    },
    [`POST ${MY}/update`](c) {
      const job = own(c)
      // Leaves two cases open to editing: a refused job, and a passed one that is offline. An
      // online job has to be taken down first.
      if (job.publishStatus === 1 || job.auditStatus === 0) throw new Refusal('当前招聘不可编辑')
      Object.assign(job, fields(c))
      // Every edit needs a new review, even if the job had passed before.
      review(job)
    },
    [`POST ${MY}/delete`](c, db) {
      const job = own(c)
      db.job.jobs = db.job.jobs.filter((one) => one !== job)
    },
    [`POST ${MY}/publish`](c) {
      const job = own(c)
      // Applies to taking a job down as well as to putting it up.
      if (job.auditStatus !== 1) throw new Refusal('审核通过后才能上架')
      if (c.number('publishStatus') === 1) publish(job)
      else Object.assign(job, { publishStatus: 0, offlineTime: time() })
    },
  },
  controls: {
    /** pass or refuse */
    'job.step { id, step, text? }'(args, db) {
      const job = db.job.jobs.find(({ id }) => id === args.text('id'))
      // The optional chaining also catches an unknown id: undefined is not 0.
      if (job?.auditStatus !== 0) throw new Refusal('the job is not in review')
      if (args.text('step') === 'refuse') {
        Object.assign(job, { auditStatus: 2, rejectReason: args.text('text', '岗位描述不完整') })
      } else pass(job)
    },
  },
  on: {
    'merchant.auto': ({ seconds }, db) => void (db.job.auto = seconds),
  },
  seed(db) {
    // Seeds with a `state` belong to demo and are registered by their two statuses, such as
    // `job.11`; those without one belong to peer and are passed and online.
    const [demo, peer] = [named('demo'), named('peer')]
    db.job = { auto: 0, jobs: [] }
    seeds.forEach(({ state, ...job }, i) => {
      // Spaced nine hours apart: 2, 11, 20 hours ago and so on.
      const at = time(clock.now() - (i * 9 + 2) * HOUR)
      const [auditStatus = 1, publishStatus = 1] = state ?? []
      db.job.jobs.push({
        id: state ? name(`job.${auditStatus}${publishStatus}`, newId()) : newId(),
        userId: state ? demo : peer,
        jobType: 1,
        salaryType: 1,
        hireCount: 1 + (i % 4),
        autoPublish: 1,
        ...job,
        contactName: state ? '张小禾' : '李麦',
        contactPhone: state ? '13800138000' : '13800138002',
        auditStatus,
        publishStatus,
        createdTime: at,
        offlineTime: '',
        publishedTime: publishStatus ? at : '',
        rejectReason: auditStatus === 2 ? '薪资与岗位描述不符，请核实后重新提交' : '',
      })
    })
    db.job.jobs.sort(newestFirst)
    // Runs after the sort, so the name goes to the first of peer's public jobs in the sorted list.
    name('job.public', db.job.jobs.find((job) => isPublic(job) && job.userId === peer)?.id ?? '')
  },
})
