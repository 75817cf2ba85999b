type Listener<Args extends unknown[]> = (...args: Args) => void

/** Called in the order in which they were added. The same one may stand here twice. */
export class Listeners<Args extends unknown[] = []> {
  private list: Listener<Args>[] = []

  readonly add = (listener: Listener<Args>): void => {
    this.list = [...this.list, listener] // a call that runs keeps to the list that it began with
  }

  readonly remove = (listener: Listener<Args>): void => {
    this.list = this.list.filter((other) => other !== listener)
  }

  get isEmpty(): boolean {
    return !this.list.length
  }

  /** `onFailure` takes what a listener raises, and the next ones still run. */
  call(args: Args, onFailure?: (failure: unknown) => void): void {
    for (const listener of this.list) {
      try {
        listener(...args)
      } catch (failure) {
        if (!onFailure) throw failure
        onFailure(failure)
      }
    }
  }
}
