import type { HostSocket } from '@/host/frame/kit'
import { replaceHost } from '@/host/testing'
import { PelkoNotification, PelkoRequest } from './codec/envelopes'
import type { RecordInput, RecordOf } from './codec/wire'

type Answer = Partial<RecordInput<typeof PelkoNotification>>

/** The gateway's end of a socket: the test opens it, reads what the client sent, and answers by hand. */
export class GatewaySocket implements HostSocket {
  readyState: HostSocket['readyState'] = 0
  sent: Uint8Array[] = []
  onopen = () => {}
  onmessage = (_bytes: Uint8Array) => {}
  onclose = (_event: { code: number; reason: string }) => {}

  constructor(readonly url: string) {}

  send(bytes: Uint8Array): void {
    if (this.readyState === 0) throw new Error('Still connecting')
    this.sent.push(bytes)
  }

  /** The close event is the gateway's answer: `drop()`. */
  close(): void {
    if (this.readyState < 2) this.readyState = 2
  }

  open(): void {
    this.readyState = 1
    this.onopen()
  }

  drop(code = 1006, reason = ''): void {
    this.readyState = 3
    this.onclose({ code, reason })
  }

  /** Everything that the client sent since the last look. */
  requests(): RecordOf<typeof PelkoRequest>[] {
    return this.sent.splice(0).map((frame) => PelkoRequest.decode(frame))
  }

  push(notification: Answer): void {
    this.onmessage(PelkoNotification.toBytes({ timestamp: '1000', ...notification }))
  }

  /** Answers the one request that waits. */
  answer(answer: Answer = {}): RecordOf<typeof PelkoRequest> {
    const [request] = this.requests()
    if (!request) throw new Error('The client has sent no request')
    this.push({ requestId: request.requestId, code: 1000, ...answer })
    return request
  }
}

/** The sockets that clients open while the test runs, the newest last. */
export function fakeGateway(): { sockets: GatewaySocket[]; restore: () => void } {
  const sockets: GatewaySocket[] = []
  const restore = replaceHost({
    kit: {
      openSocket(url) {
        const socket = new GatewaySocket(url)
        sockets.push(socket)
        return socket
      },
    },
  })
  return { sockets, restore }
}
