let shown: Promise<void> = Promise.resolve()
let report = () => {}

/** From now on the first page is awaited. */
export function awaitFirstPicture(): void {
  shown = new Promise((resolve) => {
    report = resolve
  })
}

export const reportFirstPicture = (): void => report()

/** While the app starts, what only completes the first page waits until the page itself is on the screen. */
export const firstPicture = (): Promise<void> => shown

/** The element that shows it later finds it there. */
export const fetchPicture = (url: string): void => {
  new Image().src = url
}
