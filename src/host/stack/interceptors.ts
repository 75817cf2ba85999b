/*
 * Keeps the interceptors of all navigations in one list: a navigation asks those of its kind
 * first, and calls what it gets back once it has succeeded.
 */
import { callSafely } from '../callSafely'

export type NavigationKind = 'push' | 'replace' | 'relaunch' | 'switchTab' | 'back'
export interface Interceptor {
  /** false cancels the navigation */
  before?(args: { url?: string; count?: number }): void | false
  success?(): void
}

let installed: { kind: NavigationKind; interceptor: Interceptor }[] = []

export function addInterceptor(kind: NavigationKind, interceptor: Interceptor): () => void {
  const entry = { kind, interceptor }
  installed.push(entry)
  return () => {
    // Compares the entry, not the interceptor, so one that was installed twice loses just this
    // installation.
    installed = installed.filter((other) => other !== entry)
  }
}

/** Asks all in order of installation. Undefined: one cancelled; else what to call after success. */
export function intercept(kind: NavigationKind, args: { url?: string; count?: number }): (() => void) | undefined {
  const asked = installed.filter((entry) => entry.kind === kind).map((entry) => entry.interceptor)
  // Stops at the first false: later ones are not asked, and none hears of success.
  const cancelled = asked.some((interceptor) => callSafely(() => interceptor.before?.(args)) === false)
  if (cancelled) return undefined
  return () => asked.forEach((interceptor) => callSafely(() => interceptor.success?.()))
}
