/**
 * Types for install.mjs, so that TypeScript files can import it.
 */
export const root: string
export function ensureInstalled(): void
