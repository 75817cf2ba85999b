import { sameAccount } from '@/base/lateAnswers'
import { DroppedError, isSilent } from './droppedError'
import { UnansweredError } from './request'
import { sendChange } from './sendChange'

interface Single<R> {
  /** names the record that can have only one of it */
  of: string
  /** what the buyer wants to stand there */
  wanted: object
  send: () => Promise<unknown>
  /** What stands there; undefined for nothing. Fails where the server can't tell. */
  find: () => Promise<R | undefined>
  /** Whether that is what was wanted: whatever the server keeps of it counts. */
  holds: (present: R) => boolean
}
interface Sent<R> {
  /** false: another one stands there, from an earlier try or another phone, for the caller to tell */
  isMine: boolean
  /** what stands there, where it had to be looked for */
  present?: R
}

/**
 * Sends what a record can have only once, as a purchase has one review. The server refuses a second one, so another try
 * after a lost answer does no harm.
 */
export async function sendSingle<R>({ of, wanted, send, find, holds }: Single<R>): Promise<Sent<R>> {
  const isSameAccount = sameAccount()
  const seen: { present?: R } = {}
  const look = async () => (seen.present = await find())
  const isWanted = () => seen.present !== undefined && holds(seen.present)
  const isDone = async () => {
    await look()
    return isWanted()
  }
  try {
    await sendChange({ of, to: JSON.stringify(wanted), send, isDone })
    return { isMine: true, present: isWanted() ? seen.present : undefined }
  } catch (failure) {
    if (isSilent(failure)) throw failure
    if (!seen.present && !(failure instanceof UnansweredError)) await look().catch(() => {})
    if (!isSameAccount()) throw new DroppedError()
    if (!seen.present) throw failure
    return { isMine: false, present: seen.present }
  }
}
