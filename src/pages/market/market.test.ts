/*
 * Checks how raw market rows become posts: which pictures survive, what stands in for unusable
 * fields, and what a broken row does to its page.
 */
import { expect, test } from 'vitest'
import { memoryStorage, replaceHost } from '@/host/testing'
import { marketPostStatusLabel, normalizeMarketPost, toMarketPage } from './market'

replaceHost({ storage: memoryStorage() })

// In the first row 1 is dropped because it is not a text. '{}' is valid JSON but no list, so it
// gives no pictures. The cover counts only when there are no others.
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

// Of three rows the null one is left out and counted, while the total stays 3.
test('an empty row and null fields cost a page of posts nothing else', () => {
  const empty = { id: 7, type: null, title: null, images: null, coverImage: null, city: null, status: null }
  const { list, total, leftOut } = toMarketPage({ list: [null, empty, { id: '8', status: '4' }], total: 3 })
  expect(list).toMatchObject([{ id: '7', type: 2, title: '', images: [], city: '', contactPhone: '' }, { id: '8' }])
  expect([list[0]?.status, marketPostStatusLabel(list[1]?.status ?? 0), total, leftOut]).toEqual([
    undefined,
    '已下架',
    3,
    1,
  ])
})
