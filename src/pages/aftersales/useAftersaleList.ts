/*
 * Supplies the list of the buyer's refunds and returns, and turns each row into the texts and
 * pictures of its card. Pages come through `usePagination`, pulling down refreshes them, and a tap
 * opens the case by its id.
 */
import { formatDateTime } from '@/base/format'
import { usePagination } from '@/base/lists/usePagination'
import { usePullRefresh } from '@/base/lists/usePullRefresh'
import { openPage } from '@/base/navigation/router'
import { onPageShow } from '@/host/pages'
import { toast } from '@/host/ui'
import { aftersaleApi, type AftersaleListItem } from '@/shared/aftersale/aftersales'
import { aftersaleItemImage, aftersaleRowAmountText } from '@/shared/aftersale/aftersaleView'

/** A case as its card shows it. */
export function toAftersaleCard(row: AftersaleListItem) {
  const { items } = row
  const [first] = items
  // Gaps in a row are filled here, so the card needs no cases of its own. Without items there is
  // still one picture, made from an empty item, while the quantity stays 0.
  return {
    typeText: row.aftersaleTypeText || '售后',
    statusText: row.statusText || '处理中',
    images: (items.length ? items : [{ skuImage: '' }]).map(aftersaleItemImage),
    name: first?.spuName || '售后商品',
    spec: first?.skuSpec,
    quantity: items.reduce((sum, { quantity }) => sum + quantity, 0),
    amountText: aftersaleRowAmountText(row),
    numberText: row.aftersaleNo || '暂无',
    timeText: formatDateTime(row.createdTime) || row.createdTime || '暂无',
  }
}

/** All refunds and returns of the buyer; the list of the last visit shows until the new one has come. */
export function useAftersaleList() {
  const { list, loading, error, hasMore, refresh, renew, loadMore } = usePagination<AftersaleListItem>(
    ({ page, size }) => aftersaleApi.getAftersalePage({ pageNum: page, pageSize: size }),
    {
      immediate: false,
      stateKey: 'buyer:aftersales:list',
      // A row without an id is told apart by its number.
      getItemKey: ({ id, aftersaleNo }) => id || aftersaleNo,
      isOwn: true,
    },
  )
  // Does the first load too, as `immediate` is off; otherwise opening the page would ask twice.
  onPageShow(() => void renew())

  return {
    list,
    loading,
    error,
    hasMore,
    refresh,
    loadMore,
    ...usePullRefresh(refresh, () => ({ list, error })),
    openDetail({ id }: AftersaleListItem): void {
      if (id) void openPage('/pages/aftersales/detail', { aftersaleId: id })
      else toast({ title: '售后单信息缺失' })
    },
  }
}
