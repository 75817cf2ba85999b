/*
 * Holds the state of an agreement page: which text was asked for, the loaded record, and the
 * message or title to show. `fetchAgreement` checks the code and passes it to the loader from
 * `useAnswer`, and the computed values follow from the result. Codes outside `AGREEMENT_NAMES` are
 * never requested.
 */
import { computed, ref } from 'vue'
import { openPage } from '@/base/navigation/router'
import { useAnswer } from '@/base/useAnswer'
import { toText } from '@/base/values'
import { AGREEMENT_CODES, fetchAgreementByCode } from './cms'

/** The legal texts that the app shows, with their titles until the server's arrive. */
const AGREEMENT_NAMES: ReadonlyMap<string, string> = new Map([
  [AGREEMENT_CODES.USER_SERVICE, '用户服务协议'],
  [AGREEMENT_CODES.PRIVACY, '用户隐私政策'],
])

export const isValidAgreementCode = (code: unknown): boolean => AGREEMENT_NAMES.has(toText(code).trim())

export function useAgreement() {
  const currentCode = ref('')
  const isInvalid = ref(false)
  const {
    value,
    loading: isLoading,
    failure,
    reload,
    reset,
  } = useAnswer(
    async (code: string) => {
      const answer = await fetchAgreementByCode(code)
      // A record for another code or with blank content becomes null.
      return answer?.agreementCode === code && answer.agreementContent.trim() ? answer : null
    },
    { logText: '[useAgreement] 加载协议失败:' },
  )
  const agreement = computed(() => value.value ?? null)
  /** why the text can't be shown */
  const errorMessage = computed(() => {
    // The order matters: an invalid code outranks the rest. Null means an unusable answer, while
    // undefined gives no message.
    if (isInvalid.value) return '协议参数无效'
    if (failure.value) return '协议内容加载失败，请稍后重试'
    return value.value === null ? '协议内容暂不可用' : ''
  })
  const pageTitle = computed(
    () => agreement.value?.agreementName || AGREEMENT_NAMES.get(currentCode.value) || '协议详情',
  )

  async function fetchAgreement(code: unknown): Promise<void> {
    const asked = toText(code).trim()
    if (isLoading.value && currentCode.value === asked) return
    // Clears the former text first, so that it can't stay under a new or invalid code.
    reset()
    isInvalid.value = !isValidAgreementCode(asked)
    currentCode.value = isInvalid.value ? '' : asked
    if (!isInvalid.value) await reload(asked)
  }

  return {
    agreement,
    /** "" when the asked one does not exist */
    currentCode,
    isLoading,
    errorMessage,
    pageTitle,
    fetchAgreement,
    // After an invalid code `currentCode` is "", so this reports invalid again without a request.
    retry: () => fetchAgreement(currentCode.value),
    openAgreement: (code: string) => {
      if (isValidAgreementCode(code)) void openPage('/pages/agreement/detail', { agreementCode: code.trim() })
    },
  }
}
