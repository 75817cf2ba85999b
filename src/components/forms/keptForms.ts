import { forgetForNextBuyer } from '@/base/login/buyerMemory'
import { buyerOfPages, isBuyerAwaited } from '@/base/login/session'
import { OPEN_FORMS_KEY } from '@/base/storageKeys'
import type { WishState } from '@/base/request/wish'
import { onAppHide } from '@/host/appLife'
import { after, now, timeSince } from '@/host/clock'
import { tabStorage } from '@/host/frame/tabStorage'
import { onPhone } from '@/host/phone'
import { getItem, removeItem, setItem } from '@/host/storage'

/** All that a form needs to go on where it was left. Only a wish that is on its way is no plain data. */
export interface KeptForm {
  /** what the buyer has changed */
  typed: object
  /** what was sent for its record, as the server keeps it: an answer may have got lost */
  sent?: object[]
  /** that change may have been made */
  isUnheard?: boolean
  /** by list; nothing where the buyer has changed none */
  pictures?: (unknown[] | undefined | null)[]
  /** how many more were on their way */
  missing?: number
  /** for what makes a new record */
  wish?: WishState
}

interface Kept {
  at: number
  content: KeptForm
  /** on a page: another one with the same form begins anew */
  isOpen?: boolean
}
/** By `formKey`. */
type KeptForms = Record<string, Kept>

const KEPT_FOR = 86_400_000
/** A phone writes its whole store each time. */
const WRITE_PAUSE = 1000

/** Two tabs hold two forms. A phone has no tabs, and empties their storage when it ends the app behind the camera. */
const store = onPhone ? { get: (key: string) => getItem(key) as string, set: setItem, remove: removeItem } : tabStorage

let forms: KeptForms = {}

function read(): KeptForms {
  try {
    return JSON.parse(store.get(OPEN_FORMS_KEY) || '{}') as KeptForms
  } catch {
    return {}
  }
}

function write(): void {
  const text = JSON.stringify(forms, (_, value: unknown) => (value instanceof Promise ? undefined : value))
  try {
    if (text === '{}') store.remove(OPEN_FORMS_KEY)
    else store.set(OPEN_FORMS_KEY, text)
  } catch {
    // blocked or full: then they last as long as the app
  }
}

let isPausing = false
let isWaiting = false

/** At once, but while the buyer types on a phone only now and then. */
function writeInTurn(): void {
  isWaiting = isPausing
  if (isPausing) return
  write()
  isPausing = onPhone
  if (isPausing) after(WRITE_PAUSE, endPause)
}
function endPause(): void {
  isPausing = false
  if (isWaiting) writeInTurn()
}
/** A phone may end the app from then on. */
function writeLast(): void {
  if (isWaiting) write()
  isWaiting = false
}

export const formKey = (buyer: string, name: string): string => `${buyer} ${name}`

export function findKeptForm(key: string): KeptForm | undefined {
  const kept = forms[key]
  return kept && !kept.isOpen && timeSince(kept.at) < KEPT_FOR ? kept.content : undefined
}

/** Without `content` there is nothing to keep. */
export function keepForm(key: string, content?: KeptForm, isOpen = false): void {
  const { [key]: before, ...others } = forms
  if (!before && !content) return
  forms = content ? { ...others, [key]: { at: now(), content, isOpen } } : others
  writeInTurn()
}

/** At the start: the buyer may log out before any form opens, or have done so in another tab. */
export function installKeptForms(): void {
  const stored = Object.entries(read())
  const his = formKey(buyerOfPages(), '')
  const good = stored.filter(([key, { at }]) => isBuyerAwaited() && key.startsWith(his) && timeSince(at) < KEPT_FOR)
  forms = Object.fromEntries(good.map(([key, kept]) => [key, { ...kept, isOpen: false }]))
  if (good.length < stored.length) write()
  onAppHide(writeLast)
}
forgetForNextBuyer(() => {
  forms = {}
  write()
})
