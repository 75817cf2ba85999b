import { computed, ref, shallowRef } from 'vue'
import { newestWins } from '@/base/lateAnswers'
import { openPage } from '@/base/navigation/router'
import { toText } from '@/base/values'
import { log } from '@/host/log'
import { AGREEMENT_CODES, fetchAgreementByCode, type AgreementDetail } from './cms'

/** The legal texts that the app shows, with their titles until the server's arrive. */
const AGREEMENT_NAMES: ReadonlyMap<string, string> = new Map([
  [AGREEMENT_CODES.USER_SERVICE, '用户服务协议'],
  [AGREEMENT_CODES.PRIVACY, '用户隐私政策'],
])

export const isValidAgreementCode = (code: unknown): boolean => AGREEMENT_NAMES.has(toText(code).trim())

export function useAgreement() {
  const agreement = shallowRef<AgreementDetail | null>(null)
  const currentCode = ref('')
  const isLoading = ref(false)
  const errorMessage = ref('')
  const pageTitle = computed(
    () => agreement.value?.agreementName || AGREEMENT_NAMES.get(currentCode.value) || '协议详情',
  )

  const loads = newestWins()
  let running: Promise<AgreementDetail | null> | undefined

  async function load(code: string): Promise<AgreementDetail | null> {
    const isNewest = loads.start()
    try {
      const answer = await fetchAgreementByCode(code)
      if (!isNewest()) return null
      const isAsked = answer?.agreementCode === code && answer.agreementContent.trim() !== ''
      if (isAsked) agreement.value = answer
      else errorMessage.value = '协议内容暂不可用'
    } catch (failure) {
      if (!isNewest()) return null
      log('error', '[useAgreement] 加载协议失败:', failure)
      errorMessage.value = '协议内容加载失败，请稍后重试'
    }
    isLoading.value = false
    return agreement.value
  }

  /** Null when the text can't be shown; `errorMessage` says why. */
  async function fetchAgreement(code: unknown): Promise<AgreementDetail | null> {
    const asked = toText(code).trim()
    if (isLoading.value && running && currentCode.value === asked) return running
    const isValid = isValidAgreementCode(asked)
    agreement.value = null
    currentCode.value = isValid ? asked : ''
    isLoading.value = isValid
    errorMessage.value = isValid ? '' : '协议参数无效'
    if (!isValid) {
      loads.cancel()
      return null
    }
    running = load(asked)
    return running
  }

  return {
    agreement,
    /** "" when the asked one does not exist */
    currentCode,
    isLoading,
    errorMessage,
    pageTitle,
    fetchAgreement,
    retry: () => fetchAgreement(currentCode.value),
    openAgreement: (code: string) => {
      if (isValidAgreementCode(code)) void openPage('/pages/agreement/detail', { agreementCode: code.trim() })
    },
  }
}
