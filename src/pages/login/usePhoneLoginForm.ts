/*
 * Holds the state of a login by phone number and SMS code, from which the states and labels of
 * both buttons are derived. A code is requested only while no other request for one is under way
 * and the countdown has run out. The length of the next countdown comes with the answer.
 */
import { computed, ref } from 'vue'
import { isMobilePhone, isSmsCode } from '@/base/validation'
import { useAuth } from '@/shared/account/useAuth'
import { useSmsCountdown } from '@/shared/account/useSmsCountdown'

/** A phone number and the code that it was sent. */
export function usePhoneLoginForm() {
  const { isLoading, sendBuyerSmsCode, buyerPhoneLogin } = useAuth()
  const { smsCountdown, startSmsCountdown } = useSmsCountdown()
  const phone = ref('')
  const verifyCode = ref('')
  const isSendingSms = ref(false)

  const isPhoneReady = computed(() => isMobilePhone(phone.value))
  // A plain function, yet its refs are tracked when canSendSms calls it, so the button follows
  // them.
  const canAskForCode = () => !isSendingSms.value && smsCountdown.value <= 0

  /** True when a code was sent. */
  async function sendSmsCode(): Promise<boolean> {
    if (!canAskForCode()) return false
    // Set before the await, so that a second tap meanwhile returns false above.
    isSendingSms.value = true
    const sent = await sendBuyerSmsCode(phone.value)
    isSendingSms.value = false
    if (sent) startSmsCountdown(sent.cooldownSeconds)
    return sent !== null
  }

  return {
    phone,
    verifyCode,
    smsCountdown,
    isSendingSms,
    isLoading,
    canSendSms: computed(() => isPhoneReady.value && canAskForCode()),
    canLogin: computed(() => isPhoneReady.value && isSmsCode(verifyCode.value) && !isLoading.value),
    smsButtonText: computed(() => {
      if (isSendingSms.value) return '发送中...'
      return smsCountdown.value > 0 ? `${smsCountdown.value}s` : '获取验证码'
    }),
    loginButtonText: computed(() => (isLoading.value ? '登录中...' : '登录')),
    sendSmsCode,
    login: () => buyerPhoneLogin(phone.value, verifyCode.value),
  }
}
