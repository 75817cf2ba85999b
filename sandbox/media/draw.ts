/*
 * Turns a picture key, or a shape, a tone, emoji names and a text, into a complete SVG string.
 * drawKey parses and checks a key, then draw paints the ground and calls the layout that the shape
 * has in a table; the layouts combine a few helpers for plates, boards and words. The helpers
 * return fragments that refer to gradients by id, so they show as meant only inside the frame from
 * svg, which defines these. Nothing is random: a seed taken from the emoji names varies lights and
 * angles, so the same input gives the same picture.
 */
import { readFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import { tones, type Shape, type Tone } from '../picture'

/**
 * Just the fields that are read here. The undefined in both records makes the compiler treat any
 * looked-up name as possibly missing.
 */
interface Emoji {
  icons: Record<string, { body: string } | undefined>
  aliases?: Record<string, { parent: string } | undefined>
}
/**
 * Filled by the first lookup and kept for the life of the module, so the file is read and parsed
 * once.
 */
let emoji: Emoji | undefined

/**
 * Tries the name itself, then its alias, one step deep: a parent that is itself an alias isn't
 * followed. An unknown name gives an empty body, which leaves a gap in the picture instead of an
 * error.
 */
function emojiBody(name: string): string {
  // Resolved from this module's own location, so the working directory doesn't matter.
  const file = createRequire(import.meta.url).resolve('@iconify-json/fluent-emoji-flat/icons.json')
  emoji ??= JSON.parse(readFileSync(file, 'utf8')) as Emoji
  return emoji.icons[name]?.body ?? emoji.icons[emoji.aliases?.[name]?.parent ?? '']?.body ?? ''
}

interface Colours {
  /**
   * Start of the ground's gradient at the top left, and the middle of a dish.
   */
  light: string
  /**
   * End of the ground's gradient, and the rim of a dish.
   */
  deep: string
  /** for words */
  ink: string
}
/**
 * A tone without an entry here fails to compile. The ink also tints the shadows, through the
 * "shade" gradient.
 */
export const colours: Record<Tone, Colours> = {
  wheat: { light: '#fff6e6', deep: '#f8d8a4', ink: '#7a4a12' },
  honey: { light: '#fff3d0', deep: '#fcc669', ink: '#7d4406' },
  peach: { light: '#fff0e8', deep: '#ffbf9d', ink: '#8a3413' },
  rose: { light: '#fff0f2', deep: '#f9b4c2', ink: '#8c2440' },
  berry: { light: '#faeefa', deep: '#d9a6d8', ink: '#63245f' },
  lilac: { light: '#f4f1ff', deep: '#c0b4f1', ink: '#3f2f86' },
  sky: { light: '#edf7ff', deep: '#a3cff3', ink: '#164b7a' },
  mint: { light: '#ebf9f3', deep: '#9cdac1', ink: '#135a43' },
  sage: { light: '#f3f7e9', deep: '#bdd29d', ink: '#41551b' },
  lemon: { light: '#fffce6', deep: '#f6de74', ink: '#6d5200' },
  cocoa: { light: '#f8efe7', deep: '#cba585', ink: '#4f2c12' },
  cream: { light: '#fffbf3', deep: '#eddfbf', ink: '#6b5426' },
}

/**
 * Replaces the characters in one pass, so the ampersands it adds aren't escaped again: "&" becomes
 * "&#38;". A single quote stays as it is, so the result belongs in element text or between double
 * quotes.
 */
const escaped = (text: string) => text.replace(/[&<>"]/g, (c) => `&#${c.charCodeAt(0)};`)

/** An emoji whose feet stand at (x, y). */
export const icon = (name: string, x: number, y: number, size: number, turn = 0) =>
  `<svg x="${x - size / 2}" y="${y - size}" width="${size}" height="${size}" viewBox="0 0 32 32" overflow="visible"><g transform="rotate(${turn} 16 16)">${emojiBody(name)}</g></svg>`

/**
 * Here (x, y) is the centre, whereas for an icon y is the bottom edge. Width and height are full
 * extents, halved into radii.
 */
const shade = (x: number, y: number, width: number, height: number) =>
  `<ellipse cx="${x}" cy="${y}" rx="${width / 2}" ry="${height / 2}" fill="url(#shade)"/>`

/** One to four things on a plate: the first in the middle, the others before it. */
export function plated(icons: readonly string[], x: number, y: number, size: number): string {
  const [main = '', ...others] = icons
  // For each of the others: offset right and down, and width, all as parts of the main size, then
  // the turn in degrees.
  const places = [
    [0.42, 0.13, 0.52, 8],
    [-0.44, 0.11, 0.44, -10],
    [0.02, 0.2, 0.32, 0],
  ] as const
  const plate = `${shade(x, y + size * 0.15, size * 1.9, size * 0.44)}<ellipse cx="${x}" cy="${y + size * 0.03}" rx="${size * 0.8}" ry="${size * 0.2}" fill="#fff"/><ellipse cx="${x}" cy="${y + size * 0.015}" rx="${size * 0.61}" ry="${size * 0.13}" fill="url(#dish)"/>`
  const back = shade(x, y + size * 0.01, size * 0.9, size * 0.16) + icon(main, x, y + size * 0.03, size)
  const front = others.map((name, i) => {
    // A fifth thing and those after it fall back to the third place and would lie on top of each
    // other.
    const [dx, dy, scale, turn] = places[i] ?? places[2]
    // For a product (x 400, y 585, size 430) the second thing stands at about (580.6, 640.9) and
    // is 223.6 wide.
    const [left, foot, width] = [x + dx * size, y + dy * size, scale * size]
    return shade(left, foot - 2, width * 0.95, width * 0.18) + icon(name, left, foot, width, turn)
  })
  // SVG paints in the order of its elements, so the plate has to come first and the smaller things
  // last.
  return plate + back + front.join('')
}

/** Seen from above: things on a wooden board, as a buyer would photograph them. */
function board(icons: readonly string[], seed: number): string {
  // Feet and width in the coordinates of the 900 by 900 photo. Things beyond the fourth share the
  // fourth's place.
  const places = [
    [430, 620, 370],
    [640, 770, 230],
    [260, 790, 200],
    [660, 340, 170],
  ] as const
  const things = icons.map((name, i) => {
    const [x, y, size] = places[i] ?? places[3]
    // The turn lies between -10 and 9 degrees. With seed 405 the first thing gets 5 - 10 = -5, the
    // second 418 % 20 - 10 = 8.
    return shade(x + 6, y - size * 0.12, size * 1.15, size * 0.5) + icon(name, x, y, size, ((seed + i * 13) % 20) - 10)
  })
  const grain = [300, 400, 500, 600, 700].map((y) => `<path d="M150 ${y}h600"/>`).join('')
  // The board tilts by -8 to 7 degrees. The things are outside the rotated group, so they keep
  // their own places and turns.
  return `<g transform="rotate(${(seed % 16) - 8} 450 480)"><rect x="132" y="172" width="660" height="650" rx="60" fill="#5b3413" opacity=".14"/><rect x="120" y="150" width="660" height="650" rx="60" fill="#eac393" stroke="#fff" stroke-opacity=".4" stroke-width="6"/><g stroke="#a9713c" stroke-opacity=".15" stroke-width="3">${grain}</g></g>${things.join('')}`
}

/** Soft lights, as if the background were out of focus. */
function lights(width: number, height: number, seed: number): string {
  const spots = [0, 1, 2, 3, 4].map((i) => {
    // A number from 0 to 999 that differs from spot to spot; position and radius derive from it.
    // With seed 100 and an 800 by 800 picture, spot 1 gets 3297 % 1000 = 297, which puts it at
    // (466, 309) with radius 85.
    const at = (seed * 31 + i * 197) % 1000
    const x = (((i * 0.37 + at / 1400) % 1) * width).toFixed(0)
    // The remainder by 0.62 keeps the centres in the upper 62% of the picture.
    const y = (((i * 0.23 + at / 1900) % 0.62) * height).toFixed(0)
    const r = (Math.min(width, height) * (0.06 + ((at + i * 40) % 100) / 800)).toFixed(0)
    return `<circle cx="${x}" cy="${y}" r="${r}" fill="url(#light)"/>`
  })
  return spots.join('')
}

/**
 * x and y give the title's baseline; with the anchor "middle", x is the centre of all its lines.
 */
export interface Words {
  x: number
  y: number
  size: number
  ink: string
  anchor?: 'start' | 'middle'
}
/** A title, and smaller below it what follows each "|". */
export function words(text: string, { x, y, size, ink, anchor = 'start' }: Words): string {
  // A text without "|" is all title. SVG text doesn't wrap by itself, so line breaks have to come
  // from the "|".
  const [title = '', ...rest] = text.split('|')
  const font = `font-family="PingFang SC,Noto Sans SC,Noto Sans CJK SC,Microsoft YaHei,sans-serif" text-anchor="${anchor}" fill="${ink}"`
  // Each further line is half the title's size. A title of size 60 at y 168 has its first at 168 +
  // 54 = 222 and its second at 264.
  const below = rest.map(
    (line, i) =>
      `<text x="${x}" y="${y + size * (0.9 + i * 0.7)}" font-size="${size * 0.5}" opacity=".75" ${font}>${escaped(line)}</text>`,
  )
  return `<text x="${x}" y="${y}" font-size="${size}" font-weight="700" ${font}>${escaped(title)}</text>${below.join('')}`
}

/** A picture's frame: its size, and the gradients that all parts use. */
export const svg = (width: number, height: number, { light, deep, ink }: Colours, content: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}"><defs><linearGradient id="ground" x2=".7" y2="1"><stop stop-color="${light}"/><stop offset="1" stop-color="${deep}"/></linearGradient><radialGradient id="light"><stop stop-color="#fff" stop-opacity=".6"/><stop offset=".6" stop-color="#fff" stop-opacity=".3"/><stop offset="1" stop-color="#fff" stop-opacity="0"/></radialGradient><radialGradient id="shade"><stop stop-color="${ink}" stop-opacity=".34"/><stop offset="1" stop-color="${ink}" stop-opacity="0"/></radialGradient><radialGradient id="dish"><stop stop-color="${light}"/><stop offset="1" stop-color="${deep}" stop-opacity=".45"/></radialGradient></defs>${content}</svg>`

type Draw = (o: { icons: readonly string[]; text: string; ink: string; seed: number }) => string

/**
 * The coordinates in each layout are made for the size beside it, so a changed size means placing
 * its parts anew. An entry marked plain gets the ground without the lights.
 */
const shapes: Record<Shape, { size: readonly [width: number, height: number]; draw: Draw; plain?: true }> = {
  product: { size: [800, 800], draw: ({ icons }) => plated(icons, 400, 585, 430) },
  photo: { size: [900, 900], draw: ({ icons, seed }) => board(icons, seed) },
  detail: {
    size: [750, 600],
    draw: ({ icons, text, ink }) =>
      words(text, { x: 375, y: 100, size: 40, ink, anchor: 'middle' }) + plated(icons, 375, 475, 290),
  },
  banner: {
    size: [1029, 360],
    // A title with a line below it starts 32 higher, to make room for that line.
    draw: ({ icons, text, ink }) =>
      words(text, { x: 104, y: text.includes('|') ? 168 : 200, size: 60, ink }) + plated(icons, 774, 270, 206),
  },
  cell: {
    size: [516, 516],
    draw: ({ icons, text, ink }) => words(text, { x: 40, y: 92, size: 50, ink }) + plated(icons, 262, 410, 220),
  },
  wide: {
    size: [516, 248],
    draw: ({ icons, text, ink }) => words(text, { x: 36, y: 84, size: 44, ink }) + plated(icons, 392, 190, 124),
  },
  tall: {
    size: [516, 1052],
    draw: ({ icons, text, ink }) =>
      words(text, { x: 258, y: 170, size: 60, ink, anchor: 'middle' }) + plated(icons, 258, 740, 290),
  },
  poster: {
    size: [690, 920],
    draw: ({ icons, text, ink }) =>
      words(text, { x: 345, y: 150, size: 66, ink, anchor: 'middle' }) + plated(icons, 345, 700, 380),
  },
  splash: {
    size: [750, 1624],
    draw: ({ icons, text, ink }) =>
      words(text, { x: 375, y: 420, size: 84, ink, anchor: 'middle' }) + plated(icons, 375, 1060, 420),
  },
  icon: {
    size: [160, 160],
    // Takes the first emoji and ignores further ones, as well as the text.
    draw: ({ icons: [name = ''] }) => shade(80, 130, 96, 16) + icon(name, 80, 130, 100),
    plain: true,
  },
  avatar: { size: [240, 240], draw: ({ icons: [name = ''] }) => icon(name, 120, 204, 168), plain: true },
  logo: {
    size: [240, 240],
    draw: ({ icons: [name = ''] }) =>
      `<circle cx="120" cy="120" r="88" fill="#fff" opacity=".94"/>${icon(name, 120, 174, 108)}`,
    plain: true,
  },
}

export function draw(shape: Shape, tone: Tone, icons: readonly string[], text = ''): string {
  // From here on, draw is the shape's layout and hides the outer function, so the call below
  // doesn't recurse.
  const { size, draw, plain } = shapes[shape]
  const [width, height] = size
  // Adds up the character codes: "butter" gives 662. Tone and text don't count, and neither does
  // the order of the names, since their sum stays the same.
  const seed = [...icons.join()].reduce((sum, c) => sum + c.charCodeAt(0), 0)
  const ground = `<rect width="${width}" height="${height}" fill="url(#ground)"/>${plain ? '' : lights(width, height, seed)}`
  return svg(width, height, colours[tone], ground + draw({ icons, text, ink: colours[tone].ink, seed }))
}

/** Draws a picture from its key (see `picture`); undefined when the key is none. */
export function drawKey(key: string): string | undefined {
  // "picture/photo/cream/butter.bread.svg" gives photo, cream, "butter.bread" and no text. A key
  // that doesn't match leaves the shape empty, which the next check turns down.
  const [, shape = '', tone, names = '', text = ''] =
    /^picture\/(\w+)\/(\w+)\/([\w.-]+?)(?:\/([\w-]+))?\.svg$/.exec(key) ?? []
  // hasOwn also turns down names that every object inherits, such as "constructor", which the
  // pattern lets through.
  if (!Object.hasOwn(shapes, shape) || !tones.includes(tone as Tone)) return undefined
  // Reverses how picture builds the key: names are joined by dots, the text is base64url. Emoji
  // names aren't checked; an unknown one stays blank.
  return draw(shape as Shape, tone as Tone, names.split('.'), Buffer.from(text, 'base64url').toString())
}
