import { computed, ref, shallowRef } from 'vue'
import { replacePage } from '@/base/navigation/router'
import { log } from '@/host/log'
import { onPageLoad } from '@/host/pages'
import { openCustomerService } from '@/shared/chat/customerService'
import { toastDecorationError } from './shopFailure'
import { parseShopIdentity, type ShopIdentity } from './shopIdentity'
import { openShopSearch, returnToShopHome } from './shopNavigation'
import type { ShopTabKey } from './shopTabs'

/**
 * What the shop's pages behind its home have in common: whose shop it is, as their query tells, and the ways on.
 * `own` is the tab that stands for the page itself.
 */
export function useShopTabs(own: ShopTabKey | '') {
  const identity = shallowRef<ShopIdentity>()
  const activeTab = ref<ShopTabKey | ''>(own)

  onPageLoad((query) => {
    try {
      identity.value = parseShopIdentity(query)
    } catch (failure) {
      log('warn', '[Shop] 店铺参数无效:', failure) // the page says so
    }
  })

  /** Without its ids the shop leads nowhere, and the buyer reads why. */
  const tellMissing = () => toastDecorationError(new Error('店铺缺少店铺 ID'))

  async function openTab(key: ShopTabKey): Promise<void> {
    if (!identity.value) return tellMissing()
    const { supplierId, shopId } = identity.value
    activeTab.value = key
    if (key === 'home') await returnToShopHome(`/pages/supplier/home?id=${encodeURIComponent(shopId)}`)
    else if (key === 'cart') await replacePage('/pages/supplier/category', { id: supplierId, shopId })
    else await openCustomerService({ scene: 'merchant-support', shopId })
    activeTab.value = own
  }

  return {
    identity,
    hasShop: computed(() => identity.value !== undefined),
    activeTab,
    openTab,
    openSearch: (): void => (identity.value ? void openShopSearch(identity.value.shopId) : tellMissing()),
  }
}
