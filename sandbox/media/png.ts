/*
 * Encodes PNG images with nothing but zlib: a callback gives the colour of each pixel, the rows
 * are deflated, and chunks wrap the parts.
 */
import { crc32, deflateSync } from 'node:zlib'

function chunk(type: string, data: Buffer): Buffer {
  const body = Buffer.concat([Buffer.from(type, 'latin1'), data])
  const whole = Buffer.alloc(body.length + 8)
  whole.writeUInt32BE(data.length)
  body.copy(whole, 4)
  // The checksum covers type and data but not the length in front. The 8 extra bytes are 4 for
  // that length and 4 for this sum.
  whole.writeUInt32BE(crc32(body), body.length + 4)
  return whole
}

/** An opaque PNG; `colour` says what stands at each point. */
export function png(
  width: number,
  height: number,
  colour: (x: number, y: number) => readonly [number, number, number],
) {
  const head = Buffer.alloc(13)
  head.writeUInt32BE(width)
  head.writeUInt32BE(height, 4)
  head.set([8, 2], 8) // 8 bits each of red, green and blue
  // Each row has one byte before its pixels for the filter type; alloc leaves it 0.
  const rows = Buffer.alloc(height * (width * 3 + 1))
  for (let y = 0, at = 0; y < height; y++) {
    at++ // no filter
    for (let x = 0; x < width; x++, at += 3) rows.set(colour(x, y), at)
  }
  return Buffer.concat([
    Buffer.from('\x89PNG\r\n\x1a\n', 'latin1'),
    chunk('IHDR', head),
    chunk('IDAT', deflateSync(rows)),
    chunk('IEND', Buffer.alloc(0)),
  ])
}

/** Dark squares on white. */
export function pngOfMatrix(matrix: readonly (readonly boolean[])[], scale = 8): Buffer {
  // With scale 8, 21 rows give 168 pixels a side, and pixel 20 falls into cell 2.
  const size = matrix.length * scale
  const cell = (at: number) => Math.floor(at / scale)
  return png(size, size, (x, y) => (matrix[cell(y)]?.[cell(x)] ? [29, 33, 41] : [255, 255, 255]))
}
