/*
 * Draws pictures with an address that cannot load and compares the `src` they end up with. The
 * replacement listens on the whole document, so one installation before the tests serves every
 * picture drawn here. Each case removes its drawing once the expected address has appeared.
 */
import { beforeAll, expect, test } from 'vitest'
import { h, nextTick, ref } from 'vue'
import { replaceMissingPictures } from './missingPictures'
import { drawn } from './testing'

const square = (color: string) =>
  `data:image/svg+xml,${encodeURIComponent(`<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9" fill="${color}"/>`)}`
const placeholder = square('grey')
const face = square('pink')
/**
 * The content is no PNG, so loading fails without any network.
 */
const missing = 'data:image/png,missing'

beforeAll(() => replaceMissingPictures(placeholder))

test.each([
  { name: 'the placeholder', instead: undefined, shown: placeholder },
  { name: 'the picture it names', instead: face, shown: face },
  { name: 'nothing but its ground', instead: 'ground', shown: expect.stringContaining('0 0 2 1') },
  {
    name: 'its ground where the other one is missing too',
    instead: `${missing}2`,
    shown: expect.stringContaining('0 0 2 1'),
  },
  { name: 'what its owner does', instead: 'owner', shown: missing },
])('a picture that does not load shows $name', async ({ instead, shown }) => {
  const { frame, remove } = drawn(() => h('img', { src: missing, 'data-instead': instead }))
  // In the owner's case the expected address is the one the picture starts with, so without this
  // wait the poll would pass before the failure had been dealt with.
  await new Promise((resolve) => setTimeout(resolve, 100))
  await expect.poll(() => frame.querySelector('img')?.src).toEqual(shown)
  remove()
})

test('another address is tried again, and an owner who answers the failure has his way', async () => {
  const src = ref(missing)
  const { frame, remove } = drawn(() => h('img', { src: src.value }))
  const shown = () => frame.querySelector('img')?.src
  await expect.poll(shown).toBe(placeholder)
  src.value = face
  await nextTick()
  expect(shown()).toBe(face)
  remove()

  const owned = ref(missing)
  const own = drawn(() => h('img', { src: owned.value, onError: () => (owned.value = face) }))
  await expect.poll(() => own.frame.querySelector('img')?.src).toBe(face)
  own.remove()
})
