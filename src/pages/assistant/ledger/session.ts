import { isSessionValid, readSession } from '@/base/login/session'
import { toText } from '@/base/values'

/** Whether the login that asked is still held: an answer for one buyer never lands in the state of another. */
export type LedgerSessionGuard = () => boolean

export const ownUserId = (): string => toText(readSession().userInfo?.userId)

export function createLedgerSession() {
  let generation = 0
  return {
    takeGuard(): LedgerSessionGuard {
      const taken = { generation, token: readSession().token, userId: ownUserId() }
      return () =>
        taken.generation === generation &&
        isSessionValid() &&
        taken.token === readSession().token &&
        taken.userId === ownUserId()
    },
    end(): void {
      generation++
    },
  }
}
export type LedgerSession = ReturnType<typeof createLedgerSession>
