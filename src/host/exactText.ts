import { registerPlugin, type PluginListenerHandle } from '@capacitor/core'
import type { PhoneRequest } from './frame/bridge'

/** The app's only native code, for Android: `scripts/phone/native/`. */
export const exactText = registerPlugin<{
  request(o: PhoneRequest): Promise<{ status: number; text: string; headers: Record<string, string> }>
  /** Writes the answer into the file, unless the server refuses. */
  download(o: { url: string; path: string; timeout: number }): Promise<{ status: number }>
  addListener(event: 'progress', fn: (step: { url: string }) => void): Promise<PluginListenerHandle>
}>('ExactText')
