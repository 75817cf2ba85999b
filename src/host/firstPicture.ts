import { ref, type Ref } from 'vue'

const isShown = ref(true)
let shown: Promise<void> = Promise.resolve()
let complete: Promise<void> = Promise.resolve()
let report = () => {}

/** ms that the network belongs to what the first screen still lacks */
const COMPLETION = 1500

/** From now on the first page is awaited. */
export function awaitFirstPicture(): void {
  isShown.value = false
  shown = new Promise((resolve) => {
    report = () => {
      isShown.value = true
      resolve()
    }
  })
  complete = new Promise<void>((resolve) => {
    // a quick buyer taps before the app knows that he sees the page
    window.addEventListener('pointerdown', () => void shown.then(resolve), { once: true })
    void shown.then(() => setTimeout(resolve, COMPLETION))
  })
}

export const reportFirstPicture = (): void => report()

/** While the app starts, what only completes the first page waits until the page itself is on the screen. */
export const firstPicture = (): Promise<void> => shown

/** What is not in sight waits until the rest of the first screen has had its time too, or the buyer goes on. */
export const firstScreen = (): Promise<void> => complete

/** The same as `firstPicture` for a part of the page: false until then. */
export const hasFirstPicture: Readonly<Ref<boolean>> = isShown
