import { onPhone } from './phone'
import { seam } from './seam'

export interface NetworkState {
  isConnected: boolean
  networkType: string
}

/**
 * "wifi", "cellular", "unknown" or "none" (offline). What cannot be read counts as connected. The first request waits
 * for this, so a browser answers by itself: the plugin would load a file for it.
 */
export const networkType = seam('network.networkType', async (): Promise<{ networkType: string }> => {
  if (!onPhone) return { networkType: navigator.onLine ? 'unknown' : 'none' }
  const { Network } = await import('@capacitor/network')
  const status = await Network.getStatus().catch(() => undefined)
  return { networkType: status?.connectionType ?? 'unknown' }
})

function followBrowser(fn: (state: NetworkState) => void): () => void {
  const tell = () => fn({ isConnected: navigator.onLine, networkType: navigator.onLine ? 'unknown' : 'none' })
  const kinds = ['online', 'offline']
  for (const kind of kinds) window.addEventListener(kind, tell)
  return () => kinds.forEach((kind) => window.removeEventListener(kind, tell))
}

export const onNetworkChange = seam('network.onNetworkChange', (fn: (state: NetworkState) => void): (() => void) => {
  if (!onPhone) return followBrowser(fn)
  const listening = import('@capacitor/network').then(({ Network }) =>
    Network.addListener('networkStatusChange', (status) =>
      fn({ isConnected: status.connected, networkType: status.connectionType }),
    ),
  )
  return () => void listening.then((handle) => handle.remove())
})

/** The buyer has asked the browser to spare his data. Safari doesn't tell. */
export const savesData = (): boolean =>
  'connection' in navigator && (navigator.connection as { saveData?: boolean }).saveData === true
