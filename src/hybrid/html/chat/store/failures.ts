import { ConnectionError } from '../gateway/pelkoAdapter'
import { UnreadableError } from '../media/localFiles'
import { failureText } from '../messages/message'
import type { ChatState } from './state'

/**
 * What can go wrong beside each other. "file": what was never uploaded; "pick": what is sent from the card picker, which
 * shows it itself.
 */
export type Step =
  'connection' | 'list' | 'detail' | 'history' | 'product' | 'order' | 'aftersale' | 'shop' | 'send' | 'file' | 'pick'

interface Failure {
  step: Step
  cause: unknown
  text: string
}

/** What failed before it was a message: no row of the conversation tells of it. */
export class UnmadeError extends Error {
  constructor(
    private readonly what: string,
    private readonly reason: unknown,
  ) {
    super(failureText(reason, `${what}发送失败`))
  }
  get mayComeOff(): boolean {
    return !(this.reason instanceof UnreadableError)
  }
  /** What there is to say when the connection stands again; undefined when it had nothing to do with that. */
  get loss(): string | undefined {
    return this.reason instanceof ConnectionError ? `${this.what}发送失败` : undefined
  }
}

/** The buyer reads the last failure that still holds: one step's success says nothing about another's. */
export function createFailures(state: ChatState) {
  let held: readonly Failure[] = []

  function hold(failures: readonly Failure[]): void {
    held = failures
    const last = (isPick: boolean) => held.filter(({ step }) => (step === 'pick') === isPick).slice(-1)[0]?.text ?? ''
    state.error = last(false)
    state.pickError = last(true)
  }
  const drop = (isOver: (failure: Failure) => boolean) => hold(held.filter((one) => !isOver(one)))
  const end = (step: Step): void => drop((one) => one.step === step)

  /** What there is to say of it when the connection stands again: what was lost by that has to be sent anew. */
  function textAfterwards({ step, cause, text }: Failure): string {
    if (step === 'connection') return ''
    if (cause instanceof UnmadeError) return cause.loss ?? text
    if (!(cause instanceof ConnectionError)) return text
    return step === 'send' ? '发送失败' : '' // the row that tells of it may be out of sight
  }

  return {
    has: (step: Step): boolean => held.some((one) => one.step === step),
    tell(step: Step, cause: unknown, fallback: string): void {
      end(step)
      hold([...held, { step, cause, text: failureText(cause, fallback) }])
    },
    /** It has come off, or is tried again. */
    end,
    /** With the connection all is well again that has failed for want of it, but for what was lost by that. */
    endConnection(): void {
      hold(held.map((one) => ({ ...one, text: textAfterwards(one) })).filter(({ text }) => text))
    },
    /** It was none after all. */
    takeBack: (cause: unknown): void => drop((one) => one.cause === cause),
    clear: (): void => hold([]),
  }
}
export type Failures = ReturnType<typeof createFailures>
