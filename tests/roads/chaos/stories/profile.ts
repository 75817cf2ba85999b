/*
 * Gives a buyer a new nickname through writeForm, with name() to write the one field. That
 * function opens the row's dialog, fills and confirms it, and notes the text in `typed` when the
 * row shows it. Later calls compare the row with that note.
 */
import { buyer } from '../../../../sandbox/families/login'
import { writeForm } from '../forms'
import { inSight, newHand, type Hand } from '../hand'
import { look, tapOn } from '../hurriedPhone'
import type { Story } from '../runChaos'

const P = 'apis/user/buyer/profile'

/** The name has a dialog of its own. */
async function name({ page, typed, story }: Hand, field: string, text: string): Promise<void> {
  const row = inSight(page).getByRole('button', { name: field })
  const shown = await row.innerText({ timeout: 500 }).catch(() => undefined)
  // No row within 500 ms means no verdict; nothing is noted, so another call can try again.
  if (shown === undefined) return
  if (typed.has(field)) {
    if (!shown.includes(text)) throw new Error(`"${text}" was typed, and now there stands "${shown}"`)
    return
  }
  await tapOn(page, new RegExp(`^${field}`), 1)
  const isTyped = await page
    .getByPlaceholder('请输入昵称')
    .fill(text, { timeout: 500 })
    .then(
      () => true,
      () => false,
    )
  if (!isTyped || !(await look(page)).includes('确定')) return
  await tapOn(page, '确定', 1)
  await page.waitForTimeout(60)
  if (!(await row.innerText({ timeout: 500 }).catch(() => '')).includes(text)) return
  typed.set(field, text)
  story.push(`type ${text}`)
}

/** A buyer gives himself another name. */
const story: Story = async (day) =>
  writeForm(await newHand(day), {
    path: 'pages/user/profile',
    calls: [`POST ${P}/update`, `GET ${P}/context`, `GET ${P}/home`],
    fields: { 昵称: (mark) => `早安面包${mark}` },
    write: name,
    isChange: true,
    // One record of one column; an unknown buyer or missing nickname counts as an empty name.
    records: (buyerId) => [[buyer(buyerId)?.nickname ?? '']],
    submit: /^保存$/,
    done: /保存成功/,
  })
export default story
