import { defineComponent, h, shallowRef, watch, type Component } from 'vue'
import { offerRetry, signWhenSlow } from './dialogs/notices'
import { fetchQuietly, TRIES } from './fetchQuietly'
import { firstScreen } from './firstPicture'
import { fetchFile } from './stack/pageFiles'
import { topPage } from './stack/stack'

/** For what a tap opens: where its file doesn't come, the buyer is offered another try. Undefined: he doesn't take it. */
export async function fetchForTap<T>(load: () => Promise<T>): Promise<T | undefined> {
  const page = topPage()
  const isWantedAgain = () =>
    new Promise<boolean>((resolve) => {
      const close = offerRetry('打开失败，请重试', resolve)
      page?.handlers.unload.add(close)
    })
  let failure: unknown
  do {
    const endSign = signWhenSlow()
    page?.handlers.unload.add(endSign)
    try {
      const file = await fetchFile(() => fetchQuietly(load, TRIES, 0), failure)
      if (file !== 'gone') return file
      location.reload()
      return await new Promise(() => {})
    } catch (reason) {
      failure = reason
    } finally {
      endSign()
    }
  } while (await isWantedAgain())
  return undefined
}

/**
 * A popup whose file comes when it first opens, or after the first screen where that `isLikely`. To its page it has been
 * closed when the file didn't come.
 */
export function fetchedLater<T extends Component>(load: () => Promise<{ default: T }>, { isLikely = false } = {}): T {
  if (isLikely) void firstScreen().then(() => fetchQuietly(load, TRIES).catch(() => {})) // a tap asks again
  const popup = shallowRef<T>()
  const later: Component = defineComponent({
    inheritAttrs: false,
    props: { visible: Boolean },
    setup(props, { attrs, emit }) {
      const open = async (isWanted: boolean) => {
        if (!isWanted || popup.value) return
        popup.value = (await fetchForTap(load))?.default
        if (popup.value) return
        emit('close')
        emit('update:visible', false)
      }
      watch(() => props.visible, open, { immediate: true })
      return () => popup.value && h(popup.value, { ...attrs, ...props })
    },
  })
  return later as T
}
