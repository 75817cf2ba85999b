/*
 * Plays one of two stories on the second-hand market. With a chance of 0.3, provided a post
 * exists, it withdraws or deletes one through doDeed; otherwise it fills in a new one through
 * writeForm. What db.market.posts holds in the end is what both are measured by.
 */
import { db } from '../../../../sandbox/kit'
import { doDeed } from '../deeds'
import { writeForm } from '../forms'
import { newHand } from '../hand'
import { showPlace } from '../hurriedPhone'
import type { Story } from '../runChaos'

/** Something second-hand is offered, or taken back. */
const story: Story = async (day) => {
  await showPlace(day.page)
  const M = 'apis/community/buyer/my-market'
  const hand = await newHand(day)
  const [seed] = db.market.posts
  if (seed && day.luck.chance(0.3)) {
    // A copy under the hand's own buyerId, so the seed stays unchanged.
    const post = { ...seed, id: `${hand.buyerId}1`, buyerId: hand.buyerId, status: 2 }
    db.market.posts.unshift(post)
    const isDelete = day.luck.chance(0.5)
    return doDeed(hand, {
      path: 'pages/market/my-publish',
      change: `POST ${M}/${isDelete ? 'delete' : 'status'}`,
      looks: [`GET ${M}/mine`],
      row: `[data-row="${post.id}"]`,
      taps: isDelete ? ['', '删除', '确定'] : ['', '取消发布'],
      done: isDelete ? /^已删除/ : /^已取消发布/,
      // Deleting is recognised by identity: this very object has to be gone from the list;
      // withdrawing turns status 2 into 4.
      isDone: () => (isDelete ? !db.market.posts.includes(post) : post.status === 4),
    })
  }
  return writeForm(hand, {
    path: 'pages/market/publish?type=2',
    calls: [`GET ${M}/mine`, `POST ${M}/add`, `POST ${M}/update`],
    fields: {
      添加标题: (mark) => `二手烤箱${mark}`,
      '说明购买时间、使用情况、瑕疵和转手原因': (mark) => `用了两年，编号${mark}`,
      '0.00': (mark) => String(mark),
      请输入或选择交易地点: (mark) => `文三路${mark}号`,
    },
    records: (buyerId) =>
      db.market.posts
        .filter((post) => post.buyerId === buyerId)
        .map((post) => [post.title, post.description, String(post.salePrice), post.tradeAddress]),
    submit: /^免费发布(（.*）)?$/,
    done: /发布成功/,
  })
}
export default story
