import type { PelkoNotificationData, PelkoRequest } from '../codec/envelopes'
import type { PelkoDriver } from '../driver/PelkoDriver'
import { Response } from '../Response'
import { ResponseError } from '../ResponseError'
import { isFalsy } from '../util/Validator'

/** Ids have 64 bits: decimal text keeps every digit. */
export type Id = string | number
export type TextMap = Record<string, string>
export interface Versioned {
  /** answers only what has changed since */
  lastUpdatedDate?: Date
}

/** What the services share: they check their arguments, send one request and read its answer. */
export abstract class GatewayService {
  constructor(protected readonly driver: PelkoDriver) {}

  protected async ask(request: PelkoRequest): Promise<Response<null>>
  protected async ask<T>(request: PelkoRequest, read: (data: PelkoNotificationData) => T): Promise<Response<T>>
  protected async ask<T>(request: PelkoRequest, read?: (data: PelkoNotificationData) => T) {
    const answer = await this.driver.send(request)
    return read ? Response.fromNotification(answer, read) : Response.fromNotification(answer)
  }
}

/** Refuses the call for the first of the named arguments that is missing. */
export function need<T extends object>(args: T, ...names: (keyof T & string)[]): void {
  for (const name of names) if (isFalsy(args[name])) ResponseError.notFalsy(name)
}

/** An enum's value by its name; a number stands for itself. Undefined: there is no such name. */
export function enumValue(names: object, value: string | number): number | undefined {
  if (typeof value === 'number') return value
  const found: unknown = (names as Record<string, unknown>)[value]
  return typeof found === 'number' ? found : undefined
}
