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

/** A phone that can't tell counts as connected: the request itself will show. */
const isConnected = (): Promise<boolean> => networkType().then(isConnectedNetwork, () => true)

async function firstConnection(): Promise<void> {
  if (!(await isConnected())) await connection()
  seenConnected = true
}

function connection(): Promise<void> {
  return new Promise((resolve) => {
    const check = (connected: boolean) => {
      if (!connected) return
      stopListening()
      stopPolling()
      resolve()
    }
    const stopListening = onNetworkChange((state) => check(isConnectedNetwork(state)))
    const stopPolling = every(POLL_INTERVAL, () => void isConnected().then(check))
  })
}

export function waitForNetwork(): Promise<void> {
  if (seenConnected) return Promise.resolve()
  waiting ??= firstConnection()
  return waiting
}
