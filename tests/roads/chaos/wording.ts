import type { Page } from 'playwright'
import { type, type Hand } from './hand'
import { saysFailed } from './hurriedPhone'

interface Wording {
  placeholder: string
  /** He may think better of it after each try. */
  textOf: (version: number) => string
  /** what the app says of a success */
  done: RegExp
  /** what the server has */
  kept: () => string | undefined
}

/** The text that each phone has sent last: what it says then is about that one. */
const lastSent = new WeakMap<Page, string[]>()

/**
 * A text that is sent once and can't be changed then: a review, an application. The server holds what was sent last, or the
 * buyer has been told to look at what stands there.
 */
export function wordingOf(hand: Hand, { placeholder, textOf, done, kept }: Wording) {
  const sent: string[] = []
  let version = 0
  let isTold = false
  let isOpen = true
  const { returns } = hand

  function problem(): string | undefined {
    const [text = '', last = ''] = [kept(), sent[sent.length - 1]]
    const mayBeOlder = isTold || hand.returns > returns // then he has seen in a list that it is there
    if (mayBeOlder ? sent.includes(text) : text === last) return undefined
    return `the server has "${text}", sent were: ${sent.join(', ')}`
  }

  hand.onTold((text, page) => {
    if (!isOpen || page !== hand.page || lastSent.get(page) !== sent) return undefined
    if (saysFailed(text) && kept() === sent[sent.length - 1]) return `"${text}", and the server has "${kept()}"`
    isTold ||= /已提交过.*请核对/.test(text)
    if (!done.test(text)) return undefined
    isOpen = false
    return problem()
  })

  return {
    async write(): Promise<void> {
      if (sent.length > version && hand.luck.chance(0.4)) {
        version++
        hand.typed.delete(placeholder)
      }
      await type(hand, placeholder, textOf(version))
    },
    /** The button was tapped. */
    send(): void {
      sent.push(textOf(version))
      lastSent.set(hand.page, sent)
    },
    problem,
  }
}
