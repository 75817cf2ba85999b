import type { StyleValue } from 'vue'
import { fetchQuietly, TRIES } from '@/host/fetchQuietly'
import { fetchBannersBySlotCode, type AdBanner } from './cms'

export interface AdSlotProps {
  slotCode: string
  containerStyle?: StyleValue
  /** where every picture leads instead of its own target */
  navigationUrl?: string
  /** height in parts of the width: this room is kept until the pictures are known */
  reserve?: number
}

/** By slot: a page that shows one slot in several places asks once. */
const requests = new Map<string, Promise<AdBanner[]>>()

function askFor(slotCode: string): Promise<AdBanner[]> {
  const request = requests.get(slotCode) ?? fetchBannersBySlotCode(slotCode)
  requests.set(slotCode, request)
  return request
}

/** What shows them comes beside their list. */
export const fetchAdSlotPictures = () => fetchQuietly(() => import('./AdSlotPictures.vue'), TRIES)

/** While the file that shows them is on its way. */
export const askForBannersAhead = (slotCode: string): void => void askFor(slotCode).catch(() => {}) // it tells

export async function requestBanners(slotCode: string): Promise<AdBanner[]> {
  const request = askFor(slotCode)
  try {
    return await request
  } finally {
    if (requests.get(slotCode) === request) requests.delete(slotCode)
  }
}
