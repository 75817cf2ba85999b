import { expect, test } from 'vitest'
import { memoryStorage, replaceHost } from '@/host/testing'
import { normalizeMarketPost } from './market'

replaceHost({ storage: memoryStorage() })

test.each([
  [{ images: '[1,"a"]' }, ['a']],
  [{ images: 'a, b,,' }, ['a', 'b']],
  [{ images: '{}' }, []],
  [{ images: ['', 'a'], coverImage: 'c' }, ['a']],
  [{ coverImage: 'c' }, ['c']],
])('market pictures %j', (post, images) => expect(normalizeMarketPost({ id: '1', ...post }).images).toEqual(images))

test('a market post has a known type and a price or none', () => {
  const post = normalizeMarketPost({ id: '1', type: 0, salePrice: 'abc', phone: '1' })
  expect([post.type, post.salePrice, post.contactPhone]).toEqual([2, undefined, '1'])
  expect(normalizeMarketPost({ id: '1', type: '3', salePrice: '12.5' })).toMatchObject({ type: 3, salePrice: 12.5 })
})
