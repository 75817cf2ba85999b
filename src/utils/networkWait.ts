import { every } from '@/host/clock'
import { networkType, onNetworkChange, type NetworkState } from '@/host/network'

const POLL_INTERVAL = 1000

/**
 * Requests made before the phone was online for the first time wait for that moment, so that a start without network
 * fills its first page by itself. Afterwards nothing waits any more: a lost connection is a failure to show.
 */
let seenConnected = false
let waiting: Promise<void> | undefined

const isConnectedNetwork = (state: Partial<NetworkState>): boolean =>
  state.isConnected !== false && state.networkType !== 'none' && (state.isConnected === true || !!state.networkType)

function firstConnection(): Promise<void> {
  return new Promise((resolve) => {
    const check = (state: Partial<NetworkState>) => {
      if (!isConnectedNetwork(state)) return
      seenConnected = true
      stopListening()
      stopPolling()
      resolve()
    }
    // a phone that can't tell counts as connected: the request itself will show
    const probe = () => void networkType().then(check, () => check({ isConnected: true }))
    const stopListening = onNetworkChange(check)
    const stopPolling = every(POLL_INTERVAL, probe)
    probe()
  })
}

export function waitForNetwork(): Promise<void> {
  if (seenConnected) return Promise.resolve()
  waiting ??= firstConnection()
  return waiting
}
