/*
 * Sends the requests for logging in, for an SMS code and for logging out, and passes the first two
 * answers through record readers. Nothing is stored here: useAuth turns a LoginInfo into a
 * session.
 */
import { number, oneOf, record, required, text, type Read } from '@/base/records'
import { httpClient, quiet } from '@/base/request/request'
import { families } from '@/config/families'

const readLogin = record({
  token: text,
  /** seconds */
  expiresIn: number,
  userId: text,
  username: text,
  displayName: text,
  mobile: text,
  /** 1 enterprise buyer, 2 personal buyer */
  userType: oneOf(1, 2),
  clientType: text,
})
export type LoginInfo = Read<typeof readLogin>

const readSmsCode = record({
  expireSeconds: number,
  /** until the next code may be asked for */
  cooldownSeconds: number,
})
export type SmsCodeResult = Read<typeof readSmsCode>

/**
 * Without a promoterUserId the login simply reports no promoter.
 */
export async function loginBySmsCode(body: {
  phone: string
  verifyCode: string
  clientType: string
  promoterUserId?: string
}): Promise<LoginInfo> {
  return required(readLogin)(await httpClient.post(`${families.auth}/login`, body))
}

export async function requestSmsCode(mobile: string, scene = 'BUYER_LOGIN'): Promise<SmsCodeResult> {
  return readSmsCode(await httpClient.post(families.smsCode, { mobile, scene }))
}

/**
 * The answer isn't read, and the local session stays until the caller clears it.
 */
export function requestLogout(): Promise<unknown> {
  return httpClient.post(`${families.auth}/logout`, undefined, quiet)
}
