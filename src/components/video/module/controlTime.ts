import { pad2 } from '@/base/format'

/** "01:05", or "00:01:05" beside a video of an hour or more. */
export function formatControlTime(seconds: number, isLong: boolean): string {
  const whole = Math.max(0, Math.floor(seconds) || 0)
  const parts = [Math.floor(whole / 60) % 60, whole % 60]
  if (isLong) parts.unshift(Math.floor(whole / 3600))
  return parts.map(pad2).join(':')
}
