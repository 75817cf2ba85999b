import { ref, type Ref } from 'vue'

const isShown = ref(true)
let shown: Promise<void> = Promise.resolve()
let report = () => {}

/** From now on the first page is awaited. */
export function awaitFirstPicture(): void {
  isShown.value = false
  shown = new Promise((resolve) => {
    report = () => {
      isShown.value = true
      resolve()
    }
  })
}

export const reportFirstPicture = (): void => report()

/** While the app starts, what only completes the first page waits until the page itself is on the screen. */
export const firstPicture = (): Promise<void> => shown

/** The same for a part of the page: false until then. */
export const hasFirstPicture: Readonly<Ref<boolean>> = isShown

/** The element that shows it later finds it there. */
export const fetchPicture = (url: string): void => {
  new Image().src = url
}
