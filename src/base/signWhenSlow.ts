import { after } from '@/host/clock'
import { loading } from '@/host/ui'

/** ms after which a tap without an answer needs a sign that it has arrived */
const SLOW = 600

/** Call the result when the answer is there. */
export function signWhenSlow(): () => void {
  let hide = () => {}
  const cancel = after(SLOW, () => (hide = loading('加载中...')))
  return () => {
    cancel()
    hide()
  }
}
