import { Network } from '@capacitor/network'
import { seam } from './seam'

export interface NetworkState {
  isConnected: boolean
  networkType: string
}

/** "wifi", "cellular", "unknown" or "none" (offline). */
export const networkType = seam('network.networkType', async (): Promise<{ networkType: string }> => {
  const { connectionType } = await Network.getStatus()
  return { networkType: connectionType }
})

export const onNetworkChange = seam('network.onNetworkChange', (fn: (state: NetworkState) => void): (() => void) => {
  const listening = Network.addListener('networkStatusChange', (status) =>
    fn({ isConnected: status.connected, networkType: status.connectionType }),
  )
  return () => void listening.then((handle) => handle.remove())
})
