import { renewPageInSight } from '@/base/navigation/renewal'
import { sleep } from '@/base/values'
import { after, steadyNow } from '@/host/clock'
import { saysNotThere } from './notThere'
import { RefusedError, UnansweredError } from './request'
import { requestConfig } from './requestConfig'

/**
 * A large platform answers questions from copies of its records, which are up to some seconds behind
 * (`requestConfig.mostBehind`). What they don't show may have been made by then, and what they show may be gone.
 */

/** ms between two looks; later ones come each second */
const PAUSES = [300, 500, 700]

/** Where so many looks fail, nobody waits for the next one. */
const MOST_FAILURES = 3

let endOfOldness = () => {}

/** What a page reads now may come from a copy that doesn't know yet what has just happened. */
export function ageEveryPage(): void {
  endOfOldness()
  if (!requestConfig.mostBehind) return
  endOfOldness = after(requestConfig.mostBehind, renewPageInSight)
}

/**
 * Looks until it sees what it looks for, or until all copies know what was sent `passed` ms ago. Answers the last look. It
 * fails with the first look that fails.
 */
export async function lookInTime<T>(look: () => Promise<T>, isSeen: (seen: T) => boolean, passed = 0): Promise<T> {
  const from = steadyNow() - Math.max(0, passed) // a phone may have set its clock back meanwhile
  for (let looks = 0; ; looks++) {
    const left = requestConfig.mostBehind - (steadyNow() - from)
    const seen = await look()
    if (isSeen(seen) || left <= 0) return seen
    ageEveryPage()
    await sleep(Math.min(left, PAUSES[looks] ?? 1000))
  }
}

/** For a record that was made just now: "not there" is "not yet". */
export async function readInTime<T>(read: () => Promise<T>): Promise<T> {
  const answer = await lookInTime(
    () =>
      read().then(
        (record) => ({ record }),
        (failure: unknown) => {
          if (!saysNotThere(failure)) throw failure
          return { failure }
        },
      ),
    (seen) => 'record' in seen,
  )
  if ('failure' in answer) throw answer.failure
  return answer.record
}

/**
 * The server has said yes. Its change has ended for the buyer when the records show it: what any page reads then is right.
 * Whether they can be read at all changes nothing about that yes.
 */
export async function untilShown(isShown: () => Promise<boolean>): Promise<void> {
  if (!requestConfig.mostBehind) return
  let failures = 0
  const look = () =>
    isShown().catch((failure: unknown) => {
      const mayPass = failure instanceof UnansweredError || failure instanceof RefusedError
      if (!mayPass || ++failures === MOST_FAILURES) throw failure
      return false
    })
  const seen = lookInTime(look, Boolean).catch(ageEveryPage)
  await Promise.race([seen, sleep(requestConfig.mostBehind)])
}
