import { forgetForNextBuyer } from '@/base/login/buyerMemory'
import type { WishState } from '@/base/request/wish'
import { tabStorage } from '@/host/frame/tabStorage'

/** All that a form needs to go on where it was left. Only a wish that is on its way is no plain data. */
export interface KeptForm {
  /** what the buyer has changed */
  typed: object
  /** what was sent for its record, as the server keeps it: an answer may have got lost */
  sent?: object[]
  /** by list; undefined where the buyer has changed none */
  pictures?: (unknown[] | undefined)[]
  /** for what makes a new record */
  wish?: WishState
}

/** What is being typed, by buyer and record. Phones throw pages away that lie in the background. */
const KEY = 'open_forms'

function all(): Record<string, KeptForm | undefined> {
  try {
    return JSON.parse(tabStorage.get(KEY) ?? '{}') as Record<string, KeptForm>
  } catch {
    return {}
  }
}

export const findKeptForm = (form: string): KeptForm | undefined => all()[form]

/** Until a reload; without `content` there is nothing to keep. */
export function keepForm(form: string, content?: KeptForm): void {
  const kept = JSON.stringify({ ...all(), [form]: content })
  try {
    if (kept === '{}') tabStorage.remove(KEY)
    else tabStorage.set(KEY, kept)
  } catch {
    // blocked or full: then a reload takes it
  }
}

/** At the start: after a reload the buyer may log out before any form opens. */
export const installKeptForms = (): void => forgetForNextBuyer(() => tabStorage.remove(KEY))
