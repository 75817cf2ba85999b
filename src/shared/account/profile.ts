/*
 * Reads and changes the buyer's profile on the server, lists invited users, and handles the
 * cancellation of an account. Answers with fields that matter pass through the record readers at
 * the top, from which the exported types are derived; the others are returned unread as unknown.
 * Nothing is cached or stored here, so callers keep what they need.
 */
import { pageOf, type PageQuery, type ServerPage } from '@/base/lists/paging'
import {
  flag,
  list,
  number,
  numberOr,
  oneOf,
  optional,
  record,
  required,
  strictNumber,
  text,
  trimmedText,
  type Read,
} from '@/base/records'
import { httpClient, quiet, type RequestOptions } from '@/base/request/request'
import { families } from '@/config/families'

/** 0 unverified, 1 pending, 2 approved, 3 rejected */
const certStatus = oneOf(0, 1, 2, 3)
/**
 * Spelled out beside the reader above, so a new status has to be added to both. The display table
 * below then fails to compile until it has an entry for it.
 */
export type CertStatus = 0 | 1 | 2 | 3

const readProfileHome = record({
  nickname: text,
  avatar: text,
  certStatus,
  /** usable ones */
  couponCount: numberOr(0),
  /** 1: may invite buyers */
  isPromoter: number,
})
export type BuyerProfileHome = Read<typeof readProfileHome>

/**
 * A field added here reaches the stored user only once profilePatch in useAuth copies it. There
 * buyerId becomes userId, and an empty one is left out so that it can't replace the id from the
 * login.
 */
const readProfileContext = record({
  buyerId: text,
  nickname: text,
  avatar: text,
  userType: oneOf(1, 2),
  certStatus,
  phone: text,
  /** 0 not told, 1 male, 2 female */
  gender: oneOf(0, 1, 2),
  /** YYYY-MM-DD */
  birthday: text,
  isNewUser: optional(flag),
  status: number,
  wxOpenidMini: text,
  wxOpenidApp: text,
  wxUnionid: text,
  wxNickname: text,
  wxAvatar: text,
})
export type BuyerProfileContext = Read<typeof readProfileContext>

/**
 * No field is optional, so a caller that changes one still has to send the present values of the
 * other three.
 */
export interface ProfileUpdateRequest {
  nickname: string
  avatar: string
  gender: number
  birthday: string
}
const readInvitedUser = record({
  nickname: text,
  avatar: text,
  phone: text,
  certStatus,
  certStatusName: trimmedText,
  createdTime: text,
})
export type InvitedUser = Read<typeof readInvitedUser>

const readEligibility = record({
  /** 1: yes, and only the number says so */
  cancellable: strictNumber,
  /** codes of what stands in the way */
  blockers: list(text),
  latestAftersaleDeadline: text,
})
export type CancellationEligibility = Read<typeof readEligibility>

const certificationAssets = '/static/pages/user/certification'

/** How the buyer's certification looks in the user centre. */
export const CERTIFICATION_STATUS_DISPLAY = {
  0: {
    label: '成为认证店铺',
    tone: 'unverified',
    icon: `${certificationAssets}/shop-badge-icon.svg`,
    arrowIcon: `${certificationAssets}/chevron-unverified.svg`,
    showArrow: true,
  },
  1: {
    label: '审核中',
    tone: 'pending',
    icon: `${certificationAssets}/shop-badge-icon.svg`,
    arrowIcon: `${certificationAssets}/chevron-pending.svg`,
    showArrow: true,
  },
  2: {
    label: '已认证',
    tone: 'approved',
    icon: `${certificationAssets}/shop-badge-icon.svg`,
    arrowIcon: '',
    showArrow: false,
  },
  3: {
    label: '审核驳回',
    tone: 'rejected',
    icon: `${certificationAssets}/shop-badge-icon.svg`,
    arrowIcon: `${certificationAssets}/chevron-rejected.svg`,
    showArrow: true,
  },
} as const satisfies Record<CertStatus, object>

export async function getBuyerProfileHome(options?: RequestOptions): Promise<BuyerProfileHome> {
  return required(readProfileHome)(await httpClient.get(`${families.profile}/home`, undefined, options))
}

/**
 * During a login useAuth passes quiet here and logs a failure itself.
 */
export async function getBuyerProfileContext(options?: RequestOptions): Promise<BuyerProfileContext> {
  return required(readProfileContext)(await httpClient.get(`${families.profile}/context`, undefined, options))
}

/**
 * The answer carries no typed profile, so a caller that shows the new values has to merge them
 * itself or load the profile again.
 */
export function updateBuyerProfile(body: ProfileUpdateRequest): Promise<unknown> {
  return httpClient.post(`${families.profile}/update`, body, quiet)
}

/**
 * Names the type to change to, not a toggle, so repeating the call asks for the same type again.
 */
export function switchBuyerType(targetUserType: 1 | 2): Promise<unknown> {
  return httpClient.post(`${families.profile}/switchBuyerType`, { targetUserType }, quiet)
}

/**
 * The reader describes one row; pageOf makes from it the reader of a whole page.
 */
export async function listInvitedUsers(query: PageQuery): Promise<ServerPage<InvitedUser>> {
  return pageOf(readInvitedUser)(await httpClient.get(`${families.profile}/listInvitedUsers`, query, quiet))
}

/** The picture's bytes, bare or as a data address. */
export async function getInvitationQrCode(): Promise<{ qrCodeBase64: string }> {
  const answer = await httpClient.get(`${families.profile}/getInvitationQrCode`, undefined, quiet)
  return record({ qrCodeBase64: trimmedText })(answer)
}

export async function checkAccountCancellation(options?: RequestOptions): Promise<CancellationEligibility> {
  return required(readEligibility)(await httpClient.get(`${families.cancellation}/check`, undefined, options))
}

/** To the phone number of the account. */
export function sendCancellationCode(): Promise<unknown> {
  // The body is empty because the phone number isn't the caller's to choose.
  return httpClient.post(`${families.cancellation}/sendCode`, {})
}

/**
 * Takes the code that sendCancellationCode had sent. Whether the account may be cancelled at all
 * is a separate question, asked with checkAccountCancellation.
 */
export function confirmAccountCancellation(smsCode: string, options?: RequestOptions): Promise<unknown> {
  return httpClient.post(`${families.cancellation}/confirm`, { smsCode }, options)
}
