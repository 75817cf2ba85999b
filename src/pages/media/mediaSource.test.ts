/*
 * Feeds object keys and web addresses through parseMediaPreviewSource and compares the source that
 * comes out; undefined stands for refused. The tables pair each accepted form with close
 * neighbours that break a single rule.
 */
import { expect, test } from 'vitest'
import { parseMediaPreviewSource } from './mediaSource'

/**
 * Encodes repeatedly: "a/b" with 2 becomes "a%252Fb", with 0 it stays as it is.
 */
const encode = (text: string, times: number): string => (times ? encode(encodeURIComponent(text), times - 1) : text)

const parse = (sourceType: string, source: string) =>
  parseMediaPreviewSource({ kind: 'image', sourceType, source })?.source

// Two rounds of encoding are undone, a third is refused. A key of 1024 characters is the longest
// that passes.
test.each([
  ['chat/2024/a b.png', undefined],
  [encode('chat/2024/a.png', 2), 'chat/2024/a.png'],
  [encode('chat/2024/a.png', 3), undefined],
  ['/chat/a.png', undefined],
  ['chat/../a.png', undefined],
  ['chat//a.png', undefined],
  ['chat/a.png?x=1', undefined],
  ['chat/%0a', undefined],
  ['chat/100%.png', undefined],
  ['k'.repeat(1024), 'k'.repeat(1024)],
  ['k'.repeat(1025), undefined],
])('object key %.40s', (source, expected) => expect(parse('oss', source)).toBe(expected))

// A plain address is not decoded, so the %2F in its query survives; only an address whose scheme
// is itself encoded is unwrapped.
test.each([
  ['https://cdn.example.com/a.mp4?sign=%2Fx', 'https://cdn.example.com/a.mp4?sign=%2Fx'],
  ['HTTPS://cdn.example.com:8443', 'HTTPS://cdn.example.com:8443'],
  [encode('https://cdn.example.com/a.mp4', 1), 'https://cdn.example.com/a.mp4'],
  [encode('https://cdn.example.com/a.mp4', 3), undefined],
  ['http://cdn.example.com/a.mp4', undefined],
  ['https://user@cdn.example.com/', undefined],
  ['https://cdn..example.com/', undefined],
  ['https://cdn.example.com:65536/', undefined],
  ['https://cdn.example.com/#a', undefined],
  ['https://', undefined],
])('address %s', (source, expected) => expect(parse('https', source)).toBe(expected))

test('an unknown kind or no source is nothing', () => {
  expect(parseMediaPreviewSource({ kind: 'audio', sourceType: 'oss', source: 'a' })).toBeUndefined()
  expect(parseMediaPreviewSource({ kind: 'video', sourceType: 'oss' })).toBeUndefined()
})
