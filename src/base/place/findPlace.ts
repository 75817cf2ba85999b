import { showSettingsModal } from '@/base/permission'
import { now } from '@/host/clock'
import { log } from '@/host/log'
import { takeScreenTurn } from '@/host/screen'
import { authorisation } from '@/host/system'
import { toast } from '@/host/ui'
import type { DeviceLocation } from './appStore'
import { getCurrentPosition, mapLocationError } from './location'
import { useReverseGeocode } from './useReverseGeocode'

/** After whatever else comes up by itself. */
async function tellRefusal(message: string): Promise<void> {
  const leaveScreen = await takeScreenTurn()
  await showSettingsModal('需要位置权限', message).catch(() => {})
  leaveScreen()
}

/** The phone itself may ask the buyer for his position, over everything else. */
async function askForPosition() {
  const leaveScreen = authorisation().locationAuthorized === 'not determined' ? await takeScreenTurn() : undefined
  return getCurrentPosition().finally(leaveScreen)
}

/** Where the phone is, or what the buyer has been told of it. */
export async function findPlace(): Promise<{ location?: DeviceLocation; message?: string }> {
  try {
    const { longitude, latitude } = await askForPosition()
    const place = await useReverseGeocode().reverseGeocode(longitude, latitude)
    return {
      location: {
        longitude,
        latitude,
        province: place?.province ?? '',
        city: place?.city ?? '',
        district: place?.district ?? '',
        street: place?.street ?? '',
        address: place?.formattedAddress ?? '',
        timestamp: now(),
      },
    }
  } catch (failure) {
    const { message, shouldGuideToSettings } = mapLocationError(failure)
    log('error', '[useLocation] 定位失败:', failure)
    if (shouldGuideToSettings) void tellRefusal(message)
    else toast({ title: message })
    return { message }
  }
}
