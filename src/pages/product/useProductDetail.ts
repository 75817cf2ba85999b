import { computed, ref, shallowRef, watch } from 'vue'
import { productPageSource, trackProductDetailView } from '@/analytics'
import { newestWins } from '@/base/lateAnswers'
import { openPage } from '@/base/navigation/router'
import { useOwnPage } from '@/base/navigation/useOwnPage'
import { log } from '@/host/log'
import { onPageLoad, onPageShow } from '@/host/pages'
import { useUserStore } from '@/shared/account/userStore'
import { pickFirstValidAddress } from '@/shared/address/savedAddress'
import { missingAddressText, refreshShippingAddresses } from '@/shared/address/shippingAddresses'
import { useFavorite } from '@/shared/favorite/useFavorite'
import { addressIdOf } from '@/shared/order/checkoutHandOff'
import { getLowestSkuPrice, getSkuId, getSkuPrice, getSkuStock, toProductId } from '@/shared/product/productFields'
import { takeProductAhead } from '@/shared/product/detailAhead'
import { fetchProductDetail, type ProductDetail } from '@/shared/product/products'
import { findTappedProduct } from '@/shared/product/tappedProduct'

/** The product of the page: loaded once, and refreshed quietly whenever the buyer comes back to it. */
export function useProductDetail() {
  const user = useUserStore()
  const favorites = useFavorite()

  const productId = ref('')
  const tapped = computed(() => findTappedProduct(productId.value))
  /** the buyer tapped its video on the page before */
  const opensVideo = ref(false)
  const product = shallowRef<ProductDetail>()
  const selectedSkuId = ref('')
  const isRefreshing = ref(false)
  /** why there is nothing to show */
  const failure = shallowRef<unknown>()

  const selectedSku = computed(() => {
    const skus = product.value?.skus
    return skus?.find((sku) => getSkuId(sku) === selectedSkuId.value) ?? skus?.[0]
  })
  /** The server knows no others: a place from the phone's position is none. */
  const savedAddress = computed(() => pickFirstValidAddress(user.currentAddress, user.defaultAddress))
  /** the address that the shown delivery was worked out for */
  const deliveredTo = ref('')

  const requests = newestWins()

  /** Undefined when a newer request has taken over, failed or not. */
  async function request(isForAddress = false): Promise<ProductDetail | undefined> {
    const isNewest = requests.start()
    const token = favorites.captureFavoriteSyncToken()
    const addressId = addressIdOf(savedAddress.value)
    try {
      const answer = await (takeProductAhead(productId.value, addressId || undefined) ??
        fetchProductDetail(productId.value, addressId || undefined, true))
      if (!isNewest()) return undefined
      if (!toProductId(answer)) throw new Error('商品不存在')
      if (!product.value) selectedSkuId.value = getSkuId(answer.skus.find((sku) => getSkuStock(sku) > 0))
      product.value = answer
      deliveredTo.value = addressId
      favorites.syncProductFavoriteStatus(answer.id, answer.isFavorite, token)
      const isShopKnown = isForAddress && favorites.isShopFavoriteKnown(answer.shopId)
      if (!isShopKnown) void favorites.fetchShopFavoriteStatus(answer.shopId)
      return answer
    } catch (reason) {
      if (isNewest()) throw reason
      return undefined
    } finally {
      if (isNewest()) isRefreshing.value = false
    }
  }

  async function load() {
    product.value = undefined
    failure.value = undefined
    const hadAddress = savedAddress.value !== null
    const hasFound = findAddress()
    try {
      const loaded = await request()
      if (!loaded) return
      trackProductDetailView({
        product_id: loaded.id,
        sku_id: getSkuId(selectedSku.value),
        category_id: loaded.categoryId,
        price: getSkuPrice(selectedSku.value) || getLowestSkuPrice(loaded),
        page_source: productPageSource(loaded.id),
      })
      if (!hadAddress && (await hasFound)) void refresh(true)
    } catch (reason) {
      log('error', '[商品详情] 获取失败:', reason)
      failure.value = reason
    }
  }

  /** False when it failed. */
  async function refresh(isForAddress = false): Promise<boolean> {
    isRefreshing.value = true
    try {
      await request(isForAddress)
      return true
    } catch (reason) {
      log('error', '[商品详情] 刷新商品详情失败:', reason)
      return false
    }
  }

  /** A buyer who has just logged in, or came by a link, has addresses that no page has asked for yet. */
  async function findAddress(): Promise<boolean> {
    if (user.isLoggedIn && !savedAddress.value) await refreshShippingAddresses().catch(() => {})
    return savedAddress.value !== null
  }

  onPageLoad(({ id = '', media }) => {
    productId.value = id
    opensVideo.value = media === 'video'
    void load()
  })
  onPageShow(async () => {
    if (!product.value) return
    await findAddress()
    await refresh()
  })

  // the end of a login forgets what was known, also of a visitor who was only asked to log in
  const ownPage = useOwnPage()
  const isFavoriteKnown = () => favorites.isProductFavoriteKnown(product.value?.id ?? '')
  watch(isFavoriteKnown, (isKnown) => {
    if (!isKnown && product.value && ownPage.isInSight()) void refresh()
  })

  /** The refresh for the chosen place comes with the return to the page. */
  const chooseAddress = () =>
    openPage('/pages/user/address', { select: 1, from: 'productDetail' }, { selectAddress: user.setCurrentAddress })

  return {
    tapped,
    opensVideo,
    product,
    selectedSku,
    selectedSkuId,
    isRefreshing,
    failure,
    hasAddress: computed(() => savedAddress.value !== null),
    isDeliveryKnown: computed(() => deliveredTo.value === addressIdOf(savedAddress.value)),
    missingAddress: computed(() => missingAddressText('请选择收货地址')),
    load,
    refresh,
    chooseAddress,
  }
}
