/*
 * Lets a page inside a frame use a request object whose work is done elsewhere: `send` passes a
 * numbered message to `tell`, and `settle` hands the answer with that number back to the object
 * that asked. The map of waiting callbacks joins the two, so answers may come in any order.
 */
import type { FrameMessage, HostHttpRequest, PhoneRequest, RequestAnswer } from './bridge'

/** Inside a frame: requests that the phone makes for the page, in the form of the browser's own request object. */
export function phoneRequests(tell: (message: FrameMessage) => void) {
  const waiting = new Map<number, (answer: RequestAnswer) => void>()
  let last = 0

  class PhoneHttpRequest implements HostHttpRequest {
    timeout = 0
    readyState = 0
    status = 0
    responseText = ''
    onreadystatechange: (() => void) | null = null
    onerror: (() => void) | null = null
    ontimeout: (() => void) | null = null
    private request: Omit<PhoneRequest, 'timeout'> = { method: 'GET', url: '', headers: {} }

    open(method: string, url: string) {
      this.request = { method, url, headers: {} }
      this.readyState = 1
    }

    setRequestHeader(name: string, value: string) {
      this.request.headers[name] = value
    }

    send(body?: string) {
      const id = ++last
      // Stored before `tell` runs, so that even an answer given at once finds its callback.
      waiting.set(id, (answer) => {
        this.readyState = 4
        // A failure leaves `status` and `responseText` as they were and skips
        // `onreadystatechange`.
        if ('failure' in answer) return answer.failure === 'timeout' ? this.ontimeout?.() : this.onerror?.()
        this.status = answer.status
        this.responseText = answer.text
        this.onreadystatechange?.()
      })
      tell({ bridge: 'request', id, request: { ...this.request, body, timeout: this.timeout } })
    }
  }

  return {
    HttpRequest: PhoneHttpRequest,
    settle(answer: RequestAnswer) {
      // A number that is unknown or already settled does nothing.
      waiting.get(answer.id)?.(answer)
      waiting.delete(answer.id)
    },
  }
}
