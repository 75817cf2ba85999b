/*
 * Calls the shop routes of a seeded sandbox and checks decoration pages, a supplier's listing and
 * a shop's own categories. Shops are reached by their seed names, and a category id is first read
 * from the shop's own list and then used as the filter of the next call.
 */
import { expect, it } from 'vitest'
import { useSandbox } from '../testing'

const { call, named } = useSandbox()
const shopPage = async (name: string) =>
  (await call(`apis/cms/buyer/anon/shop/decoration/getContentByPageType?pageType=1&shopId=${named(name)}`)).data

it('publishes a page with all eight blocks, an older one, and none', async () => {
  const { components } = JSON.parse(await shopPage('shop.full'))
  expect(new Set(components.map(({ type }: { type: string }) => type)).size).toBe(8)
  expect(JSON.parse(await shopPage('shop.old'))).toMatchObject({ schemaVersion: 2 })
  // The seed stores no decoration under this name, and the route turns the missing entry into an
  // empty text instead of an error.
  expect(await shopPage('shop.bare')).toBe('')
})

it("lists a supplier's products by his shop's own categories", async () => {
  const [shop, categories] = await Promise.all([
    call(`apis/supplier/buyer/shop/getById?shopId=${named('shop.draft')}`),
    call(`apis/product/V1.0.0/buyer/shop-categories/list?shopId=${named('shop.draft')}`),
  ])
  const list = (categoryId: string) =>
    call(`apis/product/buyer/listing/suppliers/${shop.data.supplierId}/products?size=50&categoryId=${categoryId}`)
  const { data } = await list(categories.data[0].id)
  expect(data.list.map(({ spuName }: { spuName: string }) => spuName)).toContain('28%白巧克力')
  // No shop category has the id "1", so the route takes it for one of the platform's and finds
  // none of this supplier's products below it.
  expect((await list('1')).data.total).toBe(0)
})

it("shows below a shop's own category only what that shop sells of it", async () => {
  const P = 'apis/product/V1.0.0/buyer'
  const inCategory = async (shop: string) => {
    const { data } = await call(`${P}/shop-categories/list?shopId=${named(shop)}`)
    const { id, displayName } = data[0]
    const products = await call(`${P}/shop-categories/products?pageSize=20&displayCategoryId=${id}`)
    return [displayName, products.data.list.map(({ spuName }: { spuName: string }) => spuName)]
  }
  expect(await inCategory('shop.draft')).toEqual(['巧克力可可', expect.arrayContaining(['28%白巧克力'])])
  expect(await inCategory('shop.full')).toEqual(['面粉谷物', expect.not.arrayContaining(['石磨高筋面包粉 低温慢磨'])])
})
