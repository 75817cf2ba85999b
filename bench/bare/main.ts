import { createApp, h, onMounted, shallowRef } from 'vue'

/** The least that Vue needs to show the products that the home page begins with: the yardstick for its start. */
interface Product {
  id: string
  spuName: string
  mainImages: string[]
  minPrice: number
}
const api = import.meta.env.VITE_API_BASE_URL
const cdn = `https://${import.meta.env.VITE_CDN_DOMAIN}/`
/** "?cards=200" repeats the products: a plain long list to scroll. */
const cards = Number(new URLSearchParams(location.search).get('cards'))

const Bare = {
  setup() {
    const products = shallowRef<Product[]>([])
    onMounted(async () => {
      const answer = await fetch(`${api}apis/product/V1.0.0/buyer/products/findByRecommendations`, {
        method: 'POST',
        headers: { 'Content-Type': 'application/json' },
        body: '{}',
      })
      const { data }: { data: Product[] } = await answer.json()
      products.value = cards
        ? Array.from({ length: cards }, (_, i) => ({ ...data[i % data.length], id: `${i}` }) as Product)
        : data
    })
    const list = () =>
      products.value.map(({ id, spuName, mainImages, minPrice }) =>
        h('div', { key: id, class: 'buyer-product-card' }, [
          h('img', { src: cdn + mainImages[0], width: 170, height: 170 }),
          h('p', spuName),
          h('b', `¥${minPrice}`),
        ]),
      )
    return () =>
      cards ? h('div', { class: 'host-page__area', style: 'height: 100vh; overflow: auto' }, list()) : list()
  },
}
createApp(Bare).mount('#app')
