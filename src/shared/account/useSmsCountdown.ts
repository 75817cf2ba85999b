import { onScopeDispose, ref } from 'vue'
import { every, now, timeSince } from '@/host/clock'

const USUAL_SECONDS = 60

/** Seconds until another SMS code may be asked for. They pass while the buyer reads the message in another app, too. */
export function useSmsCountdown() {
  const smsCountdown = ref(0)
  let stop = () => {}
  onScopeDispose(() => stop())

  function startSmsCountdown(cooldownSeconds = 0): void {
    stop()
    const seconds = cooldownSeconds > 0 ? Math.ceil(cooldownSeconds) : USUAL_SECONDS
    smsCountdown.value = seconds
    const start = now()
    stop = every(1000, () => {
      smsCountdown.value = Math.max(0, Math.round(seconds - timeSince(start) / 1000))
      if (smsCountdown.value === 0) stop()
    })
  }

  return { smsCountdown, startSmsCountdown }
}
