import { execFileSync } from 'node:child_process'
import { createHash, X509Certificate } from 'node:crypto'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { createSecureServer, type Http2ServerRequest, type Http2ServerResponse } from 'node:http2'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { createServer as createHttp1Server } from 'node:https'
import { createServer, type AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { setTimeout as wait } from 'node:timers/promises'
import { promisify } from 'node:util'
import { gzip } from 'node:zlib'

/** ms there and back */
const ROUND_TRIP = 150
/** 1.6 Mbit/s */
const BYTES_PER_MS = 200
/** All answers on their way get one of these after the other. */
const PIECE = 2048

const compress = promisify(gzip)

export const PROTOCOLS = ['HTTP/1.1', 'HTTP/2'] as const

/** For this run only: no browser trusts it unless it is told to. */
function makeCertificate() {
  const folder = mkdtempSync(join(tmpdir(), 'bench-'))
  const [key, cert] = [join(folder, 'key'), join(folder, 'cert')]
  const kind = ['-newkey', 'ec', '-pkeyopt', 'ec_paramgen_curve:prime256v1', '-nodes', '-subj', '/CN=127.0.0.1']
  try {
    execFileSync('openssl', ['req', '-x509', ...kind, '-keyout', key, '-out', cert], { stdio: 'ignore' })
    return { key: readFileSync(key), cert: readFileSync(cert) }
  } finally {
    rmSync(folder, { recursive: true })
  }
}
let certificate: ReturnType<typeof makeCertificate> | undefined
const ownCertificate = () => (certificate ??= makeCertificate())

/** A browser's argument. One that only overlooks the errors keeps no answer, and asks twice for what the app fetches. */
export function trustInLine(): string {
  const key = new X509Certificate(ownCertificate().cert).publicKey.export({ type: 'spki', format: 'der' })
  return `--ignore-certificate-errors-spki-list=${createHash('sha256').update(key).digest('base64')}`
}

/** Of a connection, which the next one on the line has its own. */
const OWN_HEADERS = /^(:|host$|connection$|keep-alive$|transfer-encoding$|accept-encoding$|content-(length|encoding)$)/
const passedOn = (headers: Iterable<[string, unknown]>) =>
  [...headers].filter(([name]) => !OWN_HEADERS.test(name)).map(([name, value]): [string, string] => [name, `${value}`])

/** The phone has one line, whichever hosts it asks. */
let isFree = 0
function carry(bytes: number) {
  const now = performance.now()
  isFree = Math.max(isFree, now) + bytes / BYTES_PER_MS
  return wait(isFree - now)
}

/**
 * Servers as a phone far away sees them. `behind` names the address of what answers for a host. The browser's own brake
 * would leave out the way to a new host, which costs a first visit more than most files do.
 */
export async function openSlowLine(behind: (host: string) => string, protocol: (typeof PROTOCOLS)[number]) {
  async function* carried(bytes: Buffer) {
    for (let at = 0; at < bytes.length; at += PIECE) {
      const piece = bytes.subarray(at, at + PIECE)
      await carry(piece.length)
      yield piece
    }
  }

  async function answer(from: IncomingMessage | Http2ServerRequest, to: ServerResponse | Http2ServerResponse) {
    const sent: Buffer[] = []
    for await (const part of from) sent.push(part)
    const started = performance.now()
    const host = String(from.headers[':authority'] ?? from.headers.host)
    const there = await fetch(behind(host) + from.url, {
      method: from.method,
      headers: passedOn(Object.entries(from.headers)),
      body: sent.length ? Buffer.concat(sent) : undefined,
    })
    const body = Buffer.from(await there.arrayBuffer())
    const isText = /text|javascript|json|svg/.test(there.headers.get('content-type') ?? '')
    const bytes = isText ? await compress(body) : body
    await wait(ROUND_TRIP - (performance.now() - started))
    for (const [name, value] of passedOn(there.headers)) to.setHeader(name, value)
    if (isText) to.setHeader('content-encoding', 'gzip')
    to.statusCode = there.status
    await pipeline(carried(bytes), to)
  }

  const handle = (from: IncomingMessage | Http2ServerRequest, to: ServerResponse | Http2ServerResponse) =>
    void answer(from, to).catch(() => from.destroy())
  const server =
    protocol === 'HTTP/2' ? createSecureServer(ownCertificate(), handle) : createHttp1Server(ownCertificate(), handle)
  // a connection and its encryption take a round trip each before the first request
  const line = createServer((socket) => {
    socket.on('error', () => {})
    setTimeout(() => server.emit('connection', socket), 2 * ROUND_TRIP)
  })
  await new Promise<void>((resolve) => line.listen(0, '127.0.0.1', resolve))
  return { address: `127.0.0.1:${(line.address() as AddressInfo).port}`, close: () => void line.close() }
}
