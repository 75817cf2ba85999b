import { hostError } from './error'
import type { LocalPath } from './localFiles'
import { seam } from './seam'

export interface ChosenFile {
  path: LocalPath
  name?: string
  size: number
}

export const chooseImages = seam(
  'media.chooseImages',
  async (_o: {
    count: number
    sizeType?: ['compressed']
    sourceType?: ('album' | 'camera')[]
  }): Promise<{ files: ChosenFile[] }> => Promise.reject(hostError('chooseImage:fail cancel')),
)
/** `current` is an address or an index; resolves when the preview is open. */
export const previewImage = seam(
  'media.previewImage',
  async (_o: { urls: string[]; current?: string | number }): Promise<void> => {},
)
export const imageInfo = seam(
  'media.imageInfo',
  async (_src: string): Promise<{ path: LocalPath; width: number; height: number }> =>
    Promise.reject(hostError('getImageInfo:fail')),
)
export const saveToAlbum = seam('media.saveToAlbum', async (_path: LocalPath): Promise<void> =>
  Promise.reject(hostError('')),
)
