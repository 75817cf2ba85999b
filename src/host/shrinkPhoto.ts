/** Draws a photo, upright and no longer than this; undefined when the browser cannot read it. */
export async function drawPhoto(photo: File, longestSide: number): Promise<CanvasRenderingContext2D | undefined> {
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

/** Scales a photo down for the upload. What the browser cannot read, or what would not get smaller, stays as it is. */
export async function shrinkPhoto(photo: File, longestSide: number): Promise<{ blob: Blob; name: string }> {
  const original = { blob: photo, name: photo.name }
  if (photo.size <= largeFile || photo.type === 'image/gif') return original
  const canvas = (await drawPhoto(photo, longestSide))?.canvas
  if (!canvas) return original
  const blob = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve, 'image/jpeg', 0.8))
  return blob && blob.size < photo.size ? { blob, name: photo.name.replace(/(\.\w+)?$/, '.jpg') } : original
}
