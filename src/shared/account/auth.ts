import { httpClient, quiet } from '@/base/request/request'
import { families } from '@/config/families'

export interface LoginInfo {
  token: string
  /** seconds */
  expiresIn?: number
  userId: string
  username?: string
  displayName?: string
  mobile?: string
  /** 1 enterprise buyer, 2 personal buyer */
  userType?: 1 | 2
  clientType?: string
}
export interface SmsCodeResult {
  expireSeconds?: number
  /** until the next code may be asked for */
  cooldownSeconds?: number
}

export function loginBySmsCode(body: {
  phone: string
  verifyCode: string
  clientType: string
  promoterUserId?: string
}): Promise<LoginInfo> {
  return httpClient.post(`${families.auth}/login`, body)
}

export function requestSmsCode(mobile: string, scene = 'BUYER_LOGIN'): Promise<SmsCodeResult> {
  return httpClient.post(families.smsCode, { mobile, scene })
}

export function requestLogout(): Promise<unknown> {
  return httpClient.post(`${families.auth}/logout`, undefined, quiet)
}
