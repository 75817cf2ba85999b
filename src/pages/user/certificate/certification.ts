/*
 * Reads and sends a buyer's shop certification: its status, the last application, a new
 * application and the tags on offer. Each answer passes through a record reader before it leaves,
 * and the exported types are derived from those readers, so a field added to a reader appears in
 * its type as well. The buyer's status and the application's own status are numbered differently
 * and must not be compared directly.
 */
import { list, number, record, required, orNull, text, trimmedText, type Read } from '@/base/records'
import { httpClient, quiet } from '@/base/request/request'
import { families } from '@/config/families'

const readStatus = record({
  /** the buyer's: 0 to 3, or a later one */
  status: number,
  statusDesc: text,
})
export type CertificationStatus = Read<typeof readStatus>

/** Each picture comes as its object key and, named with "show", as an address. */
export const normalizeCertificationRecord = record({
  id: text,
  shopName: text,
  businessAddress: text,
  businessTags: list(text),
  businessTagNames: list(text),
  businessLicenseImage: text,
  showBusinessLicenseImage: text,
  legalPersonIdPortraitImage: text,
  showLegalPersonIdPortraitImage: text,
  legalPersonIdEmblemImage: text,
  showLegalPersonIdEmblemImage: text,
  storefrontImage: text,
  showStorefrontImage: text,
  /** 0 pending, 1 approved, 2 rejected */
  status: number,
  statusDesc: text,
  submittedTime: text,
  rejectReason: text,
})
export type CertificationApplication = Read<typeof normalizeCertificationRecord>

/**
 * The field names match those of `CertificationApplication`: the check whether an application
 * holds what was sent looks each one up there by name. A field named otherwise would make that
 * check fail.
 */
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
const readSubmitResult = record({ id: text, statusDesc: text, submittedTime: text })
/**
 * Carries no status and none of the sent fields; whoever shows the new application has to join it
 * with the request.
 */
export type CertificationSubmitResult = Read<typeof readSubmitResult>

/**
 * Trimmed on reading, so a value or label of spaces only is empty by the time `cleanBusinessTags`
 * drops such tags.
 */
const readTag = record({ val: trimmedText, label: trimmedText })
export type BusinessTag = Read<typeof readTag>

export async function getCertificationStatus(): Promise<CertificationStatus> {
  return required(readStatus)(await httpClient.get(`${families.certification}/getStatus`, undefined, quiet))
}

/**
 * Null is an accepted answer here, unlike for the status, so callers have to handle a buyer
 * without an application.
 */
export async function getCertificationDetail(): Promise<CertificationApplication | null> {
  const answer = await httpClient.get(`${families.certification}/getDetail`, undefined, quiet)
  return orNull(normalizeCertificationRecord)(answer)
}

export async function submitCertification(body: CertificationSubmitRequest): Promise<CertificationSubmitResult> {
  return readSubmitResult(await httpClient.post(`${families.certification}/submit`, body, quiet))
}

export async function listBusinessTags(): Promise<BusinessTag[]> {
  return list(readTag)(await httpClient.get(`${families.tags}/business-tags`, undefined, quiet))
}
