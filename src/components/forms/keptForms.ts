import { forgetForNextBuyer } from '@/base/login/buyerMemory'
import { tabStorage } from '@/host/frame/tabStorage'

/** What is being typed, by buyer and record. Phones throw pages away that lie in the background. */
const KEY = 'open_forms'

function all(): Record<string, object | undefined> {
  try {
    return JSON.parse(tabStorage.get(KEY) ?? '{}') as Record<string, object>
  } catch {
    return {}
  }
}

export const findKeptForm = (form: string): object | undefined => all()[form]

/** Until a reload; without `typed` there is nothing to keep. */
export function keepForm(form: string, typed?: object): void {
  const kept = JSON.stringify({ ...all(), [form]: typed })
  try {
    if (kept === '{}') tabStorage.remove(KEY)
    else tabStorage.set(KEY, kept)
  } catch {
    // blocked or full: then a reload takes it
  }
}

/** At the start: after a reload the buyer may log out before any form opens. */
export const installKeptForms = (): void => forgetForNextBuyer(() => tabStorage.remove(KEY))
