/*
 * Drives `useAgreement` through a fake host that records each requested agreement code and lets a
 * test choose the answer. The table checks message, title and loading state for good, mismatched,
 * blank, failed and invalid requests; the last test checks calls that overlap.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { replaceHost } from '@/host/testing'
import type { AgreementDetail } from './cms'
import { useAgreement } from './useAgreement'

let asked: string[]
let answer: (code: string) => Promise<Partial<AgreementDetail> | null>
let undo = () => {}

/**
 * It carries no `agreementName`, so the titles expected below come from the local names.
 */
const textOf = (agreementCode: string) => ({ agreementCode, agreementContent: '<p>…</p>' })

beforeEach(() => {
  asked = []
  answer = async (code) => textOf(code)
  undo = replaceHost({
    network: { networkType: async () => ({ networkType: 'wifi' }) },
    log: { log: () => {} },
    http: {
      async request({ data }) {
        const { agreementCode } = data as { agreementCode: string }
        asked.push(agreementCode)
        return { statusCode: 200, data: { code: '0', data: await answer(agreementCode) }, header: {} }
      },
    },
  })
})
afterEach(() => undo())

// The spaces in the first code show that it is trimmed before use. The second row answers with
// another agreement and the third with blank content, and both count as unavailable. The code
// "other" is refused before any request, so its good answer is never used and the general title
// stays.
test.each<[code: string, answer: typeof answer, message: string, title: string]>([
  [' user_login_privacy ', async (code) => textOf(code), '', '用户隐私政策'],
  ['user_login_privacy', async () => textOf('user_service_agreement'), '协议内容暂不可用', '用户隐私政策'],
  [
    'user_login_privacy',
    async (code) => ({ ...textOf(code), agreementContent: ' ' }),
    '协议内容暂不可用',
    '用户隐私政策',
  ],
  ['user_login_privacy', () => Promise.reject(new Error()), '协议内容加载失败，请稍后重试', '用户隐私政策'],
  ['other', async (code) => textOf(code), '协议参数无效', '协议详情'],
])('"%s" with the answer of %s says "%s"', async (code, given, message, title) => {
  answer = given
  const { agreement, errorMessage, pageTitle, isLoading, fetchAgreement } = useAgreement()
  await fetchAgreement(code)
  expect([errorMessage.value, pageTitle.value, isLoading.value]).toEqual([message, title, false])
  // A text and a message exclude each other: the agreement is null exactly when there is something
  // to report.
  expect(agreement.value === null).toBe(message !== '')
})

test('only the last asked text shows, asked for once', async () => {
  const { agreement, fetchAgreement } = useAgreement()
  const first = fetchAgreement('user_service_agreement')
  // The second privacy call finds the same code loading and returns at once, hence two requests
  // for three calls. The service agreement was asked for first but must not replace the later
  // text, whichever answer arrives last.
  await Promise.all([fetchAgreement('user_login_privacy'), fetchAgreement('user_login_privacy'), first])
  expect([asked, agreement.value?.agreementCode]).toEqual([
    ['user_service_agreement', 'user_login_privacy'],
    'user_login_privacy',
  ])
})
