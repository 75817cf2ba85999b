import { httpClient, quiet, type RequestOptions } from '@/base/request/request'
import { toText } from '@/base/values'
import { families } from '@/config/families'
import type { CertStatus } from '@/shared/account/profile'

export interface CertificationStatus {
  status: CertStatus
  statusDesc?: string
}
/** Each picture comes as its object key and, named with "show", as an address. */
export interface CertificationApplication {
  id: string
  shopName?: string
  businessAddress?: string
  businessTags?: string[]
  businessTagNames?: string[]
  businessLicenseImage?: string
  showBusinessLicenseImage?: string
  legalPersonIdPortraitImage?: string
  showLegalPersonIdPortraitImage?: string
  legalPersonIdEmblemImage?: string
  showLegalPersonIdEmblemImage?: string
  storefrontImage?: string
  showStorefrontImage?: string
  /** 0 pending, 1 approved, 2 rejected */
  status?: number
  statusDesc?: string
  submittedTime?: string
  rejectReason?: string
}
export interface CertificationSubmitRequest {
  shopName: string
  businessAddress: string
  businessTags: string[]
  /** object keys */
  businessLicenseImage: string
  legalPersonIdPortraitImage: string
  legalPersonIdEmblemImage: string
  storefrontImage: string
}
export interface CertificationSubmitResult {
  id: string
  statusDesc?: string
  submittedTime?: string
}
export interface BusinessTag {
  val: string
  label: string
}

export function normalizeCertificationRecord<T extends { id?: unknown }>(record: T): T & { id: string } {
  return { ...record, id: toText(record.id) }
}

export function getCertificationStatus(options?: RequestOptions): Promise<CertificationStatus> {
  return httpClient.get(`${families.certification}/getStatus`, undefined, options)
}

export async function getCertificationDetail(options?: RequestOptions): Promise<CertificationApplication | null> {
  const path = `${families.certification}/getDetail`
  const record = await httpClient.get<CertificationApplication | null>(path, undefined, options)
  return record ? normalizeCertificationRecord(record) : null
}

export async function submitCertification(body: CertificationSubmitRequest): Promise<CertificationSubmitResult> {
  return normalizeCertificationRecord(
    await httpClient.post<CertificationSubmitResult>(`${families.certification}/submit`, body, quiet),
  )
}

export function listBusinessTags(): Promise<BusinessTag[]> {
  return httpClient.get(`${families.tags}/business-tags`)
}
