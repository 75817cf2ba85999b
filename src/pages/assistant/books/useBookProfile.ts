/*
 * Lets the name and the two pictures of the current book be changed by whoever may manage it. Both
 * kinds of edit go through `change`, which has `changeBook` update the server, puts the answer
 * into the ledger's books and marks the ledger home page for refresh. While a save runs, the name
 * or picture being saved is already shown in place of the book's own.
 */
import { computed, ref } from 'vue'
import { useImageUploader } from '@/base/media/useImageUploader'
import { invalidatePageRefresh } from '@/base/navigation/refreshGate'
import { showReason } from '@/base/request/showError'
import { log } from '@/host/log'
import { previewImage } from '@/host/media'
import { toast } from '@/host/ui'
import { resolveLedgerImage } from '../ledger/bookRules'
import { LEDGER_HOME, type Ledger } from '../ledger/useLedger'
import { changeBook } from './changeBook'

type Picture = 'bookIcon' | 'storefrontPhoto'

/** Name and pictures of a book. */
export function useBookProfile(ledger: Ledger['books'], isManageable: () => boolean) {
  const { currentBook, bookId, keepBook } = ledger

  // A failure passes through to the caller, which reports it; in that case neither the kept book
  // nor the home page's refresh state is touched.
  async function change(wanted: Parameters<typeof changeBook>[1]): Promise<void> {
    const changed = await changeBook(bookId.value, wanted)
    if (changed) keepBook(changed)
    invalidatePageRefresh(LEDGER_HOME)
  }

  // --- name

  const isEditingName = ref(false)
  const editedName = ref('')
  const savingName = ref(false)
  // During a save the typed name shows, so the old one doesn't flash back between closing the
  // editor and the answer. After a failure the book's own name returns by itself.
  const shownName = computed(() => (savingName.value ? editedName.value : (currentBook.value?.bookName ?? '')))

  function editName(): void {
    if (!isManageable() || savingName.value) return
    editedName.value = currentBook.value?.bookName ?? ''
    isEditingName.value = true
  }
  async function saveBookName(): Promise<void> {
    if (!isEditingName.value || !isManageable()) return
    // Closing the editor before anything else makes a second call for the same edit return at the
    // guard above. An empty or unchanged name therefore also ends the editing.
    isEditingName.value = false
    const bookName = editedName.value.trim()
    if (!bookName) return toast({ title: '账本名称不能为空' })
    if (bookName === currentBook.value?.bookName) return
    // `shownName` reads this field while saving, so it must hold the trimmed text: ' A ' is shown
    // and sent as 'A'.
    editedName.value = bookName
    savingName.value = true
    try {
      await change({ bookName })
      toast({ title: '账本名称已更新', icon: 'success' })
    } catch (failure) {
      log('error', '[assistant] 保存账本名称失败:', failure)
      showReason(failure, '保存失败，请重试')
    } finally {
      savingName.value = false
    }
  }

  // --- pictures

  const uploads = {
    bookIcon: useImageUploader({ maxCount: 1, scene: 'assistant-ledger-book-icon', noun: '账本头像' }),
    storefrontPhoto: useImageUploader({ maxCount: 1, scene: 'assistant-ledger-storefront', noun: '门店门头照片' }),
  }
  const savingPicture = ref(false)
  // Shared by both pictures: while one is uploading or being saved, a change of the other is
  // turned away.
  const isBusy = computed(
    () => savingPicture.value || uploads.bookIcon.uploading.value || uploads.storefrontPhoto.uploading.value,
  )
  // A freshly uploaded picture goes before the book's own, which is why the upload has to be
  // removed once the save is over.
  const pictureOf = (field: Picture) =>
    computed(() => uploads[field].imageItems.value[0]?.previewUrl ?? resolveLedgerImage(currentBook.value?.[field]))
  const avatar = pictureOf('bookIcon')
  const photo = pictureOf('storefrontPhoto')
  /** It couldn't be loaded. */
  const missingPhoto = ref('')
  // The address that failed is remembered instead of a flag, so a new photo with another address
  // shows without any reset.
  const storefront = computed(() => (photo.value === missingPhoto.value ? '' : photo.value))
  const dropStorefront = () => void (missingPhoto.value = photo.value)

  async function changePicture(field: Picture): Promise<void> {
    if (!isManageable() || isBusy.value) return
    const upload = uploads[field]
    await upload.addImages()
    const address = upload.imageItems.value[0]?.resourceUrl
    // No address means that nothing was chosen or the upload gave no result; there is nothing to
    // save then.
    if (!address) return
    savingPicture.value = true
    try {
      // Returning from inside the `try` still runs `finally`, so the upload is cleared and the
      // busy state ends here too.
      if (address === currentBook.value?.[field]) return
      await change({ [field]: address })
      toast({ title: field === 'bookIcon' ? '头像已更新' : '门店图片已更新', icon: 'success' })
    } catch (failure) {
      log('error', '[assistant] 保存账本图片失败:', failure)
      showReason(failure, '保存失败，请稍后重试')
    } finally {
      savingPicture.value = false
      upload.removeImage(0) // the book's own picture shows; another one may be on its way
    }
  }
  function tapStorefront(): void {
    if (isManageable()) void changePicture('storefrontPhoto')
    else if (storefront.value) void previewImage({ urls: [storefront.value], current: storefront.value })
  }

  return {
    isEditingName,
    editedName,
    shownName,
    editName,
    saveBookName,
    avatar,
    storefront,
    dropStorefront,
    changePicture,
    tapStorefront,
  }
}
