import { isHandledAuthError } from '@/base/login/authError'

/** The buyer has decided so himself, or another one is logged in by now: there is nothing to tell. */
export class DroppedError extends Error {}

/** No page adds a word to it: the login prompt speaks, or there is nothing to tell. */
export const isSilent = (failure: unknown): boolean => isHandledAuthError(failure) || failure instanceof DroppedError
