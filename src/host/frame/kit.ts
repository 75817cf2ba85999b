import { seam } from '../seam'
import type { HostBridge } from './bridge'
import { takeLease } from './tabLease'

export type { HostBridge, HostHttpRequest } from './bridge'
export { tabStorage } from './tabStorage'

// What a page inside one of the host's frames asks of its own document. Importing it needs no document.

/** False in a plain process. */
export const runsInPage = seam('kit.runsInPage', (): boolean => typeof document !== 'undefined')

export const bridge = seam('kit.bridge', (): HostBridge | undefined => window.hostBridge)
export const isBridgeReady = seam('kit.isBridgeReady', (): boolean => window.hostBridgeReady === true)
export const onBridgeReady = seam('kit.onBridgeReady', (fn: () => void): (() => void) =>
  listen(document, 'hostbridgeready', fn),
)

export const pageAddress = seam('kit.pageAddress', (): { path: string; query: URLSearchParams; hash: string } => ({
  path: location.pathname,
  query: new URLSearchParams(location.search),
  hash: location.hash,
}))
/** Leaves no entry in the history. */
export const replaceAddress = seam('kit.replaceAddress', (address: string): void =>
  history.replaceState(history.state, '', address),
)
export const historyBack = seam('kit.historyBack', (): void => history.back())
export const setDocumentTitle = seam('kit.setDocumentTitle', (text: string): void => {
  document.title = text
})
/** Blocks until the buyer has answered. */
export const showAlert = seam('kit.showAlert', (text: string): void => window.alert(text))

/**
 * In the frame that the app has for its own pages: not opened by itself, by a stranger's page, or by one that the web
 * viewer shows and that leads here. A frame of another origin tells nothing.
 */
export const isInApp = seam('kit.isInApp', (): boolean => window.frameElement?.hasAttribute('sandbox') === false)

/** Also while another page of the app lies over the one that shows this document. */
export const isHidden = seam('kit.isHidden', (): boolean => document.hidden || window.hostBridgeCovered === true)

function listen(target: EventTarget, name: string, fn: () => void): () => void {
  const listener = () => fn() // the same function may be registered twice
  target.addEventListener(name, listener)
  return () => target.removeEventListener(name, listener)
}

/**
 * "pageshow" comes once after loading too, "unload" when the document leaves for whatever reason, "back" for the system's
 * way back while the page keeps it (`bridge().keepBack`).
 */
export const on = seam(
  'kit.on',
  (event: 'visibility' | 'pageshow' | 'online' | 'unload' | 'back', fn: () => void): (() => void) => {
    if (event === 'back') return listen(document, 'hostbridgeback', fn)
    if (event !== 'visibility') return listen(window, event === 'unload' ? 'pagehide' : event, fn)
    const undo = [listen(document, 'visibilitychange', fn), listen(document, 'hostbridgecovered', fn)]
    return () => undo.forEach((step) => step())
  },
)

export interface FetchAnswer {
  ok: boolean
  status: number
  text(): Promise<string>
  bytes(): Promise<Uint8Array>
}

/** No cookies, no referrer, no time-out of its own. */
export const httpFetch = seam(
  'kit.httpFetch',
  async (
    url: string,
    o: { method: string; body?: string | FormData; headers?: Record<string, string>; signal?: AbortSignal },
  ): Promise<FetchAnswer> => {
    const answer = await fetch(url, { ...o, credentials: 'omit', referrerPolicy: 'no-referrer', cache: 'no-store' })
    return {
      ok: answer.ok,
      status: answer.status,
      text: () => answer.text(),
      bytes: async () => new Uint8Array(await answer.arrayBuffer()),
    }
  },
)

/** ms without a sign of progress after which an upload is given up */
const UPLOAD_PATIENCE = 30_000
/** Bytes a ms on a bad line. Where no progress is told, as by a phone that sends for the page, the size has to tell. */
const SLOWEST_UPLOAD = 20

/** Sends a form and answers whatever the server says. Rejects when it can't be reached or nothing moves any more. */
export const httpUpload = seam(
  'kit.httpUpload',
  (url: string, form: FormData, size: number): Promise<{ status: number; text: string }> =>
    new Promise((resolve, reject) => {
      const call = new XMLHttpRequest() // only this kind of request tells its progress
      const giveUp = () => {
        reject(new Error('上传失败，请检查网络'))
        call.abort()
      }
      let timer = setTimeout(giveUp, UPLOAD_PATIENCE + size / SLOWEST_UPLOAD)
      call.upload.onprogress = () => {
        clearTimeout(timer)
        timer = setTimeout(giveUp, UPLOAD_PATIENCE)
      }
      call.onload = () => resolve({ status: call.status, text: call.responseText })
      call.onerror = giveUp
      call.onloadend = () => clearTimeout(timer)
      call.open('POST', url)
      call.send(form)
    }),
)

export interface HostSocket {
  readonly readyState: 0 | 1 | 2 | 3
  /** One binary frame, which may be empty. Throws while connecting. */
  send(bytes: Uint8Array): void
  close(): void
  onopen: () => void
  onmessage: (bytes: Uint8Array) => void
  /** Exactly once: after `close()`, a refusal or a drop. */
  onclose: (e: { code: number; reason: string }) => void
}

/** Throws for an address that is no WebSocket address. */
export const openSocket = seam('kit.openSocket', (url: string): HostSocket => {
  // newer engines turn "https:" into "wss:" without a word
  if (!/^wss?:\/\//i.test(url)) throw new SyntaxError('No WebSocket address')
  const line = new WebSocket(url)
  line.binaryType = 'arraybuffer'
  const socket: HostSocket = {
    get readyState() {
      return line.readyState as HostSocket['readyState']
    },
    send: (bytes) => line.send(new Uint8Array(bytes)),
    close: () => line.close(),
    onopen() {},
    onmessage() {},
    onclose() {},
  }
  line.onopen = () => socket.onopen()
  line.onmessage = ({ data }: MessageEvent<ArrayBuffer | string>) =>
    socket.onmessage(typeof data === 'string' ? new TextEncoder().encode(data) : new Uint8Array(data))
  line.onclose = ({ code, reason }) => socket.onclose({ code, reason })
  return socket
})

/** Rejects with the browser's own error. */
export const browserPosition = seam(
  'kit.browserPosition',
  (): Promise<{ coords: { longitude: number; latitude: number } }> =>
    new Promise((resolve, reject) => navigator.geolocation.getCurrentPosition(resolve, reject)),
)

/** ms: a tab that the browser has put to sleep gives nothing free. */
const TURN_PATIENCE = 20_000

/**
 * Waits until no other tab holds this name, and answers what gives it free again. Where the engine has neither locks nor a
 * store every tab goes its own way.
 */
export const takeTabTurn = seam(
  'kit.takeTabTurn',
  (name: string): Promise<() => void> =>
    new Promise((resolve) => {
      const goOn = () => resolve(() => {})
      const { locks }: { locks?: LockManager } = navigator
      if (!locks) return void takeLease(name).then(resolve, goOn)
      const patience = new AbortController()
      setTimeout(() => patience.abort(), TURN_PATIENCE)
      locks.request(name, { signal: patience.signal }, () => new Promise<void>((free) => resolve(free))).catch(goOn)
    }),
)

export const canShareWorker = seam('kit.canShareWorker', (): boolean => typeof SharedWorker !== 'undefined')

/** The same worker for every page that starts it under this name. */
export const sharedWorker = seam(
  'kit.sharedWorker',
  (Worker: new (options: { name: string }) => SharedWorker, name: string): MessagePort => {
    const { port } = new Worker({ name })
    port.start()
    return port
  },
)
