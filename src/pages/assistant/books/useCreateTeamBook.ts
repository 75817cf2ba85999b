/*
 * Drives the form that creates a team book: a trimmed name plus up to one avatar and one
 * storefront picture. Form, pictures and the prepared wish all hang on one draft, which is resumed
 * when the page loads and handed to the submit helper. A submit is refused while a picture is
 * unready; once the book is created, a toast is shown and the page closes itself after a short
 * delay.
 */
import { computed } from 'vue'
import { redirectToLogin } from '@/base/login/authCoordinator'
import { useImageUploader, type UploadedImageItem } from '@/base/media/useImageUploader'
import { goBack } from '@/base/navigation/router'
import { useOwnPage } from '@/base/navigation/useOwnPage'
import { showReason } from '@/base/request/showError'
import { useDraft } from '@/components/forms/useDraft'
import { useSubmit } from '@/components/forms/useSubmit'
import { log } from '@/host/log'
import { onPageLoad, onPageShow } from '@/host/pages'
import { toast } from '@/host/ui'
import { useUserStore } from '@/shared/account/userStore'
import { getLedger } from '../ledger/useLedger'
import { createTeamBook, useNewTeamBook } from './teamBooks'

const PAGE = '/pages/assistant/create-team-book'
const NAME_LENGTH = 100

/** A new book for a team: a name, and two pictures for those who like them. */
export function useCreateTeamBook() {
  const ledger = getLedger()
  const user = useUserStore()
  const ownPage = useOwnPage()

  const avatar = useImageUploader({ maxCount: 1, scene: 'assistant-ledger-book-icon', noun: '团队头像' })
  const storefront = useImageUploader({ maxCount: 1, scene: 'assistant-ledger-storefront', noun: '门店门头照片' })
  // The draft and the readiness check share this list, so a further uploader has to be added here
  // to be covered by both.
  const lists = [avatar, storefront]
  const wish = useNewTeamBook(ownPage)
  const draft = useDraft<{ name: string }, UploadedImageItem>({ name: '' }, { pictures: lists, wish })
  const { form, resumeDraft } = draft
  const {
    submitting: creating,
    isBusy,
    submitOnce,
  } = useSubmit(draft, (failure) => {
    log('error', '[assistant] 创建团队账本失败:', failure)
    showReason(failure, '创建失败，请稍后重试')
  })

  onPageLoad(() => {
    resumeDraft('team book')
    // Without a login nothing is prepared here; the show handler below sends the buyer to log in.
    if (user.isLoggedIn) wish.prepare({ bookName: '' })
  })
  onPageShow(() => void (user.isLoggedIn || redirectToLogin(PAGE)))

  const areUnready = () => lists.some(({ hasUnreadyImages }) => hasUnreadyImages.value)
  const busy = computed(() => isBusy.value || areUnready())
  // With `maxCount` 1 the first item is the whole list; without a picture the address is undefined
  // and the book is created without it.
  const addressOf = ({ imageItems }: typeof avatar) => imageItems.value[0]?.resourceUrl

  function leave(): void {
    if (!creating.value) void goBack()
  }
  function cancel(): void {
    // Stricter than `leave`, which waits for a running creation but not for pictures that are
    // still unready.
    if (!busy.value) leave()
  }

  async function create(): Promise<void> {
    if (areUnready()) return
    const bookName = form.value.name.trim()
    if (!bookName) return toast({ title: '请输入团队账本名称' })
    // Measured after trimming, so outer spaces don't count: 100 characters pass, 101 are refused.
    if (bookName.length > NAME_LENGTH) return toast({ title: '账本名称不能超过100个字' })
    await submitOnce(async () => {
      const pictures = { bookIcon: addressOf(avatar), storefrontPhoto: addressOf(storefront) }
      await createTeamBook(ledger, wish, { bookType: 1, bookName, ...pictures })
      toast({ title: '创建成功', icon: 'success' })
      ownPage.closeAfter(450)
    })
  }

  return { form, avatar, storefront, creating, busy, create, cancel, leave }
}
