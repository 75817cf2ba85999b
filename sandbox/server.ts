import { createAdaptorServer, type HttpBindings } from '@hono/node-server'
import { Hono, type Context } from 'hono'
import { parse } from 'lossless-json'
import type { AddressInfo } from 'node:net'
import { WebSocketServer } from 'ws'
import { careless, carelessness } from './carelessness'
import { clock } from './clock'
import { controlsPage } from './controlsPage'
import { failures } from './failures'
import { control, families, seedAll } from './families'
import { buyerOfToken, loginExpired, tokenOf } from './families/login'
import { isRecord } from './fields'
import { answerBehind, endLag } from './lag'
import { Call, db, Refusal, setOrigin, type Family } from './kit'

type Env = { Bindings: HttpBindings }

const API = 'api.sandbox.test'
/** These two begin a login, so an old token in their headers counts for nothing. */
const beginsLogin = /^apis\/(user\/sms\/code|buyer\/auth\/login)$/

const sleep = (ms: number) => new Promise((done) => setTimeout(done, ms))
const refusal = (message: string, code = '500', status = 200) => Response.json({ code, message }, { status })

const logId = () => Math.random().toString(36).slice(2, 10)

/** Maps keep their order and sets their members, so that a family may hold its state in them. */
const readable = (_: string, value: unknown) =>
  value instanceof Map ? Object.fromEntries(value) : value instanceof Set ? [...value] : value

/** Integers beyond 2^53 stay texts, as ids are everywhere here. */
const readNumber = (text: string) => (Number.isSafeInteger(Number(text)) || /[.e]/i.test(text) ? Number(text) : text)

async function readBody(request: Request): Promise<Record<string, unknown>> {
  if (!/json|text\/plain/.test(request.headers.get('content-type') ?? '')) return {}
  const text = await request.text()
  if (!text) return {}
  const body = parse(text, undefined, readNumber)
  return isRecord(body) ? body : {}
}

const readQuery = (c: Context<Env>) =>
  Object.fromEntries(Object.entries(c.req.queries()).map(([key, all]) => [key, all.length > 1 ? all : (all[0] ?? '')]))

/** One route of a family: who may call it, what it answers, and how a refusal looks. */
function serve(call: string, answer: NonNullable<Family['routes']>[`GET ${string}`]) {
  return async (c: Context<Env>) => {
    const { host, path } = target(c)
    const api = host === API
    try {
      const token = tokenOf(c.req.raw.headers)
      const asksLogin = api && !beginsLogin.test(path)
      const buyer = asksLogin && token ? buyerOfToken(token) : undefined
      if (asksLogin && !buyer && (token || !call.startsWith('○'))) return loginExpired(path)
      const query = readQuery(c)
      const body = await readBody(c.req.raw)
      // ○ routes are declared with a buyer that may be null; the others got past the line above
      const asked = new Call(c.req.raw, query, body, c.req.param(), (buyer ?? null) as never)
      const run = () => answer(asked, db)
      const isOthers = !api && c.req.method === 'GET' // what another company shows is up to date
      const data = await (isOthers ? run() : answerBehind(c.req.method, path, run))
      if (data instanceof Response) return data
      if (!api) return Response.json(data)
      return c.body(
        careless(JSON.stringify({ code: '0', message: 'success', logId: logId(), data: data ?? null }, readable)),
        200,
        { 'content-type': 'application/json' },
      )
    } catch (error) {
      if (error instanceof Refusal) return refusal(error.message, error.code, error.status)
      console.error(`[sandbox] ${call} failed:`, error)
      return refusal('服务器开小差了，请稍后再试', '500', 500)
    }
  }
}

/** Paths are "/host/path": that is how the service worker and frames ask. */
function target(c: Context<Env>) {
  const [, host = '', path = ''] = /^\/([^/]*)\/?(.*)$/.exec(c.req.path) ?? []
  return { host, path }
}

function createApp(latency: boolean) {
  const app = new Hono<Env>()

  // frames without an origin of their own ask here directly
  app.use(async (c, next) => {
    if (c.req.method === 'OPTIONS') {
      c.header('access-control-allow-methods', '*')
      c.header('access-control-allow-headers', c.req.header('access-control-request-headers') ?? '*')
      c.res = c.body(null, 204)
    } else await next()
    c.header('access-control-allow-origin', '*')
    c.header('access-control-expose-headers', '*')
    c.header('date', new Date(clock.now()).toUTCString())
  })

  app.get('/', (c) => c.html(controlsPage()))
  app.post('/control/:name', async (c) => {
    try {
      const result = control(c.req.param('name'), await readBody(c.req.raw))
      return c.body(JSON.stringify(result, readable), 200, { 'content-type': 'application/json' })
    } catch (error) {
      return c.json({ error: error instanceof Error ? error.message : String(error) }, 400)
    }
  })

  app.use('/:host/*', async (c, next) => {
    const { host, path } = target(c)
    const { search } = new URL(c.req.url)
    const failure = failures.take(`${c.req.method} ${host === API ? '' : `https://${host}/`}${path}${search}`)
    if (latency) await sleep(60 + Math.random() * 100)
    if (!failure) return next()
    if (failure.as === 'slow') {
      await sleep(failure.ms)
      return next()
    }
    if (failure.as === 'late') {
      await next()
      await sleep(failure.ms)
      return
    }
    if (failure.as === 'refuse') return refusal(failure.text)
    const status = Number(failure.as)
    if (status) return refusal(failure.text, failure.as, status)
    const { socket } = c.env.incoming
    if (failure.as === 'lost') await next() // the server acts, and nobody hears of it
    if (failure.as === 'drop' || failure.as === 'lost') socket.destroy()
    else await new Promise((gone) => socket.once('close', gone))
    return c.body(null)
  })

  const routes = families.flatMap((family) => Object.entries(family.routes ?? {}))
  // a fixed path comes before one with a parameter at its place
  routes.sort(([a], [b]) => Number(a.includes('/:')) - Number(b.includes('/:')))
  for (const [call, answer] of routes) {
    const [method = '', address = ''] = call.replace('○ ', '').split(' ')
    const path = address.startsWith('https://') ? address.slice('https:/'.length) : `/${API}/${address}`
    app.on(method, path, serve(call, answer))
  }

  app.all('*', (c) => {
    const { host, path } = target(c)
    if (host !== API) return c.text('Not found', 404)
    console.warn(`[sandbox] no family serves ${c.req.method} ${path}`)
    return refusal('该功能暂未开放', '501', 501)
  })
  return app
}

export interface Sandbox {
  port: number
  /** Plays everybody else: other buyers, merchants, the platform, the network. */
  control(name: string, args?: object): unknown
  close(): Promise<void>
}

let running = false

/** Starts the platform's servers on 127.0.0.1, with the seed data. One at a time in a process. */
export async function startSandbox({ port = 0, latency = false } = {}): Promise<Sandbox> {
  if (running) throw new Error('A sandbox runs here already: close it first, or use it.')
  running = true
  const server = createAdaptorServer({ fetch: createApp(latency).fetch })
  const sockets = new WebSocketServer({ noServer: true })
  server.on('upgrade', (request, socket, head) => {
    const path = new URL(request.url ?? '/', 'http://sandbox').pathname
    const accept = families.map((family) => family.sockets?.[path]).find(Boolean)
    if (!accept) return socket.destroy()
    sockets.handleUpgrade(request, socket, head, (opened) => accept(opened, db))
  })
  try {
    await new Promise<void>((listening, failed) => {
      server.once('error', failed)
      server.listen(port, '127.0.0.1', listening)
    })
    setOrigin(`http://127.0.0.1:${(server.address() as AddressInfo).port}`)
    failures.clear()
    carelessness.isOn = false
    endLag()
    seedAll()
  } catch (error) {
    running = false
    server.close()
    throw error
  }
  return {
    port: (server.address() as AddressInfo).port,
    control,
    async close() {
      running = false
      clock.reset()
      for (const client of sockets.clients) client.terminate()
      if ('closeAllConnections' in server) server.closeAllConnections()
      await new Promise((closed) => server.close(closed))
    },
  }
}
