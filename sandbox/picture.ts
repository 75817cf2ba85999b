/** What the picture is for; `icon` is a category's, `cell`, `wide` and `tall` fit together in a grid. */
export type Shape =
  | 'product'
  | 'photo'
  | 'detail'
  | 'banner'
  | 'cell'
  | 'wide'
  | 'tall'
  | 'poster'
  | 'splash'
  | 'icon'
  | 'avatar'
  | 'logo'

export const tones = [
  'wheat',
  'honey',
  'peach',
  'rose',
  'berry',
  'lilac',
  'sky',
  'mint',
  'sage',
  'lemon',
  'cocoa',
  'cream',
] as const
export type Tone = (typeof tones)[number]

export interface Picture {
  shape: Shape
  /** one to four emoji of `@iconify-json/fluent-emoji-flat`, the first one in front */
  icons: readonly string[]
  tone: Tone
  /** shown on all that advertise; what follows a "|" stands smaller below */
  text?: string
}

/** The CDN key of a drawn picture. The key is the whole recipe, so nothing has to be stored. */
export function picture({ shape, icons, tone, text }: Picture): string {
  const words = text ? `/${Buffer.from(text).toString('base64url')}` : ''
  return `picture/${shape}/${tone}/${icons.join('.')}${words}.svg`
}
