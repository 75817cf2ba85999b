/*
 * Checks how sync tokens decide which server answers may still change a favourite flag. A fresh
 * Pinia before each test starts the count at 0. Commits and clears raise it, and an answer asked
 * for before either of them is dropped.
 */
import { createPinia, setActivePinia } from 'pinia'
import { beforeEach, expect, it } from 'vitest'
import { useFavoriteStore } from './favoriteStore'

beforeEach(() => setActivePinia(createPinia()))

it('keeps what the buyer changed after an answer was asked for', () => {
  const store = useFavoriteStore()
  const before = store.captureSyncToken()
  store.commitProductFavoriteStatus('5', true)
  // The commit raised the token from 0 to 1, so this answer with token 0 loses; the next one
  // carries 1 and is accepted.
  store.syncProductFavoriteStatus('5', false, before)
  expect(store.isProductFavorited('5')).toBe(true)
  store.syncProductFavoriteStatus('5', false, store.captureSyncToken())
  expect(store.isProductFavorited('5')).toBe(false)
  // Still 1, because syncs never raise the revision.
  expect(store.productListRevision).toBe(1)
})

it('forgets everything, and drops the answers that were under way', () => {
  const store = useFavoriteStore()
  store.commitShopFavoriteStatus('5', true)
  const before = store.captureSyncToken()
  store.clearFavoriteState()
  store.syncShopFavoriteStatus('5', true, before)
  expect([store.isShopFavoriteKnown('5'), store.shopListRevision]).toEqual([false, 0])
})

it('learns nothing from an answer without a flag or an id', () => {
  const store = useFavoriteStore()
  store.syncProductFavoriteStatus('5', undefined)
  store.syncProductFavoriteStatus('', true)
  expect([store.isProductFavoriteKnown('5'), store.isProductFavoriteKnown('')]).toEqual([false, false])
})
