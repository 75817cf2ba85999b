import type { FrameMessage, HostMessage } from './bridge'
import { phoneRequests } from './phoneRequest'

// The host's side of an embedded page: a classic script at "/hybrid/html/js/host-bridge.js", which the page loads
// before its own.

/** A sandboxed page has no origin of its own, but its address still names the host's. */
const home = location.protocol.startsWith('http') ? location.origin : '*'

const tell = (message: FrameMessage) => window.parent.postMessage(message, home)

/** In a sandboxed page the browser's stores throw, and the map script does not expect that. */
function ensureStorage(name: 'localStorage' | 'sessionStorage') {
  try {
    void window[name]
  } catch {
    const items = new Map<string, string>()
    const value = {
      getItem: (key: string) => items.get(key) ?? null,
      setItem: (key: string, text: string) => void items.set(key, String(text)),
      removeItem: (key: string) => void items.delete(key),
      clear: () => items.clear(),
      key: (index: number) => [...items.keys()][index] ?? null,
      get length() {
        return items.size
      },
    }
    Object.defineProperty(window, name, { value, configurable: true })
  }
}

/** The host tells a page of its own origin; a sandboxed one may not even ask. */
function onPhone(): boolean {
  try {
    return window.parent.Capacitor?.isNativePlatform?.() === true
  } catch {
    return false
  }
}

/**
 * Android gives this document the app's own ways to send, but listens to the outermost one alone: here all that isn't a
 * GET would wait for ever. The browser's own ways come back.
 */
function sendByBrowser() {
  const { CapacitorWebFetch, CapacitorWebXMLHttpRequest } = window
  if (CapacitorWebFetch) window.fetch = CapacitorWebFetch
  if (CapacitorWebXMLHttpRequest) window.XMLHttpRequest = CapacitorWebXMLHttpRequest.fullObject
}

function followTitle() {
  let told = ''
  const follow = () => {
    if (document.title && document.title !== told) tell({ bridge: 'title', title: (told = document.title) })
  }
  new MutationObserver(follow).observe(document.head, { childList: true, subtree: true, characterData: true })
  follow()
}

/** A page whose script or styles are missing is loaded too, as an empty one. It can do without pictures. */
function tellLife(): () => () => void {
  let isBroken = false
  let awaitsPart = false
  const onError = ({ target }: Event) => {
    const isOwnScript = target instanceof HTMLScriptElement && !target.async // others it fetches itself, and sees fail
    isBroken ||= target === window || isOwnScript || (target instanceof HTMLLinkElement && target.rel === 'stylesheet')
  }
  window.addEventListener('error', onError, true)
  document.addEventListener('DOMContentLoaded', () => {
    window.removeEventListener('error', onError, true)
    if (!isBroken) tell({ bridge: awaitsPart ? 'awaitsPart' : 'alive' })
  })
  return () => {
    awaitsPart = true
    return () => {
      awaitsPart = false
      if (!isBroken) tell({ bridge: 'alive' })
    }
  }
}

ensureStorage('localStorage')
ensureStorage('sessionStorage')
sendByBrowser()

if (window.parent !== window) {
  const { HttpRequest, settle } = phoneRequests(tell)
  window.addEventListener('message', ({ source, data }: MessageEvent<HostMessage | undefined>) => {
    if (source !== window.parent) return
    if (data?.bridge === 'answer') return settle(data)
    if (data?.bridge === 'back') {
      tell({ bridge: 'heardBack' })
      return void document.dispatchEvent(new Event('hostbridgeback'))
    }
    if (data?.bridge !== 'covered') return
    window.hostBridgeCovered = data.covered
    document.dispatchEvent(new Event('hostbridgecovered'))
  })
  window.hostBridge = {
    navigateTo: ({ url }) => tell({ bridge: 'navigateTo', url }),
    navigateBack: ({ delta }) => tell({ bridge: 'navigateBack', delta }),
    postMessage: ({ data }) => tell({ bridge: 'postMessage', data }),
    keepBack: (isKept) => tell({ bridge: 'keepBack', isKept }),
    awaitPart: tellLife(),
    ...(onPhone() && { HttpRequest }),
  }
  window.hostBridgeReady = true
  document.dispatchEvent(new Event('hostbridgeready'))
  tell({ bridge: 'ready' })
  followTitle()
}
