import { onScopeDispose, ref } from 'vue'
import { every, now } from '@/host/clock'

const USUAL_SECONDS = 60

/** Seconds until another SMS code may be asked for. They pass while the buyer reads the message in another app, too. */
export function useSmsCountdown() {
  const smsCountdown = ref(0)
  let stop = () => {}
  onScopeDispose(() => stop())

  function startSmsCountdown(cooldownSeconds = 0): void {
    stop()
    const seconds = Math.ceil(cooldownSeconds)
    smsCountdown.value = seconds > 0 ? seconds : USUAL_SECONDS
    const end = now() + smsCountdown.value * 1000
    stop = every(1000, () => {
      smsCountdown.value = Math.max(0, Math.round((end - now()) / 1000))
      if (smsCountdown.value === 0) stop()
    })
  }

  return { smsCountdown, startSmsCountdown }
}
