/**
 * Types the browser lookups: `undefined` means none was found, where `requireChromium` exits
 * instead.
 */
export function findChromium(): string | undefined
export function requireChromium(): string
export function findOldChromium(): string | undefined
