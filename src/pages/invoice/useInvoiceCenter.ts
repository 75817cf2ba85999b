/*
 * Keeps one paged list of invoice applications per status, plus the saved titles, and shows
 * whichever the current tab picks. Each list holds its own search words, count and loaded flag, so
 * switching tabs only changes which list the computed values read. Showing the page marks the
 * lists as not loaded and renews the current one; another is renewed when the buyer opens its tab.
 * The counts come from requests without search words, so a search leaves the numbers on the tabs
 * alone.
 */
import { computed, ref } from 'vue'
import { usePagination } from '@/base/lists/usePagination'
import { openPage } from '@/base/navigation/router'
import { showErrorToast } from '@/base/request/showError'
import { onPageShow } from '@/host/pages'
import { INVOICE_CENTER_TABS, INVOICE_STATUS_TABS, type InvoiceCenterTab } from '@/shared/invoice/invoiceRules'
import { findInvoicePage, type InvoiceApplication } from '@/shared/invoice/invoices'
import { toInvoiceListItem } from './invoiceListItem'
import { useInvoiceTitles } from './useInvoiceTitles'

/** The applications of one status, with a search of their own. */
function useApplications(invoiceStatus: number) {
  const keyword = ref('')
  const count = ref(0)
  /** since the page was shown last */
  const hasLoaded = ref(false)

  // Serves the pages of the list as well as the bare count: loadCount passes no words and asks for
  // a single row, yet gets the total of the whole status.
  async function ask(pageNum: number, pageSize: number, words = '') {
    const found = await findInvoicePage({ pageNum, pageSize, count: true, invoiceStatus, keyword: words })
    if (!words) count.value = found.total // a search finds only some of them
    return found
  }
  // The keyword is read when a page is asked for, so search() has to set it before it loads.
  const pages = usePagination<InvoiceApplication>(({ page, size }) => ask(page, size, keyword.value), {
    immediate: false,
    getItemKey: ({ id }) => id,
    isOwn: true,
  })

  // Waits for refresh or renew and then reads the outcome from pages.error. While pages.loading is
  // still set, it neither sets hasLoaded nor shows a toast.
  async function load(pagesAgain = pages.refresh): Promise<void> {
    await pagesAgain()
    const failure = pages.error.value
    if (pages.loading.value) return
    if (!failure) hasLoaded.value = true
    else if (pages.list.value.length) showErrorToast(failure, '获取发票列表失败') // else the page tells
  }

  return {
    ...pages,
    keyword,
    count,
    hasLoaded,
    refresh: () => load(),
    renew: () => load(pages.renew),
    loadCount: () => ask(1, 1).catch(() => {}), // a tab without its number says enough
    search(words: string): Promise<void> {
      keyword.value = words
      pages.reset() // what another search has found, or is still to find, doesn't count
      return load()
    },
  }
}
type StatusTab = Exclude<InvoiceCenterTab['key'], 'titles'>

/** The buyer's applications by status, and the saved titles. */
export function useInvoiceCenter() {
  const currentTab = ref<InvoiceCenterTab['key']>('issued')
  const searchText = ref('')
  const statuses = INVOICE_STATUS_TABS.map(({ key, status }) => [key, useApplications(status)])
  const lists = Object.fromEntries(statuses) as Record<StatusTab, ReturnType<typeof useApplications>>
  // The titles tab has no applications, so the issued list stands in there and the computed values
  // never meet undefined.
  const shown = computed(() => lists[currentTab.value === 'titles' ? 'issued' : currentTab.value])
  const titles = useInvoiceTitles({ autoFetch: false })

  async function refresh(how: 'refresh' | 'renew' = 'refresh'): Promise<void> {
    if (currentTab.value === 'titles') return void (await titles.fetchTitles())
    // The shown list is counted too: with search words in it, its own load leaves count as it was.
    await Promise.all([shown.value[how](), ...Object.values(lists).map((list) => list.loadCount())])
  }
  onPageShow(() => {
    for (const { hasLoaded } of Object.values(lists)) hasLoaded.value = false // one may have moved to another tab
    void refresh('renew')
  })

  const refreshing = ref(false)

  return {
    /** with how many there are, where the buyer waits for something */
    tabs: computed(() =>
      INVOICE_CENTER_TABS.map(({ key, label }) => {
        // With 3 issued applications the label ends in "(3)"; with 0 it stays bare.
        const count = key === 'issued' || key === 'processing' ? lists[key].count.value : 0
        return { key, label: count > 0 ? `${label}(${count})` : label }
      }),
    ),
    currentTab,
    searchText,
    displayInvoiceList: computed(() => shown.value.list.value.map(toInvoiceListItem)),
    loading: computed(() => shown.value.loading.value),
    loadFailure: computed(() => shown.value.error.value),
    hasMore: computed(() => shown.value.hasMore.value),
    showEmpty: computed(() => shown.value.hasLoaded.value && !shown.value.list.value.length),
    titles,
    refresh: () => refresh(),
    refreshing,
    async pullDown(): Promise<void> {
      refreshing.value = true
      await refresh()
      refreshing.value = false
    },
    async loadMore(): Promise<void> {
      // On the titles tab `shown` is the issued list, which would grow unseen without this check.
      if (currentTab.value !== 'titles') await shown.value.loadMore()
    },

    handleTabChange(key: InvoiceCenterTab['key']): void {
      currentTab.value = key
      if (key === 'titles') {
        if (!titles.titles.value.length) void titles.fetchTitles()
        return
      }
      // The search box gets back the words of the opened tab. A list that has loaded since the
      // page was last shown isn't asked for again.
      const { keyword, hasLoaded, renew } = lists[key]
      searchText.value = keyword.value
      if (!hasLoaded.value) void renew()
    },
    handleSearch: (text: string) => shown.value.search(text.trim()),
    handleInvoiceClick({ subOrderId, id }: InvoiceApplication): void {
      if (subOrderId && id) void openPage('/pages/invoice/detail', { subOrderId, invoiceId: id })
    },
  }
}
