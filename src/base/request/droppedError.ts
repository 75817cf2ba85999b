/** The buyer has decided so himself, or another one is logged in by now: there is nothing to tell. */
export class DroppedError extends Error {
  readonly handled = true
}
