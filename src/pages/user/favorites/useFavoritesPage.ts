/*
 * Holds the state and actions of the favourites page. Two lists, one of products and one of shops,
 * are built alike, and the chosen tab decides which of them is active. Refreshing, renewing and
 * searching go to the active list, while a removal goes to the list of the row's own kind.
 * Products are sorted again here for display; shops are handed on as loaded. Showing the page,
 * changing the tab or display mode, pulling, and a search that is let through also close the row
 * that was swiped open.
 */
import { computed, ref, shallowRef } from 'vue'
import { parseDate } from '@/base/format'
import { usePullRefresh } from '@/base/lists/usePullRefresh'
import { openPage } from '@/base/navigation/router'
import { switchTabPage } from '@/base/navigation/tabPages'
import { useOpenRow } from '@/components/rows/useOpenRow'
import { onPageShow } from '@/host/pages'
import { actionSheet, modal, toast } from '@/host/ui'
import type { FavoriteProduct, FavoriteShop } from '@/shared/favorite/favorites'
import { useFavorite } from '@/shared/favorite/useFavorite'
import { isProductOnSale, type ProductSummary } from '@/shared/product/products'
import { useFavoriteList } from './favoriteList'

export const FAVORITE_TABS = [
  { key: 'products', label: '购物', placeholder: '搜索收藏商品' },
  { key: 'shops', label: '店铺', placeholder: '搜索收藏店铺' },
] as const
type FavoriteTab = (typeof FAVORITE_TABS)[number]

/**
 * A missing time, or one that parses to NaN, counts as 0: such a product comes last in descending
 * order and first in ascending order.
 */
const timeOf = ({ favoriteCreatedTime }: FavoriteProduct): number =>
  (favoriteCreatedTime && parseDate(favoriteCreatedTime).getTime()) || 0

/** The products and shops that the buyer has put among the favourites. */
export function useFavoritesPage() {
  const favorites = useFavorite()

  const products = useFavoriteList<FavoriteProduct>({
    // Spreading an empty spuName adds nothing, so an unfiltered request carries no such field.
    fetchPage: (query, spuName) => favorites.getFavoriteProductsPage({ ...query, ...(spuName && { spuName }) }),
    getKey: ({ id }) => id,
    getId: ({ id }) => id,
    // A product whose state is not known counts as a favourite, since it came with this list. Only
    // a known "no" makes this false.
    isFavorite: ({ id }) => !favorites.isProductFavoriteKnown(id) || favorites.isProductFavorited(id),
    takeOff: (id) => favorites.setProductFavorite(id, false),
  })
  const shops = useFavoriteList<FavoriteShop>({
    fetchPage: (query, shopName) => favorites.getFavoriteShopsPage({ ...query, ...(shopName && { shopName }) }),
    // A shop without shopId is still told apart by its id, but removal goes by shopId alone, which
    // is why askToUnfollow turns such a shop away first.
    getKey: ({ shopId, id }) => shopId || id,
    getId: ({ shopId }) => shopId,
    isFavorite: ({ shopId }) => !favorites.isShopFavoriteKnown(shopId) || favorites.isShopFavorited(shopId),
    takeOff: (id) => favorites.setShopFavorite(id, false),
  })

  const tab = shallowRef<FavoriteTab>(FAVORITE_TABS[0])
  const active = computed(() => (tab.value.key === 'products' ? products : shops))
  const displayMode = ref<'grid' | 'list'>('grid')
  const timeSort = ref<'desc' | 'asc'>('desc')
  // Both functions read active when they are called, so a pull works on the tab chosen by then and
  // not on the one the page opened with.
  const pull = usePullRefresh(
    () => active.value.refresh(),
    () => active.value,
  )
  const { openRowId, closeRow, setRowOpen, followScroll } = useOpenRow()

  /** In the order of the day they were made favourites, as far as they are loaded. */
  const productList = computed(() => {
    const sign = timeSort.value === 'desc' ? -1 : 1
    // The copy is needed because sort works in place and would reorder the list's own array. For
    // 'desc' the sign is -1, so a later a gives a negative result and goes first; equal times keep
    // their loaded order.
    const sorted = [...products.list.value].sort((a, b) => sign * (timeOf(a) - timeOf(b)))
    return sorted.map((one): ProductSummary => ({
      ...one,
      skus: [],
      shopScore: one.avgScore,
    }))
  })

  onPageShow(() => {
    closeRow()
    void active.value.renew()
  })

  // The card passes a converted summary, so the loaded product is looked up by id, and one that
  // has already left the list is ignored. The row closes only when the removal reports success.
  const removeProduct = async ({ id }: ProductSummary): Promise<void> => {
    const product = products.list.value.find((one) => one.id === id)
    if (product && (await products.remove(product))) setRowOpen(id, false)
  }

  return {
    tab,
    active,
    productList,
    shopList: shops.list,
    removingProductIds: products.removingIds,
    removingShopIds: shops.removingIds,
    displayMode,
    timeSort,
    isRefreshing: pull.isRefreshing,
    openRowId,
    setRowOpen,
    followScroll,
    removeProduct,

    selectTab(selected: FavoriteTab): void {
      closeRow()
      if (selected === tab.value) return
      // The tab has to change before renew, because active follows it; the other way round the
      // list being left would be renewed.
      tab.value = selected
      void active.value.renew()
    },
    toggleTimeSort(): void {
      timeSort.value = timeSort.value === 'desc' ? 'asc' : 'desc'
    },
    setDisplayMode(mode: 'grid' | 'list'): void {
      displayMode.value = mode
      closeRow()
    },
    search(text: string): void {
      // A search during loading is dropped, not kept for later.
      if (active.value.loading.value) return
      closeRow()
      void active.value.search(text)
    },
    async pullDown(): Promise<void> {
      closeRow()
      await pull.pullDown()
    },

    openProduct({ id, status }: ProductSummary): void {
      if (isProductOnSale(status)) void openPage('/pages/product/detail', { id })
    },
    /** The narrow card has no row to swipe open, so a tap may be meant for the card. */
    async confirmRemoval(product: ProductSummary): Promise<void> {
      const { confirm } = await modal({
        title: '删除收藏',
        content: '确定从收藏中删除该商品吗？',
        confirmColor: '#ff6e39',
      })
      if (confirm) await removeProduct(product)
    },
    openShop({ shopId, id }: FavoriteShop): void {
      if (shopId || id) void openPage('/pages/supplier/home', { id: shopId || id })
      else toast({ title: '店铺信息异常' })
    },
    async askToUnfollow(shop: FavoriteShop): Promise<void> {
      if (!shop.shopId) return
      // The sheet has a single item, so any fulfilled answer means it was chosen, and a rejected
      // one counts as no.
      const isChosen = await actionSheet({ items: ['取消收藏'], color: '#eb3e2f' }).then(
        () => true,
        () => false,
      )
      if (isChosen) await shops.remove(shop)
    },
    goShopping: () => switchTabPage('/pages/category/index'),
  }
}
