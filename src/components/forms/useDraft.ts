import { ref, toRaw, watch, type Ref } from 'vue'
import { buyerOfPages, isBuyerAwaited, isSessionValid } from '@/base/login/session'
import type { WishState } from '@/base/request/wish'
import { onPageUnload } from '@/host/pages'
import { toast } from '@/host/ui'
import { changedElsewhere } from './changedElsewhere'
import { findKeptForm, formKey, keepForm, type KeptForm } from './keptForms'

/** A list of `useImageUploader` or `usePrivateImageUploads`. */
interface DraftPictures<T> {
  imageItems: Ref<T[]>
  uploading: Ref<boolean>
  /** for pictures that not everybody may see */
  withoutLink?: (item: T) => T
  restoreImages: (items: T[]) => void
  /** how many are on their way */
  unfinished?: Ref<number>
  /** for pictures that come with the record: only changed ones are the buyer's to keep */
  areChanged?: () => boolean
}
/** What `useWish` gives: a form that was sent goes on knowing what came of it. */
interface DraftWish {
  held: () => WishState | undefined
  handOn: () => void
  resume: (held: WishState) => void
}

/**
 * A form over a record of the server. What the buyer has changed stays when an answer comes later, when another phone
 * changes the record, and when a reload, an ended login or the phone takes the page away; pictures that he has uploaded
 * stay with it, and what was sent without an answer. He finds it when he opens the form again, for a day. It ends when it
 * is sent and when he leaves the form himself.
 */
export function useDraft<T extends object, P = never>(
  initial: Readonly<T>,
  {
    asKept = (form) => form,
    unit = [],
    pictures = [],
    wish,
  }: {
    /** What the server makes of a form: the fields as they come back from it. */
    asKept?: (form: T) => T
    /** Fields that are right only together: they stay as one of two phones has left them. */
    unit?: readonly (keyof T)[]
    pictures?: DraftPictures<P>[]
    wish?: DraftWish
  } = {},
) {
  const form = ref({ ...initial }) as Ref<T>
  /** What the form would show if the buyer had changed nothing. */
  let original: T = { ...initial }
  /** as the form was filled with it */
  let record: T | undefined
  /** for the record, as the server keeps it: it may have arrived without an answer */
  let sent: T[] = []
  /** It was sent, and nobody has heard yet what came of it: `useSubmit` knows. */
  const isUnheard = ref(false)
  /** Taken up before the record has come: until then a field that he has emptied looks untouched. */
  let resumed: string[] = []

  function typed(): Partial<T> {
    const fields = Object.keys(original) as (keyof T)[]
    const shown = toRaw(form.value) // lists and records as they were put in
    const changed = fields.filter((field) => shown[field] !== original[field] || resumed.includes(field as string))
    return Object.fromEntries(changed.map((field) => [field, shown[field]])) as Partial<T>
  }
  const whole = (part: Partial<T>, from: T): Partial<T> =>
    unit.some((field) => field in part)
      ? { ...part, ...Object.fromEntries(unit.map((field) => [field, from[field]])) }
      : part
  const isChanged = () => Object.keys(typed()).length > 0

  function fill(answer: Partial<T>, kept: Partial<T>): void {
    original = { ...original, ...answer }
    form.value = { ...original, ...kept }
  }
  /** What the form can know before its record, or besides it: what the buyer has changed stays. */
  const takeAnswer = (answer: Partial<T>): void => fill(answer, typed())

  /** The record that the form changes. */
  function takeRecord(answer: T): void {
    record = answer
    takeAnswer(answer)
    resumed = []
  }

  /**
   * Right before a save: `present` is the record as it is now. Another phone may have changed it since, and only what was
   * changed here takes the place of that. Answers what is to be sent.
   */
  function putUpon(present: T): T {
    const known = record ? [record, ...sent] : sent
    fill(whole(changedElsewhere(present, known), present), whole(typed(), toRaw(form.value)))
    const wanted = { ...toRaw(form.value) }
    sent = [...sent, asKept(wanted)]
    return wanted
  }

  const countUnfinished = () => pictures.reduce((sum, { unfinished }) => sum + (unfinished?.value ?? 0), 0)

  /** Undefined when nothing would be lost. */
  function content(): KeptForm | undefined {
    const held = pictures.map(({ imageItems, areChanged, withoutLink = (item) => item }) =>
      areChanged?.() === false ? undefined : imageItems.value.map(withoutLink),
    )
    const open = wish?.held()
    const missing = countUnfinished()
    if (!open && !isChanged() && !missing && !held.some((items) => items?.length)) return undefined
    const isWhole = record !== undefined // before it comes the rest of a unit isn't known
    return {
      typed: isWhole ? whole(typed(), toRaw(form.value)) : typed(),
      sent,
      pictures: held,
      missing,
      wish: open,
      isUnheard: isUnheard.value,
    }
  }
  function restore(kept: KeptForm): void {
    const { typed, sent: before = [], pictures: held = [], missing, wish: open } = kept
    Object.assign(form.value, typed)
    if (!record) resumed = Object.keys(typed)
    sent = before as T[]
    isUnheard.value = kept.isUnheard ?? false
    held.forEach((items, i) => items && pictures[i]?.restoreImages(items as P[]))
    if (open) wish?.resume(open)
    if (missing) toast({ title: `${missing}张图片未上传，请重新选择` })
  }

  const userId = buyerOfPages() // the login may have ended while the page opened
  const isAwaited = () => userId === buyerOfPages() && isBuyerAwaited()
  const key = ref('')
  const keep = (kept?: KeptForm, isOpen = false) => void (key.value && keepForm(key.value, kept, isOpen))

  watch(
    [key, form, isUnheard, () => wish?.held(), countUnfinished, ...pictures.map(({ imageItems }) => imageItems)],
    () => keep(isAwaited() ? content() : undefined, true),
    { deep: true },
  )
  onPageUnload(() => {
    const isInterrupted = !isSessionValid() && isAwaited()
    if (isInterrupted) wish?.handOn()
    keep(isInterrupted ? content() : undefined)
    key.value = ''
  })

  /** On load of the page, or once its record has come: `name` tells this form from others. */
  function resumeDraft(name: string): void {
    key.value = formKey(userId, name)
    const left = findKeptForm(key.value)
    if (left) restore(left)
  }

  /** What was typed has been sent, or is given up: nothing of it is kept. */
  function endDraft(): void {
    keep()
    key.value = ''
    resumed = []
  }

  return {
    form,
    isChanged,
    takeAnswer,
    takeRecord,
    putUpon,
    resumeDraft,
    endDraft,
    /** Photos are on their way. */
    isUploading: () => pictures.some(({ uploading }) => uploading.value),
    isUnheard,
    /** A new record was sent, and nobody has heard yet whether it was made. */
    isWishOpen: () => wish?.held() !== undefined,
  }
}
