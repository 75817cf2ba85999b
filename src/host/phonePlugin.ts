import { registerPlugin } from '@capacitor/core'

/** The app's own native plugin: what it needs of a phone and no official plugin offers. */
export const phonePlugin = registerPlugin<{
  /** this app's page in the system settings */
  openSettings(): Promise<void>
  /** rejects with the code "CANCELLED" or "DENIED" */
  saveImage(o: { path: string }): Promise<void>
}>('BuyerPhone')
