import { nextPicture } from './clock'

/** Draws a photo, upright and no longer than this; undefined when the browser cannot read it. */
export async function drawPhoto(photo: Blob, longestSide: number): Promise<CanvasRenderingContext2D | undefined> {
  const image = new Image() // old browsers have no bitmaps, or lay them on their side
  image.src = URL.createObjectURL(photo)
  try {
    await image.decode()
    const { naturalWidth: width, naturalHeight: height } = image
    const scale = Math.min(1, longestSide / Math.max(width, height))
    const canvas = document.createElement('canvas')
    canvas.width = Math.round(width * scale)
    canvas.height = Math.round(height * scale)
    const context = canvas.getContext('2d')
    if (!context) return undefined
    context.fillStyle = '#fff' // JPEG knows no transparency
    context.fillRect(0, 0, canvas.width, canvas.height)
    context.drawImage(image, 0, 0, canvas.width, canvas.height)
    return context
  } catch {
    return undefined
  } finally {
    URL.revokeObjectURL(image.src)
  }
}

/** Small files stay as they are: writing them anew would only cost quality. */
const largeFile = 400 * 1024

/** Scales a photo down for the upload, as a JPEG. What the browser cannot read, or what would not get smaller, stays. */
export async function shrinkPhoto(photo: Blob, longestSide: number): Promise<Blob> {
  if (photo.size <= largeFile || photo.type === 'image/gif') return photo
  await nextPicture() // drawing holds the page up, and it shall say before that it is busy
  const canvas = (await drawPhoto(photo, longestSide))?.canvas
  if (!canvas) return photo
  const small = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/jpeg', 0.8))
  return small && small.size < photo.size ? small : photo
}
