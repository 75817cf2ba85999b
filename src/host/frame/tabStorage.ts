import { seam } from '../seam'

/** Lives as long as the tab, so that a reloaded page finds its things again. */
export const tabStorage = {
  get: seam('kit.tabStorage.get', (key: string): string | null => sessionStorage.getItem(key)),
  set: seam('kit.tabStorage.set', (key: string, value: string): void => sessionStorage.setItem(key, value)),
  remove: seam('kit.tabStorage.remove', (key: string): void => sessionStorage.removeItem(key)),
}
