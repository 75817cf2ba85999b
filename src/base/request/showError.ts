import { invalidateEveryPage } from '@/base/navigation/refreshGate'
import { modal, toast } from '@/host/ui'
import { isSilent } from './droppedError'
import { ageEveryPage } from './behind'
import { RefusedError, UnknownEndError } from './request'

/** A toast holds no longer text than this. */
const TOAST_LENGTH = 7

/** What the engine says of a fault in the program tells a buyer nothing. */
const engineErrors = [TypeError, RangeError, ReferenceError, SyntaxError]

export function errorMessageOf(error: unknown, fallback: string): string {
  if (typeof error !== 'object' || error === null || engineErrors.some((kind) => error instanceof kind)) return fallback
  const { message, msg } = error as { message?: unknown; msg?: unknown }
  const texts = [message, msg].map((text) => (typeof text === 'string' ? text.trim() : ''))
  return texts.find(Boolean) ?? fallback
}

/** A text to read and close. */
export function showNotice(title: string, content: string): void {
  modal({ title, content, showCancel: false, confirmText: '知道了' }).catch(() => toast({ title: content }))
}

/** ms to read what nobody knows */
const UNKNOWN_SHOWN = 3000

/**
 * A text that stands, whatever the reason is, but for an unknown end, which is no failure. After an ended login the login
 * prompt speaks alone.
 */
export function showFailure(failure: unknown, title: string): void {
  if (isSilent(failure)) return
  if (!(failure instanceof UnknownEndError)) return toast({ title })
  toast({ title: failure.message, duration: UNKNOWN_SHOWN })
  invalidateEveryPage() // he is told to look, and must find what the server has
  ageEveryPage()
}

/** The server's words, where there are any, in a toast that goes by itself, however long they are. */
export function showErrorToast(failure: unknown, fallback: string): void {
  showFailure(failure, errorMessageOf(failure, fallback))
}

/** Tells the buyer what failed, in the server's words where there are any; he closes what is too long for a toast. */
export function showError(error: unknown, fallback: string, title = fallback): void {
  if (isSilent(error) || error instanceof UnknownEndError) return showFailure(error, fallback)
  const text = errorMessageOf(error, fallback)
  if ([...text].length > TOAST_LENGTH) showNotice(title, text)
  else toast({ title: text })
}

/** The server's own reason for a refusal, on which the buyer can act; for a lost answer a text that stands. */
export function showReason(failure: unknown, otherwise: string): void {
  if (failure instanceof RefusedError) showError(failure, otherwise, otherwise.split('，')[0])
  else showFailure(failure, otherwise)
}
