import { dropFile, findFile, type LocalPath } from './localFiles'
import { seam } from './seam'

export type { LocalPath }

/** Address for <img> and <video>; any other address stays as it is. */
export const localSrc = seam('files.localSrc', (path: LocalPath): string => findFile(path)?.src ?? path)

export const fileExists = seam(
  'files.fileExists',
  async (path: LocalPath): Promise<boolean> => findFile(path) !== undefined,
)

export const removeFile = seam('files.removeFile', async (path: LocalPath): Promise<void> => dropFile(path))
