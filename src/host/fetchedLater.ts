import { defineAsyncComponent, type Component } from 'vue'
import { offerRetry } from './dialogs/notices'
import { fetchAgain } from './stack/pageFiles'

/** A part of a page whose file comes when the buyer first wants it, or else says so and offers another try. */
export const fetchedLater = <T extends Component>(loader: () => Promise<{ default: T }>): T =>
  defineAsyncComponent<T>({
    loader,
    onError(failure, retry) {
      const again = async () => {
        const part = await fetchAgain(loader, failure).catch(() => undefined)
        if (part === 'gone') location.reload()
        else retry()
      }
      offerRetry('打开失败，请重试', () => void again())
    },
  })
