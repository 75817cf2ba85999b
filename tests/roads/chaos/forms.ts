import type { Page } from 'playwright'
import { getAllThere, otherHand, type, type Hand } from './hand'
import { look, saysFailed, tapOn } from './hurriedPhone'
import { spoil, type Mishap } from './mishaps'

/**
 * A form that makes something new, on one phone of the buyer or on two at once. He corrects what he has typed between two
 * tries, and may be logged out in the middle. However often it was sent: there is one record for each form, it holds what
 * was sent last, and the app says "done" or "failed" when the server's records do.
 */
export interface Form {
  path: string
  calls: readonly string[]
  /** by placeholder; the number tells the phones and their corrections apart */
  fields: Record<string, (mark: number) => string>
  /** the same texts in the server's records, in the same order */
  records: (buyerId: string) => string[][]
  submit: RegExp
  done: RegExp
  /** for fields of another kind: as `type` does it */
  write?: typeof type
  /** All phones change one record that is there: the last one wins. */
  isChange?: boolean
  /** taps what is chosen and not typed; true as long as there is something */
  choose?: (hand: Hand) => Promise<boolean>
}

interface Writing {
  hand: Hand
  mark: number
  texts: Map<string, string>
  /** what stood in the form at each try */
  sent: string[]
  isDone: boolean
  /** He knows from his list that it is there, perhaps as he had sent it first. */
  isLeft: boolean
  /** turns without the form in sight */
  away: number
}

const MISHAPS: Mishap[] = ['leave the app', 'leave the app', 'log out']

export async function writeForm(first: Hand, form: Form): Promise<string | undefined> {
  const { buyerId, luck, story, url } = first
  const { write = type, isChange = false } = form
  const hands = luck.chance(0.4) ? [first, await otherHand(first)] : [first]
  const contents = () => form.records(buyerId).map((texts) => texts.join(' | '))
  const writings = hands.map((hand, i): Writing => {
    const mark = (i + 1) * 100
    const texts = new Map(Object.entries(form.fields).map(([name, text]) => [name, text(mark)]))
    return { hand, mark, texts, sent: [], isDone: false, isLeft: false, away: 0 }
  })
  const lastOf = ({ sent }: Writing) => sent[sent.length - 1] ?? ''
  const isThere = ({ sent }: Writing) => contents().some((text) => sent.includes(text))

  first.onTold((text: string, page: Page) => {
    const writing = writings.find(({ hand }) => hand.page === page)
    if (!writing || writing.isDone) return undefined
    const last = lastOf(writing)
    if (last && saysFailed(text) && contents().includes(last)) return `"${text}", and the server has ${last}`
    if (!form.done.test(text)) return undefined
    writing.isDone = true
    const mayStand = isChange ? writings.map(lastOf) : [last]
    return contents().some((text) => mayStand.includes(text))
      ? undefined
      : `"${text}", but the server has ${contents().join(', ')}; sent: ${last}`
  })

  async function open({ hand }: Writing): Promise<void> {
    hand.typed.clear()
    await hand.page.goto(url + form.path).catch(() => hand.page.goto(url + form.path))
  }

  /** The form has gone, or the app asks whether to send again: he looks into his list. */
  async function lookThere(writing: Writing): Promise<boolean> {
    await writing.hand.page.waitForTimeout(200) // what is on its way has arrived
    if (isThere(writing)) writing.isLeft = true
    return writing.isLeft
  }

  const turnOf = (writing: Writing) => async (path: string) => {
    const { hand, texts, sent } = writing
    if (!form.path.startsWith(path.slice(1))) {
      if (++writing.away < 8) return
      writing.away = 0
      if (writing.isDone || (await lookThere(writing))) return
      writing.sent = []
      return open(writing)
    }
    writing.away = 0
    const buttons = await look(hand.page)
    if (buttons.includes('继续提交')) {
      await tapOn(hand.page, (await lookThere(writing)) ? '暂不提交' : '继续提交', 1)
      return
    }
    if (await form.choose?.(hand)) return
    if (!buttons.some((text) => form.submit.test(text))) return
    if (sent.length && luck.chance(0.5)) {
      const [name, text] = luck.pick(Object.entries(form.fields)) ?? []
      if (!name || !text) return
      hand.typed.delete(name)
      texts.set(name, text(++writing.mark))
    }
    for (const [name, text] of texts) await write(hand, name, text)
    if (hand.typed.size < texts.size) return
    sent.push([...texts.values()].join(' | '))
    story.push(`${hands.indexOf(hand) ? 'the other phone' : 'the phone'} sends ${sent[sent.length - 1]}`)
    await tapOn(hand.page, form.submit, 1 + luck.upTo(1))
  }

  spoil(first, form.calls)
  for (const writing of writings) await open(writing)
  const isEnded = ({ isDone, isLeft }: Writing) => isDone || isLeft
  const players = writings.map((one) => ({ hand: one.hand, isThere: () => isEnded(one), turn: turnOf(one) }))
  const problem = await getAllThere(players, MISHAPS)
  if (problem) return problem

  const left = contents()
  if (isChange) {
    const sent = writings.flatMap((one) => (one.isLeft ? one.sent : lastOf(one)))
    return left.every((text) => sent.includes(text)) ? undefined : `the server has ${left.join()}, sent: ${sent.join()}`
  }
  for (const { sent, isLeft } of writings) {
    const found = left.findIndex((text) => (isLeft ? sent : sent.slice(-1)).includes(text))
    if (found < 0) return `the server has ${contents().join(', ')}; sent last: ${sent[sent.length - 1]}`
    left.splice(found, 1)
  }
  return left.length ? `the server has too much: ${contents().join(', ')}` : undefined
}
