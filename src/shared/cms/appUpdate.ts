import type { AppVersionInfo } from './cms'

/** Nothing asks for a newer version yet, so there is none to offer. */
export const checkForUpdate = async (_force = false): Promise<AppVersionInfo | null> => null

export const shouldAutoOpen = (update: AppVersionInfo | null): update is AppVersionInfo => update !== null

export function promptUpdate(_update: AppVersionInfo): void {}
