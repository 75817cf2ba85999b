/*
 * Runs the built app in Chromium as though it sat in a Capacitor web view on Android or iOS.
 * `newPhone` starts a sandbox server and a browser, and `nativePhone` keeps the phone's state in
 * closures. `start` opens a page whose injected script sends plugin calls to `onCall`, which looks
 * them up in `plugins` and replies through `answerTo`. Web requests go another way: `serve`
 * answers for the app's own origin, and `pass` forwards platform addresses to the sandbox.
 * Preferences, rights, files and opened links outlive a restart, while listeners don't, so `tell`
 * works only once the running app has subscribed.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { extname } from 'node:path'
import { chromium, type Browser, type Frame, type Page, type Route } from 'playwright'
import { onTestFinished } from 'vitest'
import { startSandbox } from '../../sandbox/serve'
import { testedApp } from '../../scripts/build.mjs'
import { findChromium } from '../../scripts/chromium.mjs'
import { root } from '../../scripts/install.mjs'
import { sandboxAddress } from '../../scripts/phone/sandbox/pages'
import { phoneScreen } from './phone'

type PhoneSystem = 'android' | 'ios'
type Right = 'granted' | 'denied' | 'prompt'
type Options = Record<string, unknown>

interface PhoneOptions {
  /** Android's version: 28 for Android 9, 33 for 13 */
  sdk?: number
  /** folder of a package for emulators: nobody answers at the platform's https addresses then */
  sandboxBuild?: string
}

/** Where the phone's web view finds the app package. iOS has a scheme of its own there, which Chromium can't. */
const home = 'https://localhost'
const photo = `${root}sandbox/media/files/file/invoice.png`
const types: Record<string, string> = {
  '.html': 'text/html',
  '.js': 'text/javascript',
  '.css': 'text/css',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
}

/**
 * Plugin handlers throw this to reject a call. The catch in `onCall` reads `code`, `message` and
 * `data` from it and shapes them for the platform. An ordinary Error takes the same way, but
 * without a code.
 */
class Refused extends Error {
  constructor(
    readonly code: string,
    message: string,
    readonly data?: object,
  ) {
    super(message)
  }
}

interface FormPart {
  key: string
  value: string
  type: 'string' | 'base64File'
  contentType?: string
  fileName?: string
}

/**
 * Turns the form entries that cross the bridge as plain JSON back into a real form. Files travel
 * as base64 text and are decoded to bytes here. `append` keeps entries that share a key, where
 * `set` would replace the earlier ones.
 */
function formOf(parts: FormPart[]): FormData {
  const form = new FormData()
  for (const { key, value, type, contentType, fileName } of parts) {
    if (type === 'string') form.append(key, value)
    else form.append(key, new Blob([Buffer.from(value, 'base64')], { type: contentType }), fileName)
  }
  return form
}

/** The methods that the native side of each plugin offers, read from its sources. */
function pluginHeaders(system: PhoneSystem) {
  const { dependencies } = JSON.parse(readFileSync(`${root}package.json`, 'utf8')) as { dependencies: object }
  const plugins = Object.keys(dependencies).filter((name) => /^(@capacitor(-\w+)?\/|capacitor-)/.test(name))
  const sources = [...plugins.map((name) => `${name}/${system}`), `@capacitor/${system}`]
    .map((place) => `${root}node_modules/${place}`)
    .filter((folder) => existsSync(folder))
    .flatMap((folder) => readdirSync(folder, { recursive: true }).map((file) => `${folder}/${String(file)}`))
    .filter((file) => /(?<!Test)\.(java|kt|swift)$/.test(file))
    .map((file) => readFileSync(file, 'utf8'))
  const patterns = {
    android: {
      name: /@CapacitorPlugin\(\s*name = "(\w+)"/,
      method:
        /@PluginMethod(?:\(returnType = PluginMethod\.RETURN_(\w+)\))?\s+(?:@\w+(?:\(.*\))?\s+)*(?:override |public |fun |void )+(\w+)\(/g,
    },
    ios: {
      name: /jsName = "(\w+)"/,
      method: /(?:CAPPluginMethod|\.init)\((?:name: "|selector: #selector\()(\w+)[")], returnType: (\w+)\)/g,
    },
  }[system]
  // These come with the plugins' base class, so the sources needn't declare them. The two names
  // ending in `Listener` get no return type, and JSON leaves an undefined one out of the header.
  // `removeAllListeners` ends in an s and therefore counts as a promise.
  const shared = ['addListener', 'removeListener', 'removeAllListeners', 'checkPermissions', 'requestPermissions']
  const inherited = shared.map((name) => ({ name, rtype: /Listener$/.test(name) ? undefined : 'promise' }))
  return sources.flatMap((source) => {
    // Only a source that names a plugin counts, and only methods in that same file are found for
    // it. Helper classes yield an empty list, which `flatMap` removes.
    const name = patterns.name.exec(source)?.[1]
    if (!name) return []
    const own = [...source.matchAll(patterns.method)].map(([, first = '', second = '']) => {
      const [method, type] = system === 'ios' ? [first, second] : [second, first]
      return { name: method, rtype: /callback/i.test(type) ? 'callback' : /none/i.test(type) ? undefined : 'promise' }
    })
    return { name, methods: [...inherited, ...own] }
  })
}

/** The app's own plugin, in the words that Capacitor passes on. */
const exactText = {
  name: 'ExactText',
  methods: [
    { name: 'request', rtype: 'promise' },
    { name: 'download', rtype: 'promise' },
    { name: 'addListener' },
    { name: 'removeListener' },
  ],
}

/** Runs in the web view before the app's own scripts, as the phone's part of Capacitor puts them there. */
function startScript(system: PhoneSystem): string {
  // The bridge script is read from the installed Capacitor package, so the app talks through the
  // same code as on a phone.
  const bridge = {
    android: 'android/capacitor/src/main/assets/native-bridge.js',
    ios: 'ios/Sources/Capacitor/assets/native-bridge.js',
  }[system]
  const headers = [
    ...pluginHeaders(system),
    ...(system === 'android' ? [exactText] : []),
    { name: 'KelvWechatMiniapp', methods: [{ name: 'launchWechatMiniProgram', rtype: 'promise' }] },
  ]
  // Both ways end in `callPhone`, the binding that `start` exposes. Android's bridge posts text
  // already, while iOS posts an object, which has to be made text because `onCall` parses JSON.
  // The object must exist before the bridge script runs, hence its place in the script below.
  const toPhone = {
    android: 'window.androidBridge = { postMessage: (text) => callPhone(text) }',
    ios: 'window.webkit = { messageHandlers: { bridge: { postMessage: (call) => callPhone(JSON.stringify(call)) } } }',
  }[system]
  // Android runs it in every frame of the app's origin, iOS in the outermost alone
  return `if (location.origin === '${home}' && (${system === 'android'} || window === top)) {
    window.Capacitor = { DEBUG: false, isLoggingEnabled: false, Plugins: {} }
    window.CapacitorNativeConfig = { cookiesEnabled: false, httpEnabled: true }
    window.WEBVIEW_SERVER_URL = '${home}'
    ${toPhone};
    ${readFileSync(`${root}node_modules/@capacitor/${bridge}`, 'utf8')}
    window.Capacitor.PluginHeaders = ${JSON.stringify(headers)}
  }`
}

/**
 * A phone as the app's web view sees it: the script through which the app speaks to it is Capacitor's own, and behind it
 * this answers as the plugins do. */
function nativePhone(
  system: PhoneSystem,
  browser: Browser,
  sandboxPort: number,
  { sdk = 33, sandboxBuild = '' }: PhoneOptions,
) {
  const dist = sandboxBuild || testedApp
  const preferences = new Map<string, string>()
  const rights: Record<'camera' | 'photos' | 'location', Right> = {
    camera: 'prompt',
    photos: 'prompt',
    location: 'prompt',
  }
  /** what the app has opened, newest last */
  const opened: Options[] = []
  /** by their address on the phone */
  const files = new Map<string, Buffer>()
  // Maps `App.appUrlOpen` and the like to the callback id under which the app subscribed. A later
  // subscription to the same event replaces the earlier one.
  const listeners = new Map<string, string>()
  /** calls that no plugin here answers: the test shall know them */
  const unanswered: string[] = []

  const platform = sandboxBuild ? `${sandboxAddress}/` : 'https://'
  const sandbox = (address: string) => {
    const { href: url } = new URL(address) // a host alone has the path "/"
    if (!url.startsWith(platform)) throw new Error(`Nobody answers at ${url}`)
    return url.replace(platform, `http://127.0.0.1:${sandboxPort}/`)
  }
  // A right still at 'prompt' becomes 'denied' for good, so a later `checkPermissions` reports the
  // refusal even after a restart. A test has to set 'granted' in `rights` before the app asks.
  // When granted, this returns nothing and the caller goes on.
  const ask = (right: keyof typeof rights, code: string) => {
    if (rights[right] === 'prompt') rights[right] = 'denied' // the buyer refuses whatever a test has not allowed
    if (rights[right] === 'denied') throw new Refused(code, 'User denied access')
  }

  /** An answer that is no refusal becomes the file. */
  async function load({ url, path }: Options): Promise<number> {
    // The status goes back to the caller in either case, since the two users differ:
    // `downloadFile` rejects from 400 on, while `ExactText.download` hands the number to the app.
    // After a failed answer, whatever was stored under that path stays as it was.
    const answer = await fetch(sandbox(String(url)))
    if (answer.ok) files.set(String(path), Buffer.from(await answer.arrayBuffer()))
    return answer.status
  }

  /** Below Android 11 the plugin wants two rights that the app doesn't declare, wherever the file lies. */
  function askForStorage() {
    // Android 11 is API level 30, so the default of 33 passes and 28 is refused. Both transfers
    // call this first, so a refused one sends no request.
    if (system === 'android' && sdk < 30) throw new Refused('OS-PLUG-FLTR-0006', 'user denied permission request.')
  }

  async function send(o: Options, body: string | FormData | undefined) {
    const headers = o.headers as Record<string, string>
    // A call that names no method is sent as POST. With a form as body, fetch writes the content
    // type itself, including the boundary, unless the headers already hold one.
    const answer = await fetch(sandbox(String(o.url)), { method: String(o.method ?? 'POST'), headers, body })
    return { status: answer.status, text: await answer.text(), headers: Object.fromEntries(answer.headers) }
  }

  // Looked up by plugin id, then by method name. What a handler returns, or its promise resolves
  // to, becomes the `data` of a successful answer, and what it throws becomes the error. Handlers
  // with `void` succeed without data.
  const plugins: Record<string, Record<string, (o: Options) => unknown>> = {
    Preferences: {
      keys: () => ({ keys: [...preferences.keys()] }),
      // A missing key has to answer null: an undefined value would vanish from the JSON sent to
      // Android.
      get: ({ key }) => ({ value: preferences.get(String(key)) ?? null }),
      set: ({ key, value }) => void preferences.set(String(key), String(value)),
      remove: ({ key }) => void preferences.delete(String(key)),
    },
    App: {
      getInfo: () => ({ name: '酥禾仓', id: 'com.suhecang.buyer', version: '1.0.0', build: '10000' }),
      // `launchUrl` is set by `start` before the page loads, and is read only when the app asks.
      // After a start without a link the answer has no data.
      getLaunchUrl: () => launchUrl && { url: launchUrl },
      exitApp: () => undefined,
    },
    Network: { getStatus: () => ({ connected: true, connectionType: 'wifi' }) },
    Camera: {
      checkPermissions: () => ({ camera: rights.camera, photos: rights.photos }),
      takePhoto: () => ask('camera', 'OS-PLUG-CAMR-0003'),
      chooseFromGallery() {
        ask('photos', 'OS-PLUG-CAMR-0005')
        return { results: [{ webPath: `${home}/_capacitor_file_/photo.png`, metadata: { format: 'png', size: 9000 } }] }
      },
    },
    Geolocation: {
      checkPermissions: () => ({ location: rights.location, coarseLocation: rights.location }),
      getCurrentPosition: () => ask('location', 'OS-PLUG-GLOC-0003'),
    },
    NativeSettings: { open: (o) => void opened.push(o) },
    AppLauncher: {
      canOpenUrl: () => ({ value: true }),
      // `push` returns the new length, at least 1, so this records the link and reports
      // `completed: true` in one step.
      openUrl: (o) => ({ completed: opened.push(o) > 0 }),
    },
    KelvWechatMiniapp: { launchWechatMiniProgram: (o) => void opened.push(o) },
    CapacitorHttp: {
      async request(o) {
        const { 'Content-Type': _, ...others } = o.headers as Record<string, string> // a form's names its own border
        const isForm = o.dataType === 'formData'
        // Three kinds of body: form entries are rebuilt, other objects become JSON, and text goes
        // out as it is. Only the form loses its given content type, because the boundary is known
        // to fetch alone.
        const body = isForm
          ? formOf(o.data as FormPart[])
          : typeof o.data === 'object'
            ? JSON.stringify(o.data)
            : o.data
        const { status, text, headers } = await send(
          isForm ? { ...o, headers: others } : o,
          body as string | FormData | undefined,
        )
        // Header names from fetch are in lower case, so this lookup works however the server wrote
        // them. An answer without the JSON type stays text.
        const isJson = headers['content-type']?.includes('application/json')
        return { url: o.url, status, headers, data: isJson ? JSON.parse(text) : text }
      },
    },
    Filesystem: {
      mkdir: () => undefined,
      getUri: ({ path }) => ({ uri: `file:///cache/${String(path)}` }),
      writeFile({ path, data, encoding }) {
        // With an encoding the data is plain text, without one it is base64. The key is the same
        // address that `getUri` gives, which lets an upload find the file by its full path.
        files.set(`file:///cache/${String(path)}`, Buffer.from(String(data), encoding ? 'utf8' : 'base64'))
        return { uri: `file:///cache/${String(path)}` }
      },
      deleteFile: ({ path }) => void files.delete(`file:///cache/${String(path)}`),
    },
    FileTransfer: {
      async downloadFile(o) {
        askForStorage()
        const status = await load(o)
        if (status >= 400) throw new Refused('OS-PLUG-FLTR-0010', 'HTTP error', { httpStatus: status })
        return { path: o.path }
      },
      async uploadFile(o) {
        askForStorage()
        // without a content type, written just so, the plugin sends a form
        const isBody = 'Content-Type' in (o.headers as object)
        const body = isBody ? files.get(String(o.path))?.toString() : new FormData()
        const { status, text, headers } = await send(o, body)
        if (status >= 400) throw new Refused('OS-PLUG-FLTR-0010', 'HTTP error', { httpStatus: status, body: text })
        return { responseCode: String(status), response: text, headers }
      },
    },
    ExactText: {
      async request(o) {
        // A status of 400 or more is returned as data here, unlike in `FileTransfer`. Only a
        // request that gets no answer at all is rejected.
        return send(o, o.body as string | undefined)
      },
      download: async (o) => ({ status: await load(o) }),
    },
    FileViewer: { openDocumentFromLocalPath: (o) => void opened.push(o) },
    Media: {
      getAlbumsPath: () => ({ path: '/albums' }),
      createAlbum: () => undefined,
      savePhoto: () => ask('photos', 'accessDenied'),
    },
  }

  // Hands a result to the bridge inside the page. Android's side takes a message event holding
  // JSON text, iOS's takes the object itself. Which one applies is seen from `androidBridge`,
  // which the start script sets on Android alone.
  const answerTo = (page: Page, answer: object) =>
    page
      .evaluate((result) => {
        const { androidBridge, Capacitor } = window as unknown as {
          androidBridge?: { onmessage(event: { data: string }): void }
          Capacitor: { fromNative(result: object): void }
        }
        if (androidBridge) androidBridge.onmessage({ data: JSON.stringify(result) })
        else Capacitor.fromNative(result)
      }, answer)
      .catch(() => {}) // the web view is gone

  // Entry for everything the web view posts. Script errors and console output are dropped first,
  // then calls from inner frames. A subscription gets no reply now: its callback id is kept until
  // `tell` uses it.
  async function onCall({ page, frame }: { page: Page; frame: Frame }, text: string) {
    const { callbackId, pluginId, methodName, options = {}, type } = JSON.parse(text)
    if (type === 'js.error' || pluginId === 'Console') return
    if (frame !== page.mainFrame()) return // Android hears the outermost frame alone, and says nothing to the others
    if (methodName === 'addListener') return void listeners.set(`${pluginId}.${options.eventName}`, callbackId)
    if (methodName === 'removeListener') return
    // `save: false` lets the bridge forget the callback after this one answer. Events sent by
    // `tell` carry `save: true`, since they may come again.
    const answer = { callbackId, pluginId, methodName, save: false }
    try {
      const method = plugins[pluginId]?.[methodName]
      // An unknown method is noted and still answered as a success without data. The app doesn't
      // hang on it, and a test can check that `unanswered` is empty.
      if (!method) unanswered.push(`${pluginId}.${methodName}`)
      const data = await method?.(options)
      await answerTo(page, { ...answer, success: true, data })
    } catch (failure) {
      const { code, message, data } = failure as Refused
      // For an HTTP 404, iOS gives `{ httpStatus: 404, code, message }` and Android `{ data: {
      // httpStatus: 404 }, code, message }`. Code and message come last in the spread, so extra
      // data can't overwrite them.
      const error = system === 'ios' ? { ...data, code, message } : { data, code, message }
      await answerTo(page, { ...answer, success: false, error })
    }
  }

  const pass = async (route: Route, url: string) => {
    const request = route.request()
    const headers = { ...request.headers() }
    // The header names the original host, while the request now goes to the local sandbox.
    delete headers.host
    const sent = request.postDataBuffer()
    const body = sent ? new Uint8Array(sent) : undefined
    const answer = await fetch(sandbox(url), { method: request.method(), headers, body }).catch(() => undefined)
    if (!answer) return route.abort()
    // Fetch has already unpacked the body. If the old encoding and length were passed on, the
    // browser would try to unpack it again or expect the wrong size.
    const { 'content-encoding': _, 'content-length': __, ...rest } = Object.fromEntries(answer.headers)
    return route.fulfill({ status: answer.status, headers: rest, body: Buffer.from(await answer.arrayBuffer()) })
  }

  function serve(route: Route) {
    const { pathname, searchParams } = new URL(route.request().url())
    if (pathname.startsWith('/_capacitor_http_interceptor_')) return pass(route, searchParams.get('u') ?? '')
    if (pathname.startsWith('/_capacitor_file_/')) {
      const kept = files.get(`file://${decodeURI(pathname).replace('/_capacitor_file_', '')}`)
      return route.fulfill(kept ? { body: kept } : { path: photo })
    }
    // A path without an extension is a route of the app, so `/pages/order/list` gets `index.html`.
    // A path with one must exist in the package, or the answer is 404.
    const file = `${dist}${extname(pathname) ? decodeURI(pathname) : '/index.html'}`
    if (!existsSync(file)) return route.fulfill({ status: 404 })
    return route.fulfill({ body: readFileSync(file), contentType: types[extname(file)] ?? 'application/octet-stream' })
  }

  let running: Page | undefined
  let launchUrl: string | undefined

  /** Begins a new process. Of the one before nothing is left but what the phone keeps: the web view's stores are empty. */
  async function start(link?: string): Promise<Page> {
    launchUrl = link
    // The old context closes before the listeners are cleared, because their callback ids mean
    // nothing to a new page. The binding, the script and the routes must all be in place before
    // `goto`, or the app would start without its phone.
    await running?.context().close()
    listeners.clear()
    const context = await browser.newContext(phoneScreen)
    await context.exposeBinding('callPhone', (from, text: string) => onCall(from, text))
    await context.addInitScript(startScript(system))
    await context.route(/^https:\/\/[^/]+\.sandbox\.test\//, (route) =>
      sandboxBuild ? route.abort() : pass(route, route.request().url()),
    )
    // Playwright prefers the route registered last, so this one wins over the rule above wherever
    // both match.
    if (sandboxBuild) await context.route(`${platform}**`, (route) => pass(route, route.request().url()))
    await context.route(`${home}/**`, serve)
    const page = (running = await context.newPage())
    page.setDefaultTimeout(15_000)
    await page.goto(`${home}/`)
    return page
  }

  /** What the phone reports by itself: the app went to the background, a link opened it. */
  async function tell(event: string, data: object = {}) {
    // An event without a subscriber throws rather than getting lost, so a test that comes too
    // early fails with a clear reason.
    const callbackId = listeners.get(event)
    if (!running || !callbackId) throw new Error(`The app does not listen to ${event}`)
    await answerTo(running, { callbackId, success: true, save: true, data })
  }
  const show = (isShown: boolean) =>
    system === 'ios' ? tell(isShown ? 'App.resume' : 'App.pause') : tell('App.appStateChange', { isActive: isShown })

  // These are the live objects, not copies: a test may fill them before `start` and read them at
  // any time after.
  return {
    start,
    preferences,
    rights,
    opened,
    files,
    unanswered,
    leave: () => show(false),
    /** The buyer returns by the address that the other app was given. */
    async comeBack(url: string) {
      // The app is in front again before it hears of the link, so its handlers for returning run
      // first.
      await show(true)
      await tell('App.appUrlOpen', { url })
    },
  }
}

/** A phone with a sandbox of its own; both end with the test. */
export async function newPhone(system: PhoneSystem, options: PhoneOptions = {}) {
  const sandbox = await startSandbox()
  onTestFinished(() => sandbox.close())
  const browser = await chromium.launch({
    executablePath: findChromium(),
    args: ['--disable-features=LocalNetworkAccessChecks'], // the chat's server is on this machine
  })
  // Each closer is registered as soon as its resource exists, so the sandbox is also closed when
  // the browser fails to launch. This only works inside a running test.
  onTestFinished(() => browser.close())
  return { sandbox, phone: nativePhone(system, browser, sandbox.port, options) }
}
