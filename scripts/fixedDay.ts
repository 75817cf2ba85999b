/** All tests play on one day, begun at the same hour: what holds today must hold on a month's last evening too. */
const DAY = new Date(2026, 10, 18, 10).getTime()

/** Also runs in the pages of a test, so it needs nothing around it. */
export function moveDate(ms: number): void {
  const realNow = Date.now
  Date.now = () => realNow() + ms
  const now = Date.now // a page may move its own once more
  globalThis.Date = new Proxy(Date, {
    construct: (Real, args, Moved) => Reflect.construct(Real, args.length ? args : [now()], Moved) as Date,
  })
}

/** ms from the machine's clock to the tests' */
export const moved = DAY - Date.now()
moveDate(moved)
