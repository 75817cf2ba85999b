/*
 * Wraps what a successful operation yields: the data along with the time, request id and code of
 * the answer. Instances come from the static factories, either from a gateway notification or from
 * a value that the client knows by itself. A notification that is no success, or whose data can
 * not be transformed, ends in a ResponseError with the code INVALID_NOTIFICATION.
 */
import { PelkoNotification_Data, type PelkoNotification, type PelkoNotificationData } from './codec/envelopes'
import { now } from '@/host/clock'
import { ResponseError } from './ResponseError'
import { ResponseStatusCode } from './ResponseStatusCode'

/** The success of every operation of the client. */
export class Response<T> {
  readonly isPelkoResponse = true

  private constructor(
    readonly timestamp: Date,
    /** decimal text; none when the client answered by itself */
    readonly requestId: string | undefined,
    readonly code: number,
    readonly data: T,
  ) {}

  /**
   * The time is the client's own here, and the missing request id shows that no gateway answer
   * stands behind it.
   */
  static value<T>(data: T): Response<T> {
    return new Response(new Date(now()), undefined, ResponseStatusCode.OK, data)
  }

  static nullValue(): Response<null> {
    return Response.value(null)
  }

  static emptyList(): Response<never[]> {
    return Response.value([])
  }

  static fromNotification(notification: PelkoNotification): Response<null>
  static fromNotification<T>(
    notification: PelkoNotification,
    transform: (data: PelkoNotificationData) => T,
  ): Response<T>
  static fromNotification<T>(
    { timestamp, requestId, code, data }: PelkoNotification,
    transform?: (data: PelkoNotificationData) => T,
  ): Response<T | null> {
    const invalid = (reason: string, cause?: unknown) =>
      ResponseError.from({ code: ResponseStatusCode.INVALID_NOTIFICATION, reason, cause })

    if (code === undefined) throw invalid('Cannot parse a success response from a notification without code')
    if (ResponseStatusCode.isErrorCode(code)) {
      throw invalid('Cannot parse a success response from non-success notification')
    }
    try {
      // Without a transform the result is null, whatever data came. With one, missing data is
      // replaced by an empty record, so a transform can look at its fields without checking for
      // undefined first.
      const value = transform ? transform(data ?? PelkoNotification_Data.create()) : null
      return new Response(new Date(Number(timestamp)), requestId, code, value)
    } catch (cause) {
      throw invalid(`Failed to transform notification data: ${JSON.stringify(data)}`, cause)
    }
  }
}
