/*
 * Plays one of four deeds in a buyer's address book, drawn by the run's luck. The sandbox's
 * address records are filled first, then a new or changed address goes through `writeForm`, and
 * deleting or making default through `doDeed`. Both get callbacks that read the same records, so
 * the outcome is held against the server and not only the screen.
 */
import { db } from '../../../../sandbox/kit'
import { doDeed } from '../deeds'
import { writeForm, type Form } from '../forms'
import { newHand, type Hand } from '../hand'
import { look, showPlace, tapOn } from '../hurriedPhone'
import type { Story } from '../runChaos'

const A = 'apis/user/buyer/address'
const LOOKS = [`GET ${A}/list`, `GET ${A}/default`, `GET ${A}/getDetail`]

const STREET = '请输入街道、楼宇等'

/** It brings its street, in place of one that was typed before. */
async function choosePlace({ page, story, typed }: Hand): Promise<boolean> {
  // Works in two calls: without a map it taps the prompt, if that still stands there, and answers
  // true; the next call finds the map and picks from it. False means there was neither. Each step
  // on the map gives up quietly after 2 seconds, so a map that fails to load does not end the run.
  const map = page.frameLocator('iframe')
  if (!(await page.locator('iframe').count())) {
    const isMissing = (await look(page)).some((text) => text.includes('请选择地址位置'))
    if (isMissing) await tapOn(page, /请选择地址位置/, 1)
    return isMissing
  }
  typed.delete(STREET)
  const soon = { timeout: 2000 }
  await map
    .getByRole('option')
    .first()
    .click(soon)
    .catch(() => {})
  await map
    .getByText('完成')
    .click(soon)
    .catch(() => {})
  await page
    .locator('iframe')
    .waitFor({ state: 'detached', ...soon })
    .catch(() => {})
  story.push('choose a place on the map')
  return true
}

/** The address book: a new address, or one that is there is changed, deleted or made the default. */
const story: Story = async (day) => {
  const hand = await newHand(day)
  const { buyerId, luck, page } = hand
  await showPlace(page)
  const seeds = db.address.get(db.names.demo ?? '') ?? []
  // Copies with ids of their own, so that the demo buyer's addresses stay as they are: buyer "b7"
  // gets "b70", "b71" and so on.
  const own = seeds.map((one, i) => ({ ...one, addressId: `${buyerId}${i}` }))
  const ways = ['new', 'change', 'delete', 'default'] as const
  const way = luck.pick(ways)
  db.address.set(buyerId, way === 'new' ? [] : own)
  // The second address is the one worked on, so the demo buyer needs at least two, even when the
  // way is "new".
  const [, one] = own
  if (!one) throw new Error('no address')
  const { addressId } = one
  const of = () => db.address.get(buyerId) ?? []

  const form: Form = {
    path: 'pages/user/address-edit',
    calls: [`POST ${A}/add`, `POST ${A}/update`, ...LOOKS],
    fields: {
      请输入收货人姓名: (mark) => `王麦${mark}`,
      请输入手机号: (mark) => `13900139${mark}`,
      [STREET]: (mark) => `文三路${mark}号`,
      '如：A座 1201室': (mark) => `${mark}室`,
    },
    // A new address has no known id, so there every record of the buyer counts; for a change only
    // the chosen one does. The values stand in the order of `fields`.
    records: () =>
      of()
        .filter((address) => way === 'new' || address.addressId === addressId)
        .map((address) => [address.receiverName, address.receiverPhone, address.detailAddress, address.houseNumber]),
    submit: /^保存地址$/,
    done: /保存成功/,
    choose: choosePlace,
  }
  if (way === 'new') return writeForm(hand, form)
  if (way === 'change') return writeForm(hand, { ...form, path: `${form.path}?id=${addressId}`, isChange: true })

  const isDelete = way === 'delete'
  return doDeed(hand, {
    path: 'pages/user/address',
    change: `POST ${A}/${isDelete ? 'delete' : 'setDefault'}`,
    looks: LOOKS,
    row: `article:has-text("${one.receiverName}")`,
    taps: isDelete ? ['删除', '删除'] : ['默认地址'],
    done: isDelete ? /^已删除/ : /^设置成功/,
    doneSign: isDelete ? undefined : '[role="radio"][aria-checked="true"]',
    // Both checks hold on to the very object put into the records above: `includes` compares by
    // identity, and `isDefault` is read from it after the sandbox has changed it.
    isDone: () => (isDelete ? !of().includes(one) : one.isDefault === 1),
  })
}
export default story
