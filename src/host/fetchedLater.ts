import { defineComponent, h, shallowRef, watch, type Component } from 'vue'
import { offerRetry } from './dialogs/notices'
import { fetchQuietly, TRIES } from './fetchQuietly'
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
    try {
      const file = await fetchFile(() => fetchQuietly(load, TRIES, 0), failure)
      if (file !== 'gone') return file
      location.reload()
      return await new Promise(() => {})
    } catch (reason) {
      failure = reason
    }
  } while (await isWantedAgain())
  return undefined
}

/** A popup whose file comes when it first opens. To its page it has been closed when the file didn't come. */
export function fetchedLater<T extends Component>(load: () => Promise<{ default: T }>): T {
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
