/*
 * Mounts one of three pages, home, product or category, chosen by the address. Each page wraps its
 * requests in refs that start empty and load once the page is mounted. The render functions cope
 * with the empty refs, so every part appears as soon as its own answer is in, without waiting for
 * the others. Products are drawn by one shared card function on all three pages.
 */
import { createApp, h, onMounted, shallowRef, type Ref } from 'vue'

/** The least that Vue needs to show what a buyer looks at first, on the page that "?show=" names. */
const api = import.meta.env.VITE_API_BASE_URL
const products = `${api}apis/product/V1.0.0/buyer`
const picture = (path: string) => `https://${import.meta.env.VITE_CDN_DOMAIN}/${path}`

interface Category {
  id: string
  categoryName: string
  categoryIcon: string
}
interface Product {
  id: string
  spuName: string
  mainImages: string[]
  minPrice: number
}

/**
 * An empty object still counts as a body and makes the request a POST; leaving the body out makes
 * it a GET.
 */
async function ask<T>(address: string, body?: object): Promise<T> {
  const answer = await fetch(address, {
    method: body ? 'POST' : 'GET',
    headers: { 'Content-Type': 'application/json' },
    body: body && JSON.stringify(body),
  })
  const { data } = await answer.json()
  return data
}

/**
 * Must be called synchronously in setup, because onMounted binds to the component being set up.
 * The ref is undefined until the load ends, and stays so if the load fails, so readers have to
 * allow for that.
 */
function loaded<T>(load: () => Promise<T>): Ref<T | undefined> {
  const value = shallowRef<T>()
  onMounted(async () => (value.value = await load()))
  return value
}

const askForCategories = async () =>
  (await ask<{ categories: Category[] }>(`${products}/product-categories/tree`)).categories.slice(0, 10)

/**
 * A product without pictures gets an empty path instead of undefined, which would otherwise end up
 * as a word in the picture's address.
 */
const card = ({ id, spuName, mainImages: [first = ''], minPrice }: Product) =>
  h('div', { key: id, class: 'row' }, [
    h('img', { src: picture(first), width: 170, height: 170 }),
    h('p', spuName),
    h('b', { class: 'price' }, `¥${minPrice}`),
  ])

async function findPlace(): Promise<string> {
  // Wraps the callback interface of geolocation in a promise; a refusal by the user rejects it,
  // and the address line stays empty.
  const { coords } = await new Promise<GeolocationPosition>((resolve, reject) =>
    navigator.geolocation.getCurrentPosition(resolve, reject),
  )
  // Longitude comes before latitude here, the reverse of how coordinates are usually spoken.
  const at = `location=${coords.longitude},${coords.latitude}`
  const answer = await fetch(`${import.meta.env.VITE_REVERSE_GEOCODE_URL}?${at}`)
  return (await answer.json()).regeocode.formatted_address
}

const Home = {
  setup() {
    const place = loaded(findPlace)
    const categories = loaded(askForCategories)
    const banners = loaded(() =>
      ask<{ bannerImage: string }[]>(`${api}apis/cms/buyer/banners/findBySlotCode?slotCode=home_mid`),
    )
    const goods = loaded(() => ask<Product[]>(`${products}/products/findByRecommendations`, {}))
    // Four independent loads feed this list. The containers for address, categories and banners
    // are there from the first paint and fill later; the cards have no container and join at the
    // end.
    return () => [
      h('p', { class: 'address-location' }, h('span', { class: 'text' }, place.value)),
      h(
        'div',
        { class: 'category-card' },
        categories.value?.map(({ id, categoryName, categoryIcon }) =>
          h('p', { key: id }, [
            h('img', { class: 'icon', src: picture(categoryIcon), width: 46, height: 46 }),
            categoryName,
          ]),
        ),
      ),
      h(
        'div',
        { class: 'ad-slot-banner' },
        banners.value?.map(({ bannerImage }) => h('img', { class: 'picture', src: picture(bannerImage), height: 120 })),
      ),
      goods.value?.map(card),
    ]
  },
}

const ProductPage = {
  setup() {
    const id = new URLSearchParams(location.search).get('id')
    const product = loaded(() => ask<Product>(`${products}/products/getDetail?id=${id}`))
    // Draws nothing until the product is there, so the card and the button appear together.
    return () => product.value && h('div', [card(product.value), h('button', '立即购买')])
  },
}

const CategoryPage = {
  setup() {
    const goods = loaded(async () => {
      // The products depend on the first category's id, so these two requests run one after the
      // other. With no categories the id is undefined, and JSON leaves it out of the body.
      const [first] = await askForCategories()
      const page = { pageSize: 10, categoryId: first?.id }
      return (await ask<{ list: Product[] }>(`${products}/product-categories/products/page`, page)).list
    })
    return () => h('div', { class: 'product-list' }, goods.value?.map(card))
  },
}

const pages = { home: Home, product: ProductPage, category: CategoryPage }
const shown = new URLSearchParams(location.search).get('show')
// Any other value of "show", or none, opens the home page.
createApp(shown === 'product' || shown === 'category' ? pages[shown] : pages.home).mount('#app')
