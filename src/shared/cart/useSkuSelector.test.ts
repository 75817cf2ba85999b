/*
 * Tests the SKU selector without a component: `open` runs it in an effect scope with reactive
 * props and records what it emits. Buyers' actions are calls of `choose`, `type` and the like;
 * results are read from the returned refs, from `events` and from the messages in `texts`. The
 * cases cover the choice by spec values, products without them, typed quantities and a product
 * refreshed under the buyer's hands.
 */
import { afterEach, beforeEach, expect, it } from 'vitest'
import { effectScope, nextTick, reactive } from 'vue'
import { replaceHost } from '@/host/testing'
import { readProductDetail } from '@/shared/product/products'
import { useSkuSelector } from './useSkuSelector'

let texts: string[]
let undo = () => {}
beforeEach(() => {
  texts = []
  undo = replaceHost({ ui: { toast: ({ title }) => void texts.push(title) } })
})
afterEach(() => undo())

const sku = (id: string, stockQty: number, specValues = {}) => ({ id, stockQty, specValues })

/**
 * Builds the product with the app's own reader, so missing fields get its defaults. `choose` finds
 * an option by its text in whichever group has it, and passes disabled ones on too, so that the
 * selector has to refuse them.
 */
function open(skus: object[], rule: { minOrderQty?: number; minOrderIncr?: number } = {}) {
  const product = readProductDetail({ id: '1', spuName: '面粉', skus, ...rule })
  const props = reactive({ visible: true, product, initialSkuId: '', initialQuantity: 1, loading: false })
  const events: [string, unknown][] = []
  const selector = effectScope(true).run(() =>
    useSkuSelector(props, (name: string, detail: unknown) => void events.push([name, detail])),
  )
  if (!selector) throw new Error('no selector')
  const choose = (text: string) => {
    for (const group of selector.groups.value) {
      for (const option of group.options) if (option.text === text) selector.choose(group, option)
    }
  }
  return { props, events, selector, choose }
}

it('follows the choice from group to group and says what is wrong with it', () => {
  const { selector, choose, events } = open(
    [
      sku('1', 10, { 颜色: '红', 重量: '500g' }),
      sku('2', 0, { 颜色: '红', 重量: '1kg' }),
      sku('3', 8, { 颜色: '蓝', 重量: '1kg' }),
      sku('4', 1, { 颜色: '绿', 重量: '1kg' }),
    ],
    { minOrderQty: 2 },
  )
  // 绿 has a single SKU with 1 piece, fewer than the 2 needed. 1kg stays enabled because 蓝 has 8 of
  // it, although 红 has none.
  const options = selector.groups.value.map(({ options }) => options.map(({ text, disabled }) => [text, disabled]))
  expect(options).toEqual([
    [
      ['红', false],
      ['蓝', false],
      ['绿', true],
    ],
    [
      ['500g', false],
      ['1kg', false],
    ],
  ])
  // A disabled option changes nothing, so the first SKU stays chosen. Then 红 with 1kg exists but
  // has no stock, whereas 蓝 with 500g doesn't exist, hence two different errors.
  choose('绿')
  expect(selector.chosenText.value).toBe('红｜500g')
  choose('1kg')
  selector.confirm()
  expect(selector.error.value).toBe('当前规格库存不足起批量')
  choose('蓝')
  choose('500g')
  selector.confirm()
  expect(selector.error.value).toBe('当前规格组合暂不可售')
  choose('1kg')
  selector.confirm()
  expect(events.at(-1)).toEqual(['confirm', { skuId: '3', quantity: 2 }])
})

it('offers the SKUs themselves when they have no spec values', () => {
  const { selector } = open([
    { ...sku('1', 0), skuCode: 'A' },
    { ...sku('2', 5), skuCode: 'B', retailPrice: 12.5 },
  ])
  expect(selector.groups.value).toMatchObject([{ label: '规格', options: [{ disabled: true }, { price: '¥12.50' }] }])
  // SKU 1 has no stock, so the second is chosen at the start. Options show two decimals, the main
  // price drops the trailing zero.
  expect([selector.chosenText.value, selector.price.value]).toEqual(['B', '12.5'])
})

it('shows what is typed, buys what the rule allows, and tells of the difference at the end', async () => {
  const { selector, events } = open([sku('1', 100)], { minOrderQty: 5, minOrderIncr: 2 })
  const field = selector.fieldText
  selector.type('1')
  selector.type('12')
  // The field keeps the 12 as typed, while the quantity is already the next valid one, 5 + 4 × 2 =
  // 13.
  expect([field.value, selector.quantity.value]).toEqual(['12', 13])
  selector.finishTyping()
  expect([field.value, texts]).toEqual(['13', ['需5件起，按2件递增，已调整为13件']])
  selector.confirm() // by the tap that has left the field
  expect(events.map(([name]) => name)).not.toContain('confirm')

  // 7 fits the rule, so no second message comes. An empty field does count as adjusted and falls
  // back to 5.
  selector.type('7')
  selector.finishTyping()
  expect(texts).toHaveLength(1)

  selector.type('')
  expect([field.value, selector.quantity.value]).toEqual(['', 5])
  selector.finishTyping()
  expect([field.value, texts.length]).toEqual(['5', 2])

  // At the minimum `decrease` does nothing. 1000 is cut to 99, the highest of 5, 7, 9 and so on
  // within a stock of 100, and `increase` can't pass it.
  selector.decrease()
  selector.type('1000')
  selector.finishTyping()
  selector.increase()
  expect(selector.quantity.value).toBe(99)
  // Quantity events come from a watcher, which runs after the current tick.
  await nextTick()
  expect(events.at(-1)).toEqual(['update:quantity', 99])
})

it('keeps the choice and what is typed when the product is refreshed', async () => {
  const { props, selector, choose, events } = open([sku('1', 50, { 颜色: '红' }), sku('2', 50, { 颜色: '蓝' })], {
    minOrderQty: 5,
  })
  choose('蓝')
  selector.type('')
  // The same id with new stock: a refresh, not a new opening. The second SKU stays chosen, the
  // empty field isn't filled in, and 9 is now exactly the stock.
  props.product = readProductDetail({
    id: '1',
    skus: [sku('1', 50, { 颜色: '红' }), sku('2', 9, { 颜色: '蓝' })],
    minOrderQty: 5,
  })
  await nextTick()
  expect([selector.chosenText.value, selector.fieldText.value]).toEqual(['蓝', ''])
  selector.type('9')
  selector.finishTyping()
  selector.confirm()
  expect(events.at(-1)).toEqual(['confirm', { skuId: '2', quantity: 9 }])
})
