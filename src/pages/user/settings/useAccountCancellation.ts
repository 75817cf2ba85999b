/*
 * Takes a buyer through closing an account. Opening the page checks eligibility, which unlocks the
 * sending of a code; a code of valid form then unlocks the final confirmation. Both actions ask in
 * a dialog first and hold their own lock meanwhile. A confirmation that gets no answer is
 * remembered, so that a login found gone afterwards ends in a logout with an unknown result
 * instead of a claimed success.
 */
import { computed, ref, shallowRef } from 'vue'
import { oneAtATime } from '@/base/lateAnswers'
import { isHandledAuthError } from '@/base/login/authError'
import { quiet, UnansweredError } from '@/base/request/request'
import { isSmsCode } from '@/base/validation'
import { log } from '@/host/log'
import { onPageLoad } from '@/host/pages'
import { DANGER, modal, toast } from '@/host/ui'
import {
  checkAccountCancellation,
  confirmAccountCancellation,
  sendCancellationCode,
  type CancellationEligibility,
} from '@/shared/account/profile'
import { useAuth } from '@/shared/account/useAuth'
import { useSmsCountdown } from '@/shared/account/useSmsCountdown'

const CODE_COOLDOWN = 60
const FAREWELL = 1200
/** ms to read what nobody knows */
const UNKNOWN_FAREWELL = 3000

/**
 * The order here is the order in the message. Each pattern is tried against the codes on its own,
 * so one code can give several reasons, as AFTER_SALE_REFUND does.
 */
const reasons: [pattern: RegExp, text: string][] = [
  [/ORDER/i, '仍有未完成订单'],
  [/AFTER_?SALE/i, '仍有进行中的售后'],
  [/PAYMENT|REFUND/i, '仍有支付或退款处理中事项'],
]

/** What the buyer has to settle first. */
export function blockerMessage(blockers: readonly string[]): string {
  // Filtering the reasons and not the codes names each reason once, however many codes match it.
  // Unknown codes alone leave nothing, as an empty list does, and get the general sentence.
  const found = reasons.filter(([pattern]) => blockers.some((code) => pattern.test(code)))
  if (!found.length) return '当前账号暂不满足注销条件，请先完成未处理事项后再试。'
  return `当前暂不能注销：${found.map(([, text]) => text).join('、')}。`
}

/** The login goes with its account. It may also have ended by itself, so this proves no closing. */
const isLoginGone = (): Promise<boolean> =>
  checkAccountCancellation({ promptsLogin: false, needToast: false }).then(() => false, isHandledAuthError)

/** Closes the buyer's account for good: after a check, a code by SMS and two questions. */
export function useAccountCancellation() {
  const { logout } = useAuth()
  const { smsCountdown, startSmsCountdown } = useSmsCountdown()

  const eligibility = shallowRef<CancellationEligibility | null>(null)
  const isChecking = ref(false)
  const checkFailure = shallowRef<unknown>()
  // Stays false until a check has answered, and for any value other than the number 1.
  const isEligible = computed(() => eligibility.value?.cancellable === 1)

  const checkEligibility = oneAtATime(async () => {
    isChecking.value = true
    checkFailure.value = undefined
    try {
      eligibility.value = await checkAccountCancellation(quiet) // the page tells of a failure
    } catch (failure) {
      // An earlier eligibility is left as it was; only checkFailure tells that the latest check
      // did not succeed.
      checkFailure.value = failure
      log('warn', '[account-cancellation] 资格检查失败:', failure)
    } finally {
      isChecking.value = false
    }
  })
  onPageLoad(() => void checkEligibility())

  const smsCode = ref('')
  const hasSentCode = ref(false)
  const isSendingCode = ref(false)
  const isConfirming = ref(false)
  const isOver = ref(false)
  const canSendCode = computed(
    () => isEligible.value && !isChecking.value && !isSendingCode.value && !smsCountdown.value && !isOver.value,
  )
  // Without hasSentCode, six digits typed at random could be submitted before a code was ever
  // asked for.
  const canConfirm = computed(
    () => isEligible.value && hasSentCode.value && isSmsCode(smsCode.value) && !isConfirming.value && !isOver.value,
  )

  /** The button stays locked while the buyer is being asked. */
  async function sendCode(): Promise<void> {
    if (!canSendCode.value) return
    isSendingCode.value = true
    try {
      const answer = await modal({
        title: '确认注销账户',
        content: '注销后账号无法恢复，确认继续并接收注销验证码吗？',
        confirmText: '继续',
        confirmColor: DANGER,
      })
      // The finally block runs on this return too, so declining unlocks the button again.
      if (!answer.confirm) return
      hasSentCode.value = true // or an earlier one still holds: then the server refuses another
      await sendCancellationCode()
      // The countdown starts only after the request has succeeded; otherwise the buyer can ask
      // again without waiting.
      startSmsCountdown(CODE_COOLDOWN)
      toast({ title: '验证码已发送', icon: 'success' })
    } catch (failure) {
      log('warn', '[account-cancellation] 发送验证码失败:', failure)
    } finally {
      isSendingCode.value = false
    }
  }

  function leave(title: string, icon: 'success' | 'none', duration: number): void {
    // Nothing sets this back, so both actions stay locked while the logout runs its course.
    isOver.value = true
    logout({ title, icon, duration })
  }

  // Lives outside close so that it outlasts a single attempt: once one confirmation has gone
  // unanswered, later attempts have to reckon with an account that is already closed.
  let isUnanswered = false
  async function close(): Promise<void> {
    try {
      // After an unanswered attempt the login prompt is held back, because an ended login may then
      // be the result of the closing and is dealt with below.
      await confirmAccountCancellation(smsCode.value, { promptsLogin: !isUnanswered })
      leave('账户已注销', 'success', FAREWELL)
    } catch (failure) {
      isUnanswered ||= failure instanceof UnansweredError
      // The extra check runs only after an unanswered attempt, and only when this failure is not
      // itself a login error. Say the first attempt is lost and the login still stands: isGone is
      // false. If the second attempt then meets an ended login, isGone is true without another
      // request.
      const isGone = isUnanswered && (isHandledAuthError(failure) || (await isLoginGone()))
      // Passed on to confirm, which logs it and unlocks the button for another try. An ended login
      // with no unanswered attempt before it also goes this way, since it says nothing about a
      // closing.
      if (!isGone) throw failure
      leave('注销结果未知，请重新登录查看', 'none', UNKNOWN_FAREWELL)
    }
  }

  async function confirm(): Promise<void> {
    if (!canConfirm.value) return
    isConfirming.value = true
    try {
      const answer = await modal({
        title: '最后确认注销',
        content: '确认注销当前账户吗？该操作完成后无法撤销。',
        confirmText: '确认注销',
        confirmColor: DANGER,
      })
      if (!answer.confirm) return
      await close()
    } catch (failure) {
      log('warn', '[account-cancellation] 确认注销失败:', failure)
    } finally {
      // After a completed closing isOver still keeps canConfirm false.
      isConfirming.value = false
    }
  }

  return {
    eligibility,
    isChecking,
    checkFailure,
    isEligible,
    blockerMessage: computed(() => blockerMessage(eligibility.value?.blockers ?? [])),
    checkEligibility,
    smsCode,
    smsCountdown,
    isConfirming,
    canSendCode,
    canConfirm,
    sendCode,
    confirm,
  }
}
