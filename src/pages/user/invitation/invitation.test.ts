/*
 * Checks the helpers for picture, time and certification on fixed inputs, then takes useInvitation
 * through one visit of a promoter. That visit starts with a lost QR code and a full first page,
 * reaches the page's end for the rest, and finally asks for the code again.
 */
import { expect, test } from 'vitest'
import { lost, useBackend } from '@/base/request/testing'
import type { HttpRequest } from '@/host/http'
import { inPage } from '@/host/testing'
import { certificationTagOf, formatInvitationTime, toImageDataUrl } from './invitationView'
import { useInvitation } from './useInvitation'

const { backend } = useBackend()

// Bare bytes get their type from how they begin, and a named JPG becomes jpeg; white space is
// dropped in both forms.
test.each([
  ['/9j/ 4AAQ\nSkZJ', 'data:image/jpeg;base64,/9j/4AAQSkZJ'],
  ['iVBORw==', 'data:image/png;base64,iVBORw=='],
  ['data:image/JPG;base64,AAAA ', 'data:image/jpeg;base64,AAAA'],
])('%j is a picture', (text, url) => expect(toImageDataUrl(text)).toBe(url))

// 'AAAA' is well-formed Base64 but has no known beginning, 'iVBORw=' has seven characters instead
// of a multiple of four, '<' lies outside the alphabet, and svg is not among the accepted types.
test.each(['', 'AAAA', 'iVBORw=', 'iVBOR<==', 'data:image/svg+xml;base64,iVBORw=='])('%j is none', (text) =>
  expect(() => toImageDataUrl(text)).toThrow(),
)

test('the server names a state of certification; its time is taken as it stands', () => {
  expect(certificationTagOf({ certStatus: 2, certStatusName: '已通过' })).toEqual({
    label: '已通过',
    tone: 'verified',
  })
  expect(certificationTagOf({ certStatusName: '' })).toEqual({ label: '状态未知', tone: 'default' })
  // The offset is cut off, not converted: 08:00 stays 08:00.
  expect(formatInvitationTime('2026-05-01T08:00:00.000+02:00')).toBe('2026-05-01 08:00:00')
  expect(formatInvitationTime('2026-05-01')).toBe('--')
})

test('the records grow by pages without repeating one, and a failed code can be asked for again', async () => {
  const person = (n: number) => ({ phone: `${n}`, createdTime: '2026-05-01 08:00:00' })
  backend.answers = {
    home: () => ({ isPromoter: 1 }),
    getInvitationQrCode: lost,
    listInvitedUsers(request: HttpRequest) {
      const { pageNum } = request.data as { pageNum: number }
      // Page 2 starts at 10 - 1 = 9 and brings 9, 10 and 11. Number 9 is already listed, so 10 + 3
      // rows must come out as 12.
      const first = (pageNum - 1) * 10 - (pageNum > 1 ? 1 : 0) // somebody has come meanwhile
      return { list: Array.from({ length: pageNum > 1 ? 3 : 10 }, (_, i) => person(first + i)), total: 12, pageNum }
    },
  }
  const { result, emit } = inPage(useInvitation)
  await expect
    .poll(() => [result.invitedUsers.value.length, result.qrError.value])
    .toEqual([10, '二维码加载失败，请点击重试'])
  emit('end')
  await expect.poll(() => result.invitedUsers.value.length).toBe(12)
  expect([result.total.value, result.hasMore.value]).toEqual([12, false])
  backend.answers.getInvitationQrCode = () => ({ qrCodeBase64: 'iVBORw==' })
  await result.loadQrCode()
  expect([result.qrCodeDataUrl.value, result.qrError.value]).toEqual(['data:image/png;base64,iVBORw==', ''])
})
