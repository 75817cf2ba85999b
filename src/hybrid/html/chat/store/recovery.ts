import { watch } from 'vue'
import { after } from '@/host/clock'
import { isHidden } from '@/host/frame/kit'
import type { PelkoManager } from '../gateway/PelkoManager'
import type { ConversationList } from './conversationList'
import type { Failures } from './failures'
import type { History } from './history'
import type { Outbox, Outgoing } from './outbox'
import type { ChatState } from './state'

const FIRST_RETRY = 2000
const LONGEST_RETRY = 30_000
/** ms that a connection has to live: a gateway that is being restarted may take a login and end the connection at once. */
const STEADY = 10_000

interface Parts {
  state: ChatState
  failures: Failures
  manager: PelkoManager
  outbox: Outbox
  history: History
  list: ConversationList
  /** Makes the answers of what runs now stale. */
  isCurrent: () => () => boolean
}

/** Brings the chat up to date after a break, and keeps trying until the connection stands again. */
export function createRecovery({ state, failures, manager, outbox, history, list, isCurrent }: Parts) {
  /** Until the chat has opened, its failures are those of its start. */
  let isLaunched = false
  let running: Promise<void> | undefined
  let isWantedAgain = false
  /** since a connection has last held */
  let breaks = 0
  let cancelRetry = () => {}
  let cancelSteady = () => {}

  async function catchUp(): Promise<void> {
    const isValid = isCurrent()
    let sought: readonly Outgoing[] = []
    try {
      await manager.ensureConnected({ probe: true })
      if (!isValid()) return
      sought = outbox.inDoubt()
      const { activeConversationId: active } = state
      const wanted = new Set(sought.map(({ conversationId }) => conversationId))
      if (active !== undefined) wanted.add(active)
      const loads: Promise<unknown>[] = [...wanted].map((id) => history.loadHistoryOf(id))
      if (active === undefined) loads.push(list.load(1, true))
      await Promise.all(loads)
    } catch (failure) {
      sought = outbox.inDoubt()
      const isNews = isValid() && !isHidden() && !manager.isPushedOut.value
      if (isNews) failures.tell('connection', failure, '聊天连接恢复失败')
    }
    if (isValid() && !isHidden()) outbox.giveUp(sought)
  }

  /** Makes sure of the connection and loads what came meanwhile. */
  function recover(): Promise<void> {
    if (!isLaunched || isHidden() || manager.isPushedOut.value) return Promise.resolve()
    cancelRetry()
    // what runs may wait for an answer on a connection that has died since
    if (running) void manager.ensureConnected({ probe: true }).catch(() => {})
    running ??= catchUp().finally(() => {
      running = undefined
      const isLost = isWantedAgain && manager.state.value === 'disconnected'
      isWantedAgain = false
      if (isLost || manager.state.value === 'failed') connectAgain()
    })
    return running
  }

  /** At once when a connection that held is lost, and then after longer and longer waits. */
  function connectAgain(): void {
    if (manager.state.value === 'failed') breaks = Math.max(breaks, 1)
    const wait = breaks && Math.min(LONGEST_RETRY, FIRST_RETRY * 2 ** (breaks - 1))
    breaks++
    cancelRetry()
    if (wait) cancelRetry = after(wait, () => void recover())
    else void recover()
  }

  const stopWatching = watch(manager.state, (connection) => {
    cancelSteady()
    if (!isLaunched) return
    if (connection === 'connected') {
      cancelSteady = after(STEADY, () => (breaks = 0))
      failures.endConnection()
    } else if (connection === 'disconnected' && running) isWantedAgain = true
    else if (connection === 'disconnected' || (connection === 'failed' && !running)) connectAgain()
  })

  return {
    recover,
    begin(): void {
      isLaunched = true
    },
    clear(): void {
      isLaunched = isWantedAgain = false
      running = undefined
      breaks = 0
      cancelRetry()
      cancelSteady()
    },
    dispose: stopWatching,
  }
}
