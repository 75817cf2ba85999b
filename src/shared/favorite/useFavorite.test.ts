/*
 * Runs useFavorite against a fake host, from the tap down to the HTTP request. Each test sets
 * `answer` to play the server, then compares `sent` with the requests that left and `texts` with
 * what the buyer was shown. The host and Pinia are new for every test, so no flag, token or
 * message carries over, and `undo` puts the former host back.
 */
import { createPinia, setActivePinia } from 'pinia'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { clearSession } from '@/base/login/clearSession'
import type { HttpRequest } from '@/host/http'
import { memoryStorage, replaceHost } from '@/host/testing'
import { useUserStore } from '@/shared/account/userStore'
import { useFavorite } from './useFavorite'

let sent: string[]
let texts: string[]
let answer: (o: HttpRequest) => unknown
let undo = () => {}

beforeEach(() => {
  sent = []
  texts = []
  answer = () => null
  undo = replaceHost({
    storage: memoryStorage({ token: 'a.b', user_info: { userId: '7', userType: 1 } }),
    network: { networkType: async () => ({ networkType: 'wifi' }) },
    log: { log: () => {} },
    http: {
      request: async (o) => {
        // Keeps just the last part of the address, such as 'followShop'. The request for image
        // domains is left out, so it can't disturb the comparisons.
        if (!o.url.endsWith('getQiniuDomains')) sent.push(o.url.replace(/.*\//, ''))
        return { statusCode: 200, data: await answer(o), header: {} }
      },
    },
    ui: {
      toast: ({ title }) => void texts.push(title),
      modal: async ({ title, content }) => {
        texts.push(`${title}: ${content}`)
        return { confirm: true, cancel: false }
      },
    },
  })
  setActivePinia(createPinia())
})
afterEach(() => undo())

const ok = (data: unknown) => ({ code: '0', data })

test('a product is toggled only once its state is known, and set only to another state', async () => {
  const favorite = useFavorite()
  expect(await favorite.toggleProductFavorite('1')).toBe(false)
  favorite.syncProductFavoriteStatus('1', true)
  expect(await favorite.setProductFavorite('1', true)).toBe(true)
  expect([sent, texts]).toEqual([[], ['收藏状态加载中']])

  // Both taps start before either is answered. The first marks the product pending before it
  // waits, so the second returns false and a single request leaves.
  const taps = [favorite.toggleProductFavorite('1'), favorite.toggleProductFavorite('1')]
  expect(await Promise.all(taps)).toEqual([true, false])
  expect([sent, texts.at(-1), favorite.isProductFavorited('1')]).toEqual([['unfavoriteProduct'], '已取消收藏', false])
})

test("a shop's state is asked for before the first toggle", async () => {
  const favorite = useFavorite()
  // 0 means not followed, so the toggle goes on to follow the shop.
  answer = ({ url }) => ok(url.endsWith('isFollowedShop') ? 0 : null)
  expect(await favorite.toggleShopFavorite('3')).toBe(true)
  expect([sent, favorite.isShopFavorited('3')]).toEqual([['isFollowedShop', 'followShop'], true])

  answer = () => ({ code: '500', message: '忙' })
  expect(await favorite.toggleShopFavorite('4')).toBe(false)
  // The only text comes from shop 3: a failed status check for shop 4 is logged and shows no
  // toast.
  expect(texts).toEqual(['收藏成功'])
})

test('a refused change keeps the old state and says why', async () => {
  const favorite = useFavorite()
  favorite.syncProductFavoriteStatus('1', true)
  answer = () => ({ code: '500', message: '商品收藏数量已达上限' })
  expect(await favorite.toggleProductFavorite('1')).toBe(false)
  expect([texts, favorite.isProductFavorited('1')]).toEqual([['取消收藏失败: 商品收藏数量已达上限'], true])
  expect(favorite.isProductFavoritePending('1')).toBe(false)
})

test.each([
  [1, true, '收藏成功'],
  [0, false, '收藏失败: 网络连接失败，请检查网络'],
])('after a lost answer the server is asked: %i', async (state, done, text) => {
  const favorite = useFavorite()
  // The change itself gets no answer, while the question about the current state does. State 1
  // shows that the change arrived and counts as success; state 0 leaves the failure standing.
  answer = ({ url }) => {
    if (/\/(followShop|favoriteProduct)$/.test(url)) throw new Error('lost')
    return ok(url.endsWith('isFollowedShop') ? state : { isFavorite: state })
  }
  expect([await favorite.setShopFavorite('3', true), await favorite.setProductFavorite('1', true)]).toEqual([
    done,
    done,
  ])
  expect(texts).toEqual([text, text])
})

test('a change that ends after the logout leaves nothing behind', async () => {
  const favorite = useFavorite()
  // The session ends while the request is under way, so even a successful answer must neither set
  // a flag nor show a toast.
  answer = () => {
    clearSession('logout')
    return ok(null)
  }
  expect(useUserStore().isLoggedIn).toBe(true)
  expect(await favorite.setProductFavorite('1', true)).toBe(false)
  expect([favorite.isProductFavoriteKnown('1'), texts]).toEqual([false, []])
})

test('a list that left before the buyer removed one of its products does not bring it back', async () => {
  const favorite = useFavorite()
  favorite.syncProductFavoriteStatus('1', true)
  answer = ({ url }) =>
    ok(
      url.endsWith('page')
        ? {
            list: [
              { id: '9', spuId: '1' },
              { id: '8', spuId: '2' },
            ],
          }
        : null,
    )
  // The token, 0 here, is taken as soon as the call starts. Removing product 1 raises it to 1, so
  // the page's row for product 1 is ignored, while product 2, which has no commit, is still
  // learnt.
  const page = favorite.getFavoriteProductsPage({ pageNum: 1, pageSize: 10 })
  await favorite.setProductFavorite('1', false)
  expect((await page).list).toHaveLength(2)
  expect([favorite.isProductFavorited('1'), favorite.isProductFavorited('2')]).toEqual([false, true])
})
