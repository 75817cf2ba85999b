import { registerPlugin } from '@capacitor/core'

/** The app's own native plugin: what it needs of a phone and no official plugin offers. */
export const phonePlugin = registerPlugin<{
  /** this app's page in the system settings */
  openSettings(): Promise<void>
  /** `data` in Base64; rejects with the code "CANCELLED" or "DENIED" */
  saveImage(o: { name: string; data: string }): Promise<void>
}>('BuyerPhone')
