/*
 * Carries a failure's request id, code, reason and cause, and joins them into the error's message.
 * Bad arguments are reported through helpers that come in pairs: one throws at once, its Promise
 * twin rejects instead.
 */
import { ResponseStatusCode } from './ResponseStatusCode'

interface ResponseErrorFields {
  /** decimal text */
  requestId?: string
  code?: number
  reason?: string
  cause?: unknown
}

/** The failure of every operation of the client. */
export class ResponseError extends Error {
  readonly isResponseError = true
  readonly requestId?: string
  readonly code?: number
  readonly reason?: string
  override readonly cause?: unknown

  private constructor({ requestId, code, reason, cause }: ResponseErrorFields) {
    // All four parts stand in the message, missing ones as "undefined": a code of 301 alone gives
    // "undefined:301:undefined:undefined".
    super([requestId, code, reason, cause].map(String).join(':'))
    this.requestId = requestId
    this.code = code
    this.reason = reason
    this.cause = cause
  }

  override toString(): string {
    return this.message
  }

  static from(fields: ResponseErrorFields): ResponseError {
    return new ResponseError(fields)
  }

  /**
   * Picks three fields, so that a whole notification can be passed in without its data ending up
   * in the error.
   */
  static fromNotification({ requestId, code, reason }: Omit<ResponseErrorFields, 'cause'>): ResponseError {
    return new ResponseError({ requestId, code, reason })
  }

  static illegalParam(reason: string): never {
    throw new ResponseError({ code: ResponseStatusCode.ILLEGAL_ARGUMENT, reason })
  }

  /**
   * Being async turns the throw into a rejected promise, which suits callers that return one.
   */
  static async illegalParamPromise(reason: string): Promise<never> {
    return ResponseError.illegalParam(reason)
  }

  /** For a missing argument; `orEmpty` where an empty one is refused too. */
  static notFalsy(name: string, orEmpty = false): never {
    return ResponseError.illegalParam(`"${name}" must not be null${orEmpty ? ' or empty' : ''} or an invalid param`)
  }

  static async notFalsyPromise(name: string, orEmpty = false): Promise<never> {
    return ResponseError.notFalsy(name, orEmpty)
  }
}
