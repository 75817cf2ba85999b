/*
 * Draws one of two pages for the shop whose id is in the address. Without "pictures" it shows a
 * button, and the tap on it loads the shop's record, its page layout and the products that the
 * layout names, then replaces the button with them. With "pictures" it loads one page of the
 * shop's products after mounting and repeats their pictures in a long scrolling area. Both go
 * through the same request helper and keep their results in shallow refs.
 */
import { createApp, h, onMounted, shallowRef } from 'vue'

/** The least that Vue needs to show a shop after a tap: its record beside its page, then the products. */
interface Product {
  id: string
  spuName: string
  mainImages: string[]
  minPrice: number
}
const api = import.meta.env.VITE_API_BASE_URL
const cdn = `https://${import.meta.env.VITE_CDN_DOMAIN}/`
const query = new URLSearchParams(location.search)
const shopId = query.get('id')

/**
 * A body makes the request a POST, its absence a GET. The caller names the type of the answer's
 * data; nothing checks it at run time.
 */
async function ask<T>(path: string, body?: object): Promise<T> {
  const answer = await fetch(api + path, {
    method: body ? 'POST' : 'GET',
    headers: { 'Content-Type': 'application/json' },
    body: body && JSON.stringify(body),
  })
  return (await answer.json()).data
}

const Bare = {
  setup() {
    const name = shallowRef('')
    const products = shallowRef<Product[]>([])
    async function open() {
      const [shop, text] = await Promise.all([
        ask<{ shopName: string }>(`apis/supplier/buyer/shop/getById?shopId=${shopId}`),
        ask<string>(`apis/cms/buyer/anon/shop/decoration/getContentByPageType?pageType=1&shopId=${shopId}`),
      ])
      // The layout arrives as JSON text inside the JSON answer, hence the second parse. Blocks
      // without spuIds add nothing to the list.
      const blocks: { property: { spuIds?: string[] } }[] = JSON.parse(text).components
      const spuIds = blocks.flatMap(({ property }) => property.spuIds ?? [])
      const rows = await ask<Product[]>('apis/product/V1.0.0/buyer/products/listBySpuIds', { spuIds })
      // The name decides between button and shop, so it is set only once the products are there
      // too. Both assignments fall into one repaint.
      name.value = shop.shopName
      products.value = rows
    }
    return () =>
      name.value
        ? h('div', { class: 'block' }, [
            h('h1', name.value),
            products.value.map(({ id, spuName, mainImages, minPrice }) =>
              h('div', { key: id }, [
                h('img', { src: cdn + mainImages[0], width: 110, height: 110 }),
                h('p', spuName),
                h('b', `¥${minPrice}`),
              ]),
            ),
          ])
        : h('button', { class: 'shop-card', onClick: open }, '进店')
  },
}
/** "?pictures=200": nothing but pictures, where a shop of ten product lists with something below each has them. */
const Pictures = {
  setup() {
    const products = shallowRef<Product[]>([])
    onMounted(async () => {
      const page = { shopId, pageSize: 20 }
      products.value = (await ask<{ list: Product[] }>('apis/product/V1.0.0/buyer/shop-products/page', page)).list
    })
    const group = (i: number) => {
      // Odd groups have one picture of 136 px to a row of 355 px. Even groups have boxes of 118
      // px, and three of them, 354 px, fit side by side.
      const [size, height] = i % 2 ? [136, 156] : [114, 202]
      const room = `display: inline-block; width: ${i % 2 ? 355 : 118}px; height: ${height}px`
      const pictures = products.value.map(({ mainImages }) =>
        h('div', { style: room }, h('img', { src: cdn + mainImages[0], width: size, height: size, loading: 'lazy' })),
      )
      return h('div', { style: 'width: 355px; margin: 0 10px 260px; font-size: 0' }, pictures)
    }
    // A group holds up to 20 products, so "pictures=200" makes 10 groups. A fraction is cut off:
    // 50 makes 2.
    return () =>
      h(
        'div',
        { class: 'host-page__area', style: 'height: 100vh; overflow: auto' },
        Array.from({ length: Number(query.get('pictures')) / 20 }, (_, i) => group(i)),
      )
  },
}
createApp(query.has('pictures') ? Pictures : Bare).mount('#app')
