/**
 * Types for page.mjs, whose plain JavaScript carries none for its importers.
 */
export function claimPage(): Promise<void>
export function startApp(o: { sandbox: string; entries: string[]; ahead: string }): Promise<void>
