import type { PageQuery, ServerPage } from '@/base/lists/paging'
import { httpClient, quiet, type RequestOptions } from '@/base/request/request'
import { families } from '@/config/families'

/** 0 unverified, 1 pending, 2 approved, 3 rejected */
export type CertStatus = 0 | 1 | 2 | 3

export interface BuyerProfileHome {
  nickname?: string
  avatar?: string
  certStatus?: CertStatus
  /** usable ones */
  couponCount?: number
  /** 1: may invite buyers */
  isPromoter?: number
}
export interface BuyerProfileContext {
  buyerId: string
  nickname?: string
  avatar?: string
  userType?: 1 | 2
  certStatus?: CertStatus
  phone?: string
  /** 0 not told, 1 male, 2 female */
  gender?: 0 | 1 | 2
  /** YYYY-MM-DD */
  birthday?: string
  isNewUser?: boolean
  status?: number
  wxOpenidMini?: string
  wxOpenidApp?: string
  wxUnionid?: string
  wxNickname?: string
  wxAvatar?: string
}
export interface ProfileUpdateRequest {
  nickname: string
  avatar: string
  gender: number
  birthday: string
}
export interface InvitedUser {
  nickname?: string
  avatar?: string
  phone?: string
  certStatus?: CertStatus | null
  certStatusName?: string
  createdTime?: string
}
export interface CancellationEligibility {
  cancellable: number
  /** codes of what stands in the way */
  blockers: string[]
  latestAftersaleDeadline: string
}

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

export function getBuyerProfileHome(): Promise<BuyerProfileHome> {
  return httpClient.get(`${families.profile}/home`)
}

export function getBuyerProfileContext(): Promise<BuyerProfileContext> {
  return httpClient.get(`${families.profile}/context`)
}

export function updateBuyerProfile(body: ProfileUpdateRequest): Promise<unknown> {
  return httpClient.post(`${families.profile}/update`, body)
}

export function switchBuyerType(targetUserType: 1 | 2): Promise<unknown> {
  return httpClient.post(`${families.profile}/switchBuyerType`, { targetUserType }, quiet)
}

export function listInvitedUsers(query: PageQuery): Promise<ServerPage<InvitedUser>> {
  return httpClient.get(`${families.profile}/listInvitedUsers`, query, quiet)
}

/** The picture's bytes, bare or as a data address. */
export function getInvitationQrCode(): Promise<{ qrCodeBase64?: string }> {
  return httpClient.get(`${families.profile}/getInvitationQrCode`, undefined, quiet)
}

export function checkAccountCancellation(options?: RequestOptions): Promise<CancellationEligibility> {
  return httpClient.get(`${families.cancellation}/check`, undefined, options)
}

/** To the phone number of the account. */
export function sendCancellationCode(): Promise<unknown> {
  return httpClient.post(`${families.cancellation}/sendCode`, {})
}

export function confirmAccountCancellation(smsCode: string): Promise<unknown> {
  return httpClient.post(`${families.cancellation}/confirm`, { smsCode })
}
