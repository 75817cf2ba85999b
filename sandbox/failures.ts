interface Failure {
  /** the beginning of a call: "POST apis/order", "GET https://cdn.sandbox.test/" */
  match: string
  /** drop, lost (after the server acted), hang, slow, late (acts at once), refuse or an HTTP status */
  as: string
  times: number
  text: string
  /** how long "slow" and "late" take */
  ms: number
}

const planned: Failure[] = []

export const failures = {
  add(failure: Failure): void {
    if (!/^(drop|lost|hang|slow|late|refuse|[45]\d\d)$/.test(failure.as))
      throw new Error(`sandbox: can't fail as "${failure.as}"`)
    planned.push(failure)
  },
  clear(): void {
    planned.length = 0
  },
  /** The failure planned for this call, counted as used. */
  take(call: string): Failure | undefined {
    const at = planned.findIndex(({ match }) => call.startsWith(match))
    const found = planned[at]
    if (found && --found.times <= 0) planned.splice(at, 1)
    return found
  },
}
