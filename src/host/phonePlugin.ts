import { registerPlugin } from '@capacitor/core'

/** The app's own native plugin: what it needs of a phone and no official plugin offers. */
export const phonePlugin = registerPlugin<{
  /** this app's page in the system settings */
  openSettings(): Promise<void>
  /** `data` in Base64; rejects with the code "CANCELLED" or "DENIED" */
  saveImage(o: { name: string; data: string }): Promise<void>
  /** The answer's text as it came: the official plugin parses JSON and rounds large ids. "TIMEOUT" is a code. */
  fetchText(o: PhoneRequest): Promise<{ status: number; text: string }>
}>('BuyerPhone')

export interface PhoneRequest {
  method: string
  url: string
  headers: Record<string, string>
  body?: string
  /** ms, 0 for none */
  timeout: number
}
