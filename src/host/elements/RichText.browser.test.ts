/*
 * Draws pieces of HTML through `RichText` and compares the markup that is left in the page with
 * what may stay: text and harmless styles are kept, while scripts, frames, link targets and covers
 * are dropped.
 */
import { expect, test } from 'vitest'
import { h } from 'vue'
import { drawn } from '../testing'
import RichText from './RichText.vue'

/**
 * Reads the markup before `remove` takes the drawing away, so no case leaves anything behind for
 * the next one.
 */
const keeps = (html: string) => {
  const { frame, remove } = drawn(() => h(RichText, { html }))
  const markup = frame.firstElementChild?.innerHTML
  remove()
  return markup
}

test.each([
  ['text and its styles', '<p style="color: red">淡奶油 <b>1L</b></p>', '<p style="color: red">淡奶油 <b>1L</b></p>'],
  ['scripts', '<p>a<script>alert(1)</script></p>', '<p>a</p>'],
  ['event attributes', '<p onclick="alert(1)">a</p>', '<p>a</p>'],
  ['script addresses', '<video src="javascript:alert(1)"></video>', '<video></video>'],
  ['frames', 'a<iframe src="https://x.test"></iframe><object data="x"></object>', 'a'],
  ['drawings with scripts', '<svg><script>alert(1)</script></svg>a', 'a'],
  ['links, which would replace the app', '<a href="https://x.test">a</a>', '<a>a</a>'],
  [
    'a cover over the page',
    '<p class="van-overlay" style="top: 0; position: fixed" popover="auto">a</p>',
    '<p style="top: 0px;">a</p>',
  ],
])('%s', (_, html, kept) => expect(keeps(html)).toBe(kept))
