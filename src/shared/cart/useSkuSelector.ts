/*
 * Holds the state of a sheet in which a buyer chooses a SKU and a quantity. Opening copies the
 * product from the props and picks a first SKU; from the chosen values follow the SKU, its stock,
 * the cap and the valid quantity. `typed` overlays the quantity in the field until typing ends.
 * Watchers report each new SKU id and quantity, while `confirm` emits only when `findError` has
 * nothing to say. It must run in a component's setup or an effect scope, which ends the watchers.
 */
import { computed, ref, shallowRef, watch } from 'vue'
import { buildCdnThumbnailUrl } from '@/base/media/cdn'
import { after } from '@/host/clock'
import { toast } from '@/host/ui'
import {
  formatSkuSpecText,
  getLowestSkuPrice,
  getProductCoverImage,
  getProductQuantityRule,
  getProductUnit,
  getSkuFirstImage,
  getSkuId,
  getSkuPrice,
  getSkuStock,
} from '@/shared/product/productFields'
import type { ProductDetail, ProductSku } from '@/shared/product/products'
import {
  formatQuantityAdjustedMessage,
  formatQuantityRuleText,
  maxPurchasableQuantity,
  normalizeQuantity,
} from '@/shared/product/quantityRules'
import { readTypedQuantity } from '@/shared/product/typedQuantity'

export interface SkuSelectorProps {
  visible: boolean
  product?: ProductDetail
  initialSkuId: string
  initialQuantity: number
  loading: boolean
}
export interface SkuSelectorEvents {
  (name: 'confirm', chosen: { skuId: string; quantity: number }): void
  (name: 'update:selectedSkuId', skuId: string): void
  (name: 'update:quantity', quantity: number): void
}
export interface SpecOption {
  /**
   * What the choice is compared by: the spec value itself or, in the single group of a product
   * without them, the SKU's id. `text` is what the buyer reads.
   */
  value: string
  text: string
  disabled: boolean
  price?: string
}
export interface SpecGroup {
  label: string
  options: SpecOption[]
}

/** Label of the one group of a product whose SKUs have no spec values. */
const ONE_GROUP = '规格'

/** ms within which leaving the field and the button's tap are one tap */
const ONE_TAP = 300

export function useSkuSelector(props: SkuSelectorProps, emit: SkuSelectorEvents) {
  /** Stays while the sheet goes down, when its owner has no product any more. */
  const product = shallowRef<ProductDetail>()
  // The match for `chosen`. When the chosen values belong to no SKU, `selectedSku` is undefined
  // although every group has its choice.
  const skuId = ref('')
  const chosen = ref<Record<string, string>>({})
  const quantity = ref(1)
  /** what stands in the field while the buyer types, however wrong it is */
  const typed = ref<string>()
  const error = ref('')
  // The last typed text asked for something other than `quantity`; the buyer is told when typing
  // ends, not at every key.
  let isAdjusted = false
  /** the quantity has just come up under the finger */
  let isUnseen = false

  const skus = computed(() => product.value?.skus ?? [])
  const rule = computed(() => getProductQuantityRule(product.value))
  const unit = computed(() => getProductUnit(product.value))
  const hasSpecValues = computed(() => skus.value.some((sku) => Object.keys(sku.specValues).length > 0))
  const isEnough = (sku: ProductSku) => getSkuStock(sku) >= rule.value.minQuantity

  const selectedSku = computed(() => skus.value.find((sku) => sku.id && sku.id === skuId.value))
  // `undefined` means that the product has no SKUs and so no known stock, which leaves the cap
  // open; that is different from 0, which means nothing can be bought.
  const stock = computed(() => (skus.value.length ? getSkuStock(selectedSku.value) : undefined))
  const cap = computed(() =>
    stock.value === undefined ? Number.MAX_SAFE_INTEGER : maxPurchasableQuantity(stock.value, rule.value),
  )
  // Where the stock is short of the minimum the normalized number may be 0; the field then shows
  // the minimum, and `findError` keeps it from being confirmed.
  const align = (wanted: number) => normalizeQuantity(wanted, rule.value, cap.value).quantity || rule.value.minQuantity

  const groups = computed((): SpecGroup[] => {
    if (!skus.value.length) return []
    if (!hasSpecValues.value) {
      const options = skus.value.map((sku) => ({
        value: sku.id,
        text: formatSkuSpecText(sku),
        disabled: !isEnough(sku),
        price: `¥${getSkuPrice(sku).toFixed(2)}`,
      }))
      return [{ label: ONE_GROUP, options }]
    }
    // Maps keep the order in which labels and values first appear, so the groups stand as the SKUs
    // list them.
    const found = new Map<string, Map<string, SpecOption>>()
    for (const sku of skus.value) {
      for (const [label, value] of Object.entries(sku.specValues)) {
        const options = found.get(label) ?? new Map<string, SpecOption>()
        // A value is disabled only if all SKUs that have it are short. With a minimum of 2 and
        // stocks of 0, 8 and 1 for the same value the flag goes true, false, false: once enabled
        // it stays so.
        const disabled = !isEnough(sku) && (options.get(value)?.disabled ?? true)
        found.set(label, options.set(value, { value, text: value, disabled }))
      }
    }
    return [...found].map(([label, options]) => ({ label, options: [...options.values()] }))
  })

  // Gives both kinds of product the same shape, so that `open` and `choose` need no cases of their
  // own.
  const valuesOf = (sku: ProductSku): Record<string, string> =>
    hasSpecValues.value ? sku.specValues : { [ONE_GROUP]: sku.id }

  function open() {
    product.value = props.product
    // The SKU asked for by the owner, even if it is short of stock, then the first that can be
    // bought, then the first at all. `skuId` must be set before `align`, which reads the cap of
    // the selected SKU.
    const first = skus.value.find((sku) => sku.id === props.initialSkuId) ?? skus.value.find(isEnough) ?? skus.value[0]
    chosen.value = first ? valuesOf(first) : {}
    skuId.value = getSkuId(first)
    quantity.value = align(props.initialQuantity || 1)
    typed.value = undefined
    isAdjusted = false
    error.value = ''
  }

  /** The same product may be asked for anew while the buyer chooses: its facts change, the choice doesn't. */
  function refresh() {
    product.value = props.product
    // The stock may have shrunk below the quantity. `typed` is left alone, so a text half written
    // isn't replaced.
    quantity.value = align(quantity.value)
  }
  // While hidden it does nothing, which keeps the last product in sight as the sheet goes down. A
  // sheet that was already open with the same product id refreshes; a new showing or another
  // product starts over. `immediate` covers a sheet that is visible from the start.
  watch(
    [() => props.visible, () => props.product],
    ([visible, next], [wasVisible]) => {
      if (!visible) return
      if (wasVisible && next && next.id === product.value?.id) refresh()
      else open()
    },
    { immediate: true },
  )

  watch(skuId, (id) => emit('update:selectedSkuId', id))
  watch(quantity, (now) => emit('update:quantity', now))

  function choose({ label }: SpecGroup, { value, disabled }: SpecOption) {
    if (props.loading || disabled) return
    chosen.value = { ...chosen.value, [label]: value }
    const wanted = groups.value.map((group) => [group.label, chosen.value[group.label]] as const)
    // Every group needs a value and all must fit. If none does, the other groups keep their choice
    // and the buyer is told by `findError` instead of being moved to another SKU.
    const match = skus.value.find((sku) => wanted.every(([name, text]) => text && valuesOf(sku)[name] === text))
    skuId.value = getSkuId(match)
    quantity.value = align(quantity.value)
    isAdjusted = false
    error.value = ''
  }

  function decrease() {
    const { minQuantity, stepQuantity } = rule.value
    if (props.loading || quantity.value <= minQuantity) return
    // From 6 with a minimum of 5 and steps of 2 this stops at 5 instead of 4.
    quantity.value = Math.max(minQuantity, quantity.value - stepQuantity)
  }

  function increase() {
    if (props.loading || quantity.value >= cap.value) return
    quantity.value = Math.min(cap.value, quantity.value + rule.value.stepQuantity)
  }

  function type(edited: string) {
    if (props.loading) return
    const asked = readTypedQuantity(edited)
    typed.value = asked.text
    // With a minimum of 5 and steps of 2, a typed 12 gives 13 and counts as adjusted, while the
    // field still shows 12. An empty field has no quantity: it stands for the minimum and counts
    // as adjusted too.
    const wanted = normalizeQuantity(asked.quantity, rule.value, cap.value)
    quantity.value = wanted.quantity || rule.value.minQuantity
    isAdjusted = asked.quantity === undefined || wanted.adjusted
    error.value = ''
  }

  function finishTyping() {
    // From here the field shows `quantity` again, so the corrected number appears at this moment.
    typed.value = undefined
    quantity.value = align(quantity.value)
    if (isAdjusted && cap.value > 0) {
      // Leaving the field by tapping the button would otherwise buy the corrected number before
      // the buyer has seen it; `confirm` does nothing for the next 300 ms.
      isUnseen = true
      after(ONE_TAP, () => (isUnseen = false))
      toast({ title: formatQuantityAdjustedMessage(rule.value, quantity.value, unit.value) })
    }
    isAdjusted = false
  }

  // The order goes from the choice to the stock: a group without a value, a combination without a
  // SKU, then too few pieces. `canConfirm` uses it as well, so it must not write to `error`
  // itself.
  function findError(): string {
    if (!skus.value.length) return ''
    const open = groups.value.find(({ label }) => !chosen.value[label])
    if (open) return `请选择${open.label || ONE_GROUP}`
    if (!selectedSku.value) return '当前规格组合暂不可售'
    return cap.value === 0 ? '当前规格库存不足起批量' : ''
  }

  function confirm() {
    if (props.loading || !product.value || isUnseen) return
    error.value = findError()
    if (!error.value) emit('confirm', { skuId: getSkuId(selectedSku.value), quantity: align(quantity.value) })
  }

  return {
    product,
    groups,
    chosen,
    quantity,
    error,
    choose,
    decrease,
    increase,
    type,
    finishTyping,
    confirm,

    fieldText: computed(() => typed.value ?? String(quantity.value)),
    canDecrease: computed(() => !props.loading && quantity.value > rule.value.minQuantity),
    canIncrease: computed(() => !props.loading && quantity.value < cap.value),
    canConfirm: computed(() => !props.loading && !findError()),
    image: computed(() =>
      buildCdnThumbnailUrl(getSkuFirstImage(selectedSku.value) || getProductCoverImage(product.value)),
    ),
    /** "12.5" for 12.50 */
    price: computed(() => {
      // A price of 0, as well as a missing SKU, gives way to the product's lowest price.
      const price = getSkuPrice(selectedSku.value) || getLowestSkuPrice(product.value)
      return String(Number(price.toFixed(2)))
    }),
    chosenText: computed(() => {
      const texts = groups.value.map(
        ({ label, options }) => options.find(({ value }) => value === chosen.value[label])?.text,
      )
      return texts.filter(Boolean).join('｜')
    }),
    quantityText: computed(() => {
      // Part pieces and negative stock aren't shown: 3.7 reads as 3, -2 as 0. Without SKUs only
      // the quantity rule remains.
      const left = stock.value === undefined ? '' : `库存${Math.max(0, Math.floor(stock.value))}${unit.value}`
      return [left, formatQuantityRuleText(rule.value, unit.value)].filter(Boolean).join(' · ')
    }),
  }
}
