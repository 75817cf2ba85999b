import type { InvitedUser } from '@/shared/account/profile'

/** How the bytes of each kind of picture begin in Base64. */
const beginnings: [beginning: string, type: string][] = [
  ['iVBOR', 'png'],
  ['/9j/', 'jpeg'],
  ['R0lGOD', 'gif'],
  ['UklGR', 'webp'],
]

/** The server sends the code's picture as a data URL or as its bare bytes. Throws when it is none. */
export function toImageDataUrl(text: string): string {
  const [, named = '', rest] = /^data:image\/(png|jpe?g|gif|webp);base64,(.*)$/is.exec(text) ?? []
  const data = (rest ?? text).replace(/\s/g, '')
  const type = named.toLowerCase().replace('jpg', 'jpeg') || beginnings.find(([start]) => data.startsWith(start))?.[1]
  if (!type || data.length % 4 || !/^[A-Za-z0-9+/]+={0,2}$/.test(data)) throw new Error('no picture')
  return `data:image/${type};base64,${data}`
}

export const invitedUserKey = ({ phone, createdTime }: InvitedUser): string => `${phone}|${createdTime}`

/** To the second, as the server's clock shows it. */
export function formatInvitationTime(time: string): string {
  return /^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d/.exec(time.replace('T', ' '))?.[0] ?? '--'
}

const certificationTags: Record<number, [label: string, tone: string]> = {
  0: ['未认证', 'default'],
  1: ['审核中', 'pending'],
  2: ['已认证', 'verified'],
  3: ['已驳回', 'failed'],
}

export function certificationTagOf({
  certStatus,
  certStatusName,
}: Pick<InvitedUser, 'certStatus' | 'certStatusName'>): { label: string; tone: string } {
  const [label, tone] = certificationTags[certStatus ?? -1] ?? ['状态未知', 'default']
  return { label: certStatusName || label, tone }
}
