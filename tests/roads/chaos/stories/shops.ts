import type { Page } from 'playwright'
import { inCategory, matches, onSale, sorted, type Spu } from '../../../../sandbox/families/catalog'
import { shop } from '../../../../sandbox/families/shop'
import { db, named } from '../../../../sandbox/kit'
import { logInOn, look, showPlace, tapOn } from '../hurriedPhone'
import type { Story } from '../runChaos'

/**
 * A buyer hurries through a shop on a bad network. A category's name never stands over other products, and a list that
 * did not come is never called empty. Once the network is well, the whole list is there, in the order asked for.
 */

interface Place {
  page: string
  /** calls that go wrong */
  calls: string
  /** buttons that ask for something else */
  ways: RegExp
  /** the elements that say what is chosen */
  chosen: string
  /** everything that belongs there, in its order */
  goods: (chosen: string[]) => Spu[]
}

const shopId = () => named('shop.full')
const ofShop = () => onSale().filter((one) => one.shopId === shopId())

/** By the names of a top category and of one below it. */
function inNamed(list: Spu[], [top = '', sub = '全部']: string[]): Spu[] {
  const wanted = sub === '全部' ? top : sub
  const found = [...db.catalog.categories.values()].filter(({ name }) => name === wanted)
  return list.filter((spu) => found.some(({ id }) => inCategory(spu, id)))
}

function inOrder([tab = '', arrow]: string[]): Spu[] {
  if (tab === '销量') return sorted(ofShop(), 'SALES')
  return sorted(ofShop(), { '▲': 'PRICE_ASC', '▼': 'PRICE_DESC' }[arrow ?? ''] ?? '')
}

const places: Place[] = [
  {
    page: 'category',
    calls: 'GET apis/product/V1.0.0/buyer/shop-categories',
    ways: /^(全部|[^ ]{3,5})$/,
    chosen: '#category-top .chosen, #category-sub .chosen',
    goods: (chosen) => inNamed(ofShop(), chosen),
  },
  {
    page: 'products',
    calls: 'GET apis/product/buyer/listing',
    ways: /^(全部|[^ ]{3,5})$/,
    chosen: '.category.chosen, .sub[aria-pressed=true]',
    goods: (chosen) => (chosen[0] === '全部' ? ofShop() : inNamed(ofShop(), chosen)),
  },
  {
    page: 'category-products',
    calls: 'GET apis/product/buyer/listing',
    ways: /^(推荐|销量|价格)/,
    chosen: '.sort.active, .arrows .on',
    goods: inOrder,
  },
  {
    page: 'search',
    calls: 'POST apis/product/V1.0.0/buyer/shop-products/page',
    ways: /^搜索$/,
    chosen: 'input',
    goods: ([words = '']) => ofShop().filter((one) => matches(one, words)),
  },
]
const WORDS = ['粉', '黄油', '奶', '没有的东西']
/** to other pages */
const AWAY = /店铺首页|商品分类|联系客服|选规格|加入购物车|^搜(本店|索商品)/
const EMPTY = /暂无商品|没有找到相关商品|没有更多商品了/

/** What is chosen, and the names of the products below, at one moment. */
const read = (page: Page, selector: string) =>
  page.evaluate(
    ({ selector, names }) => {
      const known = new Set(names)
      const texts: string[] = []
      const walker = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT)
      while (walker.nextNode()) texts.push(walker.currentNode.textContent?.trim() ?? '')
      const chosen = [...document.querySelectorAll<HTMLElement>(selector)].map((element) =>
        element instanceof HTMLInputElement ? element.value : (element.innerText.trim().split(/\s/)[0] ?? ''),
      )
      return { chosen, rows: texts.filter((text) => known.has(text)), text: document.body.innerText }
    },
    { selector, names: onSale().map(({ spuName }) => spuName) },
  )

/** To the end of whatever scrolls, as a finger does it: not at once, and not again where it is already. */
const scrollOn = (page: Page) =>
  page.evaluate(async () => {
    for (const element of document.querySelectorAll('*')) {
      const { scrollHeight, clientHeight, scrollTop } = element
      if (scrollHeight - clientHeight < Math.max(50, scrollTop + 2)) continue
      for (const left of [200, 0]) {
        element.scrollTop = element.scrollHeight - element.clientHeight - left
        await new Promise(requestAnimationFrame)
        await new Promise(requestAnimationFrame)
      }
    }
  })

const story: Story = async ({ page, url, sandbox, luck: { chance, pick, upTo }, story }) => {
  const place = pick(places) ?? places[0]
  if (!place) return 'no place'
  const { buyerId, phone, token } = sandbox.control('buyer.create') as { buyerId: string; phone: string; token: string }
  await logInOn(page, { id: buyerId, phone, token })
  await showPlace(page)

  for (let i = 0; i < 6; i++) {
    const as = pick(['slow', 'slow', 'drop', '502', 'refuse'])
    sandbox.control('net.fail', { match: place.calls, as, times: 1, ms: 10 + upTo(300) })
    story.push(`answer ${as}`)
  }
  const query = `id=${shop(shopId())?.supplierId}&shopId=${shopId()}`
  await page.goto(`${url}pages/supplier/${place.page}?${query}`)
  const search = async (words = '') => {
    await page.locator('input').fill(words, { timeout: 3000 })
    await tapOn(page, /^搜索$/, 1)
  }
  if (place.page === 'search') await search(WORDS[0])

  let last = ''
  for (let step = 0; step < 80; step++) {
    const isCalm = step > 14
    if (step === 15) sandbox.control('net.clear')
    await page.waitForTimeout(isCalm ? 60 : upTo(60))
    const { chosen, rows, text } = await read(page, place.chosen)
    const goods = place.goods(chosen).map(({ spuName }) => spuName)
    last = `${chosen.join(' › ')}: ${rows.join(', ') || text.replace(/\s+/g, ' ').slice(0, 200)}`
    if (rows.length === 0 && goods.length > 0 && EMPTY.test(text)) return `called empty: ${last}`
    const stranger = place.page === 'search' ? undefined : rows.find((name) => !goods.includes(name))
    if (stranger) return `a stranger among ${last}`

    // the app turns the order of sales round itself, and has two columns for what it has found
    const isInOrder = chosen[0] !== '销量' && place.page !== 'search'
    const [shown, wanted] = isInOrder ? [rows, goods] : [[...rows].sort(), [...goods].sort()]
    const isWhole = chosen.length > 0 && shown.join() === wanted.join() && (rows.length > 0 || EMPTY.test(text))
    if (isCalm && isWhole) return undefined

    const buttons = (await look(page)).filter((one) => !AWAY.test(one))
    const retry = buttons.find((one) => /重试|重新加载|知道了/.test(one))
    const way = pick(buttons.filter((one) => place.ways.test(one)))
    if (retry && (isCalm || chance(0.5))) {
      story.push(`tap ${retry}`)
      await tapOn(page, retry, 1)
    } else if (isCalm || !way || chance(0.3)) {
      story.push('scroll')
      await scrollOn(page)
    } else if (place.page === 'search') {
      const words = pick(WORDS)
      story.push(`search ${words}`)
      await search(words)
    } else {
      story.push(`tap ${way}`)
      await tapOn(page, way, 1 + upTo(1))
    }
  }
  return `the list never came: ${last}`
}
export default story
