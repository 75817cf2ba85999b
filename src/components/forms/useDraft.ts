import { ref, toRaw, watch, type Ref } from 'vue'
import { forgetForNextBuyer } from '@/base/login/buyerMemory'
import { buyerOfPages, isBuyerAwaited, isSessionValid } from '@/base/login/session'
import type { WishState } from '@/base/request/wish'
import { onPageUnload } from '@/host/pages'
import { findKeptForm, keepForm } from './keptForms'

/** A list of `useImageUploader` or `usePrivateImageUploads`. */
interface DraftPictures<T> {
  imageItems: Ref<T[]>
  restoreImages: (items: T[]) => void
  /** for pictures that come with the record: only changed ones are the buyer's to keep */
  areChanged?: () => boolean
}
/** What `useWish` gives: a form that was sent goes on knowing what came of it. */
interface DraftWish {
  held: () => WishState | undefined
  resume: (held: WishState) => void
}
interface Draft {
  typed: object
  pictures: (unknown[] | undefined)[]
  wish?: WishState
}

/**
 * What was typed when the login ended, by buyer and record: forms may lie over each other. After the login the pages
 * open anew, and the same buyer goes on.
 */
const interrupted = new Map<string, Draft>()
forgetForNextBuyer(() => interrupted.clear())

/**
 * A form over a record of the server. What the buyer has changed stays when an answer comes later, and when an ended
 * login takes the page away; pictures that he has uploaded stay with it.
 */
export function useDraft<T extends object, P = never>(
  initial: Readonly<T>,
  {
    pictures = [],
    wish,
    outlivesReload = false,
  }: {
    pictures?: DraftPictures<P>[]
    wish?: DraftWish
    /** for texts and choices alone */
    outlivesReload?: boolean
  } = {},
) {
  const form = ref({ ...initial }) as Ref<T>
  /** What the form would show if the buyer had changed nothing. */
  let original: T = { ...initial }

  function typed(): Partial<T> {
    const fields = Object.keys(original) as (keyof T)[]
    const shown = toRaw(form.value) // lists and records as they were put in
    const changed = fields.filter((field) => shown[field] !== original[field])
    return Object.fromEntries(changed.map((field) => [field, shown[field]])) as Partial<T>
  }
  const isChanged = () => Object.keys(typed()).length > 0

  /** `unit` names fields that are right only together: who has changed one of them keeps them all. */
  function takeAnswer(answer: Partial<T>, unit: readonly (keyof T)[] = []): void {
    const kept = typed()
    if (unit.some((field) => field in kept)) for (const field of unit) kept[field] = form.value[field]
    original = { ...original, ...answer }
    form.value = { ...original, ...kept }
  }

  const userId = buyerOfPages() // the login may have ended while the page opened
  let key = ''
  const keep = (changed?: object) => void (outlivesReload && key && keepForm(key, changed))
  if (outlivesReload) watch(form, () => keep(isChanged() ? typed() : undefined), { deep: true })
  onPageUnload(() => {
    keep()
    const held = pictures.map(({ imageItems, areChanged }) => (areChanged?.() === false ? undefined : imageItems.value))
    const sent = wish?.held()
    if (!key || isSessionValid() || !isBuyerAwaited() || !(sent || isChanged() || held.some((items) => items?.length)))
      return
    interrupted.set(key, { typed: typed(), pictures: held, wish: sent })
  })

  /** On load of the page, or once its record has come: `record` tells this form from others. */
  function resumeDraft(record: string): void {
    const buyer = `${userId} `
    key = buyer + record
    const draft = interrupted.get(key)
    Object.assign(form.value, draft?.typed ?? (outlivesReload && findKeptForm(key)))
    draft?.pictures.forEach((items, i) => items && pictures[i]?.restoreImages(items as P[]))
    if (draft?.wish) wish?.resume(draft.wish)
    interrupted.delete(key)
  }

  /** What was typed has been sent: nothing of it is kept. */
  function endDraft(): void {
    keep()
    key = ''
  }

  return { form, isChanged, takeAnswer, resumeDraft, endDraft }
}
