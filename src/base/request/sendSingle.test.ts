import { expect, it } from 'vitest'
import { memoryStorage, replaceHost } from '@/host/testing'
import { UnansweredError, UnknownEndError } from './request'
import { sendSingle } from './sendSingle'

const UNKNOWN = new UnknownEndError().message
type Fate = 'ok' | 'lost' | 'dropped'
let parcels = 0

/** Sends parcels of one return, one after the other, to a server that takes only the first. */
async function send(tries: [number: string, fate: Fate, canLook: boolean][], present?: string) {
  replaceHost({ storage: memoryStorage({ user_info: { userId: '7' } }) })
  const of = `parcel ${++parcels}`
  const ends: string[] = []
  for (const [number, fate, canLook] of tries) {
    const end = sendSingle({
      of,
      wanted: { number },
      async send() {
        if (fate !== 'dropped' && present) throw new Error('已寄出')
        if (fate !== 'dropped') present = number
        if (fate !== 'ok') throw new UnansweredError('网络连接失败')
      },
      async find() {
        if (!canLook) throw new Error('操作太频繁')
        return present
      },
      holds: (one) => one === number,
    })
    ends.push(
      await end.then(
        ({ isMine }) => (isMine ? 'sent' : `there is ${present}`),
        (failure: Error) => failure.message,
      ),
    )
  }
  return ends
}

it.each<[what: string, tries: [string, Fate, boolean][], present: string | undefined, ends: string[]]>([
  ['sends it', [['SF1', 'ok', false]], undefined, ['sent']],
  ['finds what has arrived without an answer', [['SF1', 'lost', true]], undefined, ['sent']],
  [
    'tells what stands there when the buyer has corrected it',
    [
      ['SF1', 'lost', false],
      ['SF2', 'ok', true],
    ],
    undefined,
    [UNKNOWN, 'there is SF1'],
  ],
  [
    'sends again what never arrived',
    [
      ['SF1', 'dropped', true],
      ['SF2', 'ok', true],
    ],
    undefined,
    ['网络连接失败', 'sent'],
  ],
  [
    'takes a second try for the first one',
    [
      ['SF1', 'lost', false],
      ['SF1', 'ok', true],
    ],
    undefined,
    [UNKNOWN, 'sent'],
  ],
  ["tells of another phone's", [['SF1', 'ok', true]], 'SF0', ['there is SF0']],
  ['knows nothing while it cannot look', [['SF1', 'ok', false]], 'SF0', ['已寄出']],
])('%s', async (_, tries, present, ends) => {
  expect(await send(tries, present)).toEqual(ends)
})
