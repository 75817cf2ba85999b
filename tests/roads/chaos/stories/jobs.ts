/*
 * Plays one of two roads: in about three of ten runs the buyer deletes a job of his own, otherwise
 * he fills in and submits a new one. Without a job in the sandbox to copy, it is always the form.
 */
import { db } from '../../../../sandbox/kit'
import { doDeed } from '../deeds'
import { writeForm } from '../forms'
import { newHand } from '../hand'
import type { Story } from '../runChaos'

/** A bakery looks for help, or no longer does. */
const story: Story = async (day) => {
  const J = 'apis/community/buyer/my-jobs'
  const hand = await newHand(day)
  const [seed] = db.job.jobs
  if (seed && day.luck.chance(0.3)) {
    // A copy under the buyer's own id, so the job it was made from stays as it is.
    const job = { ...seed, id: `${hand.buyerId}1`, userId: hand.buyerId }
    db.job.jobs.unshift(job)
    return doDeed(hand, {
      path: 'pages/recruitment/mine',
      change: `POST ${J}/delete`,
      looks: [`POST ${J}/mine`, 'GET apis/community/buyer/jobs/jobs-detail'],
      row: `[data-row="${job.id}"]`,
      taps: ['删除', '确定'],
      done: /^已删除/,
      // Compares the object itself, not its id.
      isDone: () => !db.job.jobs.includes(job),
    })
  }
  return writeForm(hand, {
    path: 'pages/recruitment/publish',
    calls: [`POST ${J}/mine`, `POST ${J}/add`, `POST ${J}/delete`],
    fields: {
      '如:烘焙裱花师傅': (mark) => `裱花师傅${mark}`,
      最低薪资: (mark) => String(3000 + mark),
      最高薪资: (mark) => String(8000 + mark),
      '如:福建省厦门市思明区': (mark) => `杭州市文三路${mark}号`,
      '请填写岗位职责、任职要求、福利待遇等内容': (mark) => `做蛋糕，每天${mark}个`,
      公司名称: () => '早安面包',
      联系人姓名: () => '王麦',
      联系人电话: () => hand.phone,
    },
    // Same order as the fields above, with salaries as text, so that each value can be matched
    // with what was typed.
    records: (buyerId) =>
      db.job.jobs
        .filter(({ userId }) => userId === buyerId)
        .map((job) => [
          job.jobTitle,
          String(job.salaryMin),
          String(job.salaryMax),
          job.workAddress,
          job.jobDescription,
          job.companyName,
          job.contactName,
          job.contactPhone,
        ]),
    submit: /^提交审核$/,
    done: /提交成功/,
  })
}
export default story
