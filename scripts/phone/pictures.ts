import { readFileSync } from 'node:fs'
import { root } from '../install.mjs'

// The logo as the app's own icon draws it: a white mark on a rounded square, 36 units wide, its upper edge at 2.

const icon = readFileSync(`${root}scripts/icons/common/brand/icon.svg`, 'utf8')

export const mark = / d="([^"]+)"/.exec(icon)?.[1] ?? ''
export const markColour = '#FF6E39'
export const roundedSquare =
  'M10 2h16a10 10 0 0 1 10 10v16a10 10 0 0 1 -10 10h-16a10 10 0 0 1 -10 -10v-16a10 10 0 0 1 10 -10z'
export const pageColour = '#F8F8F8'
