import { ref, type Ref } from 'vue'
import { isSessionValid, readSession } from '@/base/login/session'
import { toText } from '@/base/values'
import { onPageUnload } from '@/host/pages'

/** What was typed when the login ended. After the login the page opens anew, and the same buyer goes on. */
let interrupted: { key: string; typed: object } | undefined

/** A form over a record of the server. What the buyer has changed stays when an answer comes later. */
export function useDraft<T extends object>(initial: Readonly<T>) {
  const form = ref({ ...initial }) as Ref<T>
  /** What the form would show if the buyer had changed nothing. */
  let original: T = { ...initial }

  function typed(): Partial<T> {
    const fields = Object.keys(original) as (keyof T)[]
    const changed = fields.filter((field) => form.value[field] !== original[field])
    return Object.fromEntries(changed.map((field) => [field, form.value[field]])) as Partial<T>
  }
  const isChanged = () => Object.keys(typed()).length > 0

  function takeAnswer(answer: Partial<T>): void {
    const kept = typed()
    original = { ...original, ...answer }
    form.value = { ...original, ...kept }
  }

  const userId = toText(readSession().userInfo?.userId)
  let key = ''
  onPageUnload(() => {
    if (!isSessionValid() && isChanged()) interrupted = { key, typed: typed() }
  })

  /** On load of the page: `record` tells this form from others. */
  function resumeDraft(record: string): void {
    key = `${record} ${userId}`
    if (interrupted?.key === key) Object.assign(form.value, interrupted.typed)
    interrupted = undefined
  }

  return { form, isChanged, takeAnswer, resumeDraft }
}
