import { ref } from 'vue'
import { newestWins } from '@/base/lateAnswers'
import { fetchNoticeContent } from '@/shared/cms/cms'

/** A line of the platform above the offers. Closed, it stays away as long as the page lives. */
export function useHomeNotice() {
  /** undefined until the first answer */
  const noticeText = ref<string>()
  const isNoticeClosed = ref(false)
  const answers = newestWins()

  async function refreshNotice(): Promise<void> {
    const isCurrent = answers.start()
    const text = await fetchNoticeContent().catch(() => '')
    if (isCurrent()) noticeText.value = text.trim()
  }

  return { noticeText, isNoticeClosed, refreshNotice }
}
