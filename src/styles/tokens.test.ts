/*
 * Checks the stylesheet's colours by calculation and the source styles by text search. Six-digit
 * lowercase hex tokens are read once into a table, from which the first test works out the
 * contrast of each text colour on each ground. The second test searches the styles under src for a
 * text colour that belongs to grounds.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { expect, it } from 'vitest'

const read = (path: string) => readFileSync(new URL(path, import.meta.url), 'utf8')
const colours = Object.fromEntries(
  [...read('tokens.css').matchAll(/--color-([\w-]+): (#[\da-f]{6});/g)].map(([, name, colour]) => [name, colour]),
)

function brightness(name: string): number {
  // Offsets 1, 3 and 5 skip the "#". A name that the table lacks gives NaN, which fails the
  // comparison below instead of passing unnoticed.
  const [red = 0, green = 0, blue = 0] = [1, 3, 5].map((at) => {
    const part = parseInt(colours[name]?.slice(at, at + 2) ?? '', 16) / 255
    return part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4
  })
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue
}

it.each(['text', 'text-2', 'hint', 'brand-text'])('writes in "%s" what can be read in daylight', (letters) => {
  for (const ground of ['surface', 'page', 'line', 'brand-soft']) {
    // The ground stands on top, so letters must be the darker of the two: black on white gives
    // 1.05 / 0.05 = 21.
    const contrast = (brightness(ground) + 0.05) / (brightness(letters) + 0.05)
    expect(contrast, `on "${ground}"`).toBeGreaterThan(4.4)
  }
})

it('writes nowhere in the orange that is made for grounds', () => {
  const files = readdirSync(new URL('..', import.meta.url), { recursive: true, encoding: 'utf8' })
  const styles = files.filter((file) => /\.(vue|css)$/.test(file))
  // Without this, a search that found no files would pass the next check.
  expect(styles.length).toBeGreaterThan(100)
  expect(styles.filter((file) => /^\s+color: var\(--color-brand\);/m.test(read(`../${file}`)))).toEqual([])
})
