/*
 * Drives the page stack in a real browser and compares the notes that pages leave, the names on
 * the stack and the address. One app is mounted for all tests: the first test reads the notes of
 * its launch, and the later ones go back to a single home page through `startOver`. Probe pages
 * write into one shared list under the `n` of their query, and `seen` empties that list, so an
 * expectation covers what came since the last look. Navigations take effect in a later turn, which
 * is why the tests await them before they look.
 */
import { cdp } from 'vitest/browser'
import { beforeAll, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import { defineComponent, h, onMounted } from 'vue'
import { nextTurn } from './clock'
import { openLayer } from './layers'
import { chooseLocation } from './location'
import * as host from './pages'
import { pressBack } from './stack/systemBack'
import { createHostApp, onAppHide, onAppLaunch, onAppShow, type RouteRecord } from './start'
import { emitApp } from './testing'
import { actionSheet } from './ui'

// Without this the development build of Vue keeps every component for devtools that may still come.
vi.hoisted(() => Object.assign(window, { __VUE_DEVTOOLS_GLOBAL_HOOK__: { emit() {}, on() {} } }))

const events: string[] = []
const note = (text: string) => void events.push(text)
/** What has happened since the last look. */
const seen = () => events.splice(0)

/**
 * One weak reference for each probe page that was set up; the random test counts how many still
 * resolve after a garbage collection.
 */
let alive: WeakRef<object>[] = []
/**
 * This switch lets the probe page use up a system back press, the next one lets the part inside it
 * do so once.
 */
let takesBack = false
let isSheetOpen = false

/** Notes each event with the name it was opened under, and tells its opener when it closes. */
const ProbePage = defineComponent(() => {
  // The hooks below share this variable, so a page is still known by its name at unload. A "?" in
  // the notes would mean that an event came before load.
  let name = '?'
  const channel = host.openerChannel()
  const holdPlace = host.placeHolder()
  host.onPageLoad((query) => {
    name = query.n ?? ''
    // A query with `isLong` makes the page claim a place worth keeping, which the tests of a page
    // set aside depend on.
    if (query.isLong) holdPlace()
    note(`${name} load`)
  })
  host.onPageShow(() => note(`${name} show`))
  host.onPageReady(() => note(`${name} ready`))
  host.onPageHide(() => note(`${name} hide`))
  host.onPageResize(() => note(`${name} resize`))
  host.onPageUnload(() => {
    note(`${name} unload`)
    channel?.emit('closed', name)
  })
  host.onSystemBack(() => {
    if (takesBack) note(`${name} stays`)
    return takesBack
  })
  onMounted(() => note(`${name} mounted`))

  // The render function refers to this object, so whatever holds on to the rendering of a closed
  // page keeps the weak reference resolvable too.
  const held = { name: () => name }
  alive.push(new WeakRef(held))
  // The height gives the page's area room to scroll, as the tests that scroll to 700 need.
  return () => h('div', { style: 'height: 3000px' }, [h('input', { onInput: held.name }), h(Part)])
})
/**
 * Registers page hooks from a child component. Its load is noted after the page's own, but its
 * back handler is asked before the page's.
 */
const Part = defineComponent(() => {
  host.onPageLoad(({ n }) => note(`${n} part load`))
  host.onSystemBack(() => {
    if (!isSheetOpen) return false
    note('sheet closes')
    isSheetOpen = false
    return true
  })
  return () => h('i')
})

/**
 * The executor of a promise runs at once, so `sendFile` is already the real one when the tests
 * start. Until it is called, the file of the slow page stays on its way.
 */
let sendFile = () => {}
const fileOnItsWay = new Promise<typeof ProbePage>((resolve) => (sendFile = () => resolve(ProbePage)))
const fetchFlaky = vi.fn(async () => ProbePage)

const page = (path: string, more: Partial<RouteRecord> = {}): RouteRecord => ({
  path,
  title: path,
  component: async () => ProbePage,
  ...more,
})
const routes = [
  page('pages/home'),
  page('pages/list'),
  page('pages/detail'),
  page('pages/chat', { privateQuery: true }),
  page('pages/offline', { component: () => Promise.reject(new Error('no connection')) }),
  page('pages/slow', { component: () => fileOnItsWay }),
  page('pages/flaky', { component: () => fetchFlaky() }),
]
const config = {
  name: '',
  description: '',
  entryPage: 'pages/home',
  background: '',
  timeouts: { request: 0, socket: 0, upload: 0, download: 0 },
}

/**
 * The notes of one page from load to ready: `opening('a')` gives "a load", "a part load", "a
 * show", "a mounted", "a ready". The first show comes before mounting.
 */
const opening = (n: string) => ['load', 'part load', 'show', 'mounted', 'ready'].map((event) => `${n} ${event}`)
const stackNow = () => host.pages().map(({ query }) => query.n)
const address = () => location.pathname + location.search
/**
 * Turns an outcome into text that can be compared. A navigation that was dropped or refused by an
 * interceptor fulfils with `opened: false`, so it counts as "no failure" here.
 */
const failure = (operation: Promise<unknown>) =>
  operation.then(
    () => 'no failure',
    ({ errMsg }) => errMsg,
  )
/** Settles when the next navigation of this kind has succeeded. */
const next = (kind: host.NavigationKind) =>
  new Promise<void>((resolve) => {
    // The interceptor takes itself out after one success. The browser moves through its history in
    // a later task, so calling this right after `history.back()` is early enough.
    const remove = host.addInterceptor(kind, {
      success() {
        remove()
        resolve()
      },
    })
  })

beforeAll(async () => {
  // Has to come before the app is created, because the launch takes its first page and query from
  // the address.
  history.replaceState(null, '', '/pages/list?n=first')
  document.body.innerHTML = '<div id="app"></div>'
  const App = defineComponent(() => {
    onAppLaunch(({ path, query }) => {
      note(`launch ${path} ${query.n} over ${host.pages().length} page`)
      // Work that the app puts off to the next turn has to run before the first page loads; the
      // order expected in the first test depends on it.
      nextTurn(() => note('put off by launch'))
    })
    onAppShow(() => {
      note('app show')
      nextTurn(() => note('put off by show'))
    })
    onAppHide(() => note('app hide'))
    return () => null
  })
  createHostApp(App, { routes, config }).mount('#app')
  note('mounted')
  document.body.click() // from the first tap on a back press arrives here
  // the first page keeps its place in the queue of navigations
  await host.relaunch({ url: '/pages/home?n=home' })
})

/** Older phones' engines have no Navigation API. */
const engines = ['a new engine', 'an older engine'] as const
/**
 * Takes `navigation` away for the running test and gives it back when that test ends, so it has to
 * be called inside a test.
 */
function playEngine(engine: (typeof engines)[number]) {
  if (engine === 'a new engine') return
  vi.stubGlobal('navigation', undefined)
  onTestFinished(() => void vi.unstubAllGlobals())
}

/** Back to one page, without the events of getting there. */
async function startOver() {
  await host.relaunch({ url: '/pages/home?n=home' })
  seen()
}

// Has to run first, since it reads what `beforeAll` left in the list. The launch already finds one
// page on the stack, although that page loads after the work which launch and show have put off.
it('launches in one turn and then opens the page that the address names', () => {
  expect(seen()).toEqual([
    'launch pages/list first over 1 page',
    'app show',
    'mounted',
    'put off by launch',
    'put off by show',
    ...opening('first'),
    'first unload',
    ...opening('home'),
  ])
})

it.each([
  ['a sheet', () => actionSheet({ items: ['取消申请'] }), '.van-action-sheet'],
  ['the map', () => chooseLocation({}), 'iframe'],
])('takes a choice away with the page that offers it: %s', async (_, choose, shown) => {
  // The expectation is attached before the relaunch that causes the rejection; otherwise the
  // promise could reject with nobody listening and count as unhandled.
  const answer = expect(choose()).rejects.toMatchObject({ errMsg: expect.stringContaining('cancel') })
  await expect.poll(() => document.querySelector(shown)).not.toBeNull()
  await host.relaunch({ url: '/pages/list?n=list' })
  await answer
  await startOver()
})

it("offers the browser's back press on the last page to an open layer too, before it leaves the app", async () => {
  await startOver()
  // A real `history.back()` on the last page would leave the test's own document, so it is mocked
  // and its calls are counted. The presses are made with `history.go(-1)`, which the mock doesn't
  // touch.
  const leave = vi.spyOn(history, 'back').mockReturnValue()
  const visited: string[] = []
  navigation.addEventListener('currententrychange', () => visited.push(address()))
  const close = openLayer(() => {
    note('layer closes')
    close()
  })
  history.go(-1)
  await vi.waitFor(() => expect(visited.slice(1)).toEqual(['/pages/home?n=home', '/pages/home?n=home']))
  expect([seen(), leave.mock.calls.length]).toEqual([['layer closes'], 0])

  playEngine('an older engine')
  // The first way back closes c, the second b and a together, so the next press starts from home.
  // A leftover entry of theirs would catch that press, and leaving would not be asked for.
  for (const n of ['a', 'b', 'c']) await host.push({ url: `/pages/list?n=${n}`, duration: 0 })
  await host.back({ duration: 0 })
  await host.back({ count: 2, duration: 0 })
  seen()
  history.go(-1) // no entry of a closed page is in the way
  await vi.waitFor(() => expect(leave).toHaveBeenCalledOnce())
  leave.mockRestore()
  expect([seen(), stackNow()]).toEqual([[], ['home']])
})

describe('navigation', () => {
  beforeEach(startOver)

  it('keeps the values of a query through address and reload', async () => {
    // The lone percent sign before 黑 is no valid escape and has to survive, the plus must not
    // become a space, and `%2525` is decoded once, to `%25`. Opening the shown address again
    // proves that the way through the address changes no value.
    await host.push({ url: '/pages/list?n=54.5%黑巧&plus=1+1&full=100%25&twice=%2525&empty=', duration: 0 })
    const query = { n: '54.5%黑巧', plus: '1+1', full: '100%', twice: '%25', empty: '' }
    expect(host.pages()[1]?.query).toEqual(query)
    const shown = address()
    await host.replace({ url: shown })
    expect(host.pages()[1]?.query).toEqual(query)
    expect(address()).toBe(shown)
  })

  it.each([
    ['/pages/nowhere', 'navigateTo:fail page not found'],
    ['/pages/offline', 'navigateTo:fail no connection'],
  ])('leaves everything as it is when %s cannot open', async (url, errMsg) => {
    // A failed push must not even hide the page below: no note, the same stack, the same address.
    expect(await failure(host.push({ url }))).toBe(errMsg)
    expect([seen(), stackNow(), address()]).toEqual([[], ['home'], '/pages/home?n=home'])
  })

  it('waits for the file of a page outside the turn, and drops it when the buyer goes another way', async () => {
    // The order matters: the push puts detail on top of home, the way back takes it off again, and
    // so the press of the third round meets the last page.
    const ways = [
      () => host.push({ url: '/pages/detail?n=b', duration: 0 }),
      () => host.back({ duration: 0 }),
      () => pressBack(() => note('app left')), // on the last page it only drops what is coming
    ]
    for (const goAnotherWay of ways) {
      const coming = host.push({ url: '/pages/slow?n=slow' })
      await expect.poll(() => document.querySelector('.notices')?.textContent).toContain('加载中...')
      // While the first push waits for its file, a second one to the same page is turned down, and
      // the first goes on waiting.
      expect(await failure(host.push({ url: '/pages/slow?n=slow' }))).toBe('navigateTo:fail page locked')
      await goAnotherWay()
      expect(await coming).toEqual({ opened: false })
    }
    // The file arrives when all three pushes have been given up, so a turn later home must still
    // be alone.
    sendFile()
    await new Promise<void>(nextTurn)
    expect(stackNow()).toEqual(['home'])
    expect(seen()).not.toContain('app left')
  })

  it('offers a page again whose file keeps getting lost, and gives its answer to the opener all the same', async () => {
    const lost = new Error('no connection')
    // Five failures are queued; once they are used up the mock answers with the page again, so a
    // later try can succeed.
    for (let i = 0; i < 5; i++) fetchFlaky.mockRejectedValueOnce(lost)
    // These are the listeners for the page's channel. They hide the list of the same name, which
    // `note` still writes to.
    const events = { closed: (name: string) => note(`heard ${name}`) }
    const opening = host.push({ url: '/pages/flaky?n=late', events, duration: 0 })
    expect(await failure(opening)).toBe('navigateTo:fail no connection')
    const button = () => document.querySelector<HTMLElement>('.notices button')
    await expect.poll(button).not.toBeNull()
    button()?.click()
    await expect.poll(stackNow).toEqual(['home', 'late'])
    // The promise of the push has long been rejected, but its listeners still belong to the page
    // that the button opened, so closing that page reaches them.
    await host.back({ duration: 0 })
    expect(seen()).toContain('heard late')
  })

  it('asks interceptors at once and in order, and one that says no ends it without a failure', async () => {
    const remove = [
      host.addInterceptor('push', { before: ({ url }) => note(`first ${url}`), success: () => note('success') }),
      host.addInterceptor('push', { before: ({ url }) => (url === '/pages/list?n=no' ? false : undefined) }),
      host.addInterceptor('push', { before: () => note('third') }),
    ]
    // "first" is noted before "called", so the interceptors are asked within the call itself.
    // "third" is missing because the `false` of the second one ends the round.
    const refused = host.push({ url: '/pages/list?n=no' })
    note('called')
    expect(await refused).toEqual({ opened: false })
    expect(seen()).toEqual(['first /pages/list?n=no', 'called'])

    await host.push({ url: '/pages/list?n=yes', duration: 0 })
    expect(seen()).toEqual(['first /pages/list?n=yes', 'third', 'home hide', ...opening('yes'), 'success'])
    // Interceptors belong to the whole app and would go on noting in the tests that follow.
    remove.forEach((undo) => undo())
  })

  it('changes the stack only after the handler that asked for it', async () => {
    await host.push({ url: '/pages/list?n=a', events: { picked: (what) => note(`picked ${what}`) }, duration: 0 })
    seen()
    // The way back is asked for, but page a still lies at index 1 in this turn and can emit.
    // "picked flour" therefore comes before "a unload".
    const left = host.back({ duration: 0 })
    host.pages()[1]?.channel?.emit('picked', 'flour')
    await left
    expect(seen()).toEqual(['picked flour', 'a unload', 'home show'])
  })

  it('refuses a push within 300 ms after another and lets everything else wait its turn', async () => {
    // With these timers faked the clock moves by hand, so the limit can be checked to the
    // millisecond: 299 after the push is too early, 300 is enough. Promises are not faked and
    // settle as usual.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    const first = host.push({ url: '/pages/list?n=a' })
    // Both are called while the push is still under way and run after it in the order of the
    // calls: a opens, a closes, then b takes the place of home.
    const [left, swapped] = [host.back({ duration: 0 }), host.replace({ url: '/pages/detail?n=b' })]
    await Promise.all([first, left, swapped])
    expect(seen()).toEqual(['home hide', ...opening('a'), 'a unload', 'home show', 'home unload', ...opening('b')])

    vi.advanceTimersByTime(299)
    expect(await failure(host.push({ url: '/pages/list?n=c' }))).toBe('navigateTo:fail page locked')
    vi.advanceTimersByTime(1)
    expect(await failure(host.push({ url: '/pages/list?n=c', duration: 0 }))).toBe('no failure')
    vi.useRealTimers()
  })

  it('closes no page that came on top before the turn of the way back', async () => {
    const isHomeOnTop = () => host.pages().length === 1
    const opening = host.push({ url: '/pages/list?n=a', duration: 0 })
    // `isWanted` is asked when the turn of the way back comes. By then a lies on home, the length
    // is 2, and nothing is closed.
    await host.back({ isWanted: isHomeOnTop })
    await opening
    expect(stackNow()).toEqual(['home', 'a'])
  })

  it('takes the second tap on the way back for none on the page below', async () => {
    // Finds the page that a tap at this point would hit. `null` means that something outside a
    // page was hit; with no element there at all the result would be undefined and the check for
    // null would fail.
    const tapped = () => document.elementFromPoint(10, 10)?.closest('.host-page')
    await host.push({ url: '/pages/list?n=a', duration: 0 })
    await host.back()
    expect(tapped()).toBeNull()
    await vi.waitFor(() => expect(tapped()).not.toBeNull())
  })

  it('shows no query of a page whose query is secret, and opens the page below from its address', async () => {
    await host.push({ url: '/pages/chat?n=chat&token=secret', duration: 0 })
    expect(address()).toBe('/pages/chat')
    expect(host.pages()[1]?.query.token).toBe('secret')
    await host.push({ url: '/pages/detail?n=over', duration: 0 })
    await host.back({ count: 2, duration: 0 })
    // A key names the history entry itself, not its address. Comparing it at the end shows that
    // the way back reached the old entry and didn't make a new one with the same address.
    const home = navigation.currentEntry?.key
    history.go(2) // to a page without the others below, as after a reload
    await next('replace')
    // The entry below belongs to the chat page, whose address lacks its query, so the way back
    // goes on to home.
    history.back()
    await next('replace')
    expect([stackNow(), address(), navigation.currentEntry?.key]).toEqual([['home'], '/pages/home?n=home', home])
  })

  it('leads back to the pages that wait for an answer, also when a reload has taken them away', async () => {
    // Even an empty `events` marks a as a page that answers its opener, which lets the way back go
    // on from a to home later.
    await host.push({ url: '/pages/list?n=a', events: {}, duration: 0 })
    await host.push({ url: '/pages/detail?n=b', duration: 0 })
    await host.back({ count: 2, duration: 0 })
    const home = navigation.currentEntry?.key
    history.go(2) // to a page without the others below, as after a reload
    await next('replace')
    expect([stackNow(), host.routeBelow()]).toEqual([['b'], 'pages/list'])
    // Two calls made together, as by a double tap, lead one step back to a and not past it to
    // home.
    await Promise.all([host.back(), host.back()])
    expect([stackNow(), address()]).toEqual([['a'], '/pages/list?n=a'])
    await host.back()
    expect([stackNow(), address(), navigation.currentEntry?.key]).toEqual([['home'], '/pages/home?n=home', home])
    expect(await failure(host.back())).toBe('navigateBack:fail first page')
  })

  it('goes forward again to a page that answers its opener', async () => {
    await host.push({ url: '/pages/list?n=a', events: { closed: (n) => note(`heard ${n}`) }, duration: 0 })
    await host.back({ duration: 0 })
    seen()
    // Because a was pushed with `events`, the forward button counts as a push and home stays below
    // it. A page pushed without them replaces the stack, as a later test shows.
    history.forward()
    await next('push')
    expect([stackNow(), address()]).toEqual([['home', 'a'], '/pages/list?n=a'])
    await host.back({ duration: 0 })
    expect(seen()).toContain('heard a')
  })

  it.each(engines)('finds the way back past the links that were followed in a frame: %s', async (engine) => {
    playEngine(engine)
    await host.push({ url: '/pages/list?n=a', duration: 0 })
    const frame = document.createElement('iframe')
    frame.src = URL.createObjectURL(new Blob(['<p>linked</p>'], { type: 'text/html' }))
    document.querySelector('#app')?.append(frame)
    await new Promise((resolve) => frame.addEventListener('load', resolve))
    const entries = history.length
    for (const link of ['one', 'two']) {
      // The listener is set before the hash changes, so the event cannot be missed.
      const followed = new Promise((resolve) => frame.contentWindow?.addEventListener('hashchange', resolve))
      if (frame.contentWindow) frame.contentWindow.location.hash = link
      await followed
    }
    // Makes sure that the frame's steps really went into the shared history; without them the way
    // back would have nothing to get past.
    expect(history.length).toBeGreaterThan(entries)
    await host.back({ duration: 0 })
    expect([stackNow(), address()]).toEqual([['home'], '/pages/home?n=home'])
    frame.remove()
  })

  it('keeps scroll position and typed text of a covered page', async () => {
    // Home is the only page at this moment, so the first match in the document is its own area,
    // and likewise its own field.
    const area = document.querySelector('.host-page__area')
    const field = document.querySelector('input')
    area?.scrollTo(0, 700)
    if (field) field.value = 'typed'
    await host.push({ url: '/pages/list?n=a', duration: 0 })
    expect(field?.checkVisibility()).toBe(false)
    await host.back({ duration: 0 })
    expect([area?.scrollTop, field?.value, field?.checkVisibility()]).toEqual([700, 'typed', true])
  })

  it.each([
    ['comes back as it was', '/pages/list?n=list&isLong=1', ['login unload', 'list show']],
    ['leaves when another one is wanted', '/pages/list?n=b', ['login unload', 'list unload', ...opening('b')]],
  ])('a page set aside for a while %s', async (_, wanted, events) => {
    const url = '/pages/list?n=list&isLong=1'
    await host.push({ url, duration: 0 })
    // The page pushed last stands last in the document, so this is the area of the list and not
    // that of home.
    const area = [...document.querySelectorAll('.host-page__area')].at(-1)
    area?.scrollTo(0, 700)
    await host.replace({ url: '/pages/detail?n=login', setsAside: true })
    expect([stackNow(), area?.checkVisibility()]).toEqual([['home', 'login'], false])
    seen()
    // The address of the kept page brings it back with a show and no new load. Any other address
    // closes the kept page as well and opens the wanted one.
    await host.replace({ url: wanted })
    expect(seen().filter((event) => !event.endsWith('resize'))).toEqual(events)
    if (wanted === url) expect([area?.scrollTop, area?.checkVisibility(), address()]).toEqual([700, true, url])
    await host.back({ duration: 0 })
    expect(address()).toBe('/pages/home?n=home')
  })
})

describe('the system', () => {
  beforeEach(startOver)

  it('tells a covered page of a new window size when it shows again', async () => {
    await host.push({ url: '/pages/list?n=a', duration: 0 })
    seen()
    // Page a lies on top and is told at once; home is told after its next show.
    window.dispatchEvent(new Event('resize'))
    await host.back({ duration: 0 })
    expect(seen()).toEqual(['a resize', 'a unload', 'home show', 'home resize'])
  })

  it('hides the page before the app and shows it after what the app put off', async () => {
    emitApp('hide')
    note('hidden')
    await host.push({ url: '/pages/list?n=late', duration: 0 })
    emitApp('show')
    emitApp('show') // phones report one return twice
    await new Promise<void>(nextTurn)
    // The page opened while the app was hidden loads, mounts and gets ready, but its show waits
    // for the app. It comes once although the app reports two shows, and after what the first of
    // them put off.
    expect(seen()).toEqual([
      ...['home hide', 'app hide', 'hidden'],
      ...['late load', 'late part load', 'late mounted', 'late ready'],
      ...['app show', 'app show', 'put off by show', 'late show', 'put off by show'],
    ])
  })

  it("gives the browser's back button to an open layer, then to the page, then to the stack", async () => {
    await host.push({ url: '/pages/list?n=a', duration: 0 })
    seen()
    const visited: string[] = []
    navigation.addEventListener('currententrychange', () => visited.push(address()))
    // Presses back and waits until the press has been used up and the address is restored.
    // `visited` is emptied first, since each press has to bring about its own three changes.
    const stays = async () => {
      visited.splice(0)
      history.back()
      const [home, list] = ['/pages/home?n=home', '/pages/list?n=a']
      await vi.waitFor(() => expect(visited).toEqual([home, list, list])) // there, forward again, and confirmed
    }
    const close = openLayer(() => {
      note('layer closes')
      close()
    })
    await stays()
    // Both would take the press now. The part is asked first, closes its sheet and clears its
    // flag, so the second press gets through to the page.
    takesBack = isSheetOpen = true
    await stays()
    await stays()
    takesBack = false
    expect(seen()).toEqual(['layer closes', 'sheet closes', 'a stays'])

    history.back()
    await next('back')
    expect(seen()).toEqual(['a unload', 'home show'])
  })

  it("opens the address in place of the page when the browser's forward button leads to a closed page", async () => {
    await host.push({ url: '/pages/list?n=a', duration: 0 })
    await host.push({ url: '/pages/detail?n=b', duration: 0 })
    await host.back({ count: 2, duration: 0 })
    seen()
    history.forward()
    await next('replace')
    expect(seen()).toEqual(['home unload', ...opening('a')])
    history.back()
    await next('replace')
    expect([stackNow(), address()]).toEqual([['home'], '/pages/home?n=home'])
  })
})

describe('200 random navigations', () => {
  it.each([
    [1, engines[0]],
    [2, engines[0]],
    [3, engines[1]],
  ])('keep stack, address and events in order and leave nothing behind (seed %i, %s)', async (seed, engine) => {
    playEngine(engine)
    await startOver()
    // Emptied after home was made, so that at the end one entry may still be alive: the home page
    // of the last `startOver`.
    alive = []
    // Each number follows from the one before it, so a seed gives the same steps in every run and
    // a failure can be repeated.
    const random = () => {
      seed = (seed * 1103515245 + 12345) % 2 ** 31
      return seed / 2 ** 31
    }
    /** What the stack should be: the names, and which of them have an opener that listens. */
    let model = [{ n: 'home', heard: false }]
    // Pages close from the top down, and an opener hears of each right after its unload: a with a
    // listener and b without one on top give "b unload", "a unload", "heard a". `reverse` turns
    // the given array itself round, so callers pass a piece cut off the model, or the model just
    // before it is replaced.
    const unload = (closing: typeof model) =>
      closing.reverse().flatMap(({ n, heard }) => [`${n} unload`, ...(heard ? [`heard ${n}`] : [])])

    for (let step = 0; step < 200; step++) {
      const n = `p${step}`
      const url = `/pages/${random() < 0.5 ? 'list' : 'detail'}?n=${n}`
      const top = model[model.length - 1]?.n
      const events = { closed: (name: string) => note(`heard ${name}`) }
      // 0 is a single push, 1 a double tap, 2 a replacement. 3 relaunches in about three of ten
      // cases; otherwise it goes back, as 4 and 5 do.
      const kind = Math.floor(random() * 6)

      if (kind <= 1) {
        // a double tap: the second push is refused
        const taps = [host.push({ url, events, duration: 0 }), ...(kind ? [host.push({ url, duration: 0 })] : [])]
        const results = await Promise.all(taps.map(failure))
        // A single push is compared with the first text alone, a double tap with both.
        expect(results).toEqual(['no failure', 'navigateTo:fail page locked'].slice(0, taps.length))
        expect(seen()).toEqual([`${top} hide`, ...opening(n)])
        model.push({ n, heard: true })
      } else if (kind === 2) {
        await host.replace({ url })
        const heard = model[model.length - 1]?.heard ?? false // its opener goes on listening
        expect(seen()).toEqual([...unload(model.splice(-1)), ...opening(n)])
        model.push({ n, heard })
      } else if (kind === 3 && random() < 0.3) {
        await host.relaunch({ url })
        expect(seen()).toEqual([...unload(model), ...opening(n)])
        model = [{ n, heard: false }]
      } else if (model.length === 1) {
        expect(await failure(host.back())).toBe('navigateBack:fail first page')
        expect(seen()).toEqual([])
      } else {
        const count = 1 + Math.floor(random() * 3)
        // The browser's own steps are used where the stack has enough pages below; more steps
        // would lead past the entry of the first page.
        const byBrowser = kind === 5 && count < model.length
        if (byBrowser) history.go(-count)
        await (byBrowser ? next('back') : host.back({ count, duration: 0 }))
        // A count that is too large stops at the first page: with three pages and a count of 3 the
        // cut begins at index 1, and two pages close.
        const closing = model.splice(Math.max(1, model.length - count))
        expect(seen()).toEqual([...unload(closing), `${model[model.length - 1]?.n} show`])
      }
      expect(stackNow()).toEqual(model.map((entry) => entry.n))
      expect(address()).toContain(`?n=${model[model.length - 1]?.n}`)
    }

    await startOver()
    // Running animations could still hold on to the elements of closed pages, so they have to end
    // before the count.
    await Promise.all(document.getAnimations().map((animation) => animation.finished))
    const countAlive = async () => {
      // Weak references are cleared by a garbage collection, which the page cannot start itself;
      // the browser's debugging protocol can.
      await cdp().send('HeapProfiler.collectGarbage')
      return alive.filter((reference) => reference.deref()).length
    }
    await expect.poll(countAlive).toBe(1) // a busy browser lets go of a page a moment later
    expect(document.querySelectorAll('.host-page')).toHaveLength(1)
  })
})
