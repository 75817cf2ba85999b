import type { DatePickerColumnType } from 'vant'
import { now, parseDate } from './clock'
import { showDialog } from './dialogs/answer'
import { leaveWith, showChoice } from './dialogs/choice'
import { showLoading, showToast } from './dialogs/notices'
import { hostError } from './error'
import { fetchForTap } from './fetchedLater'
import { fetchQuietly } from './fetchQuietly'
import { seam } from './seam'
import { stack, topPage } from './stack/stack'

export interface ToastOptions {
  title: string
  /** "none" when absent */
  icon?: 'none' | 'success'
  /** ms, 1500 when absent */
  duration?: number
}
export interface ModalOptions {
  title: string
  content?: string
  confirmText?: string
  cancelText?: string
  showCancel?: boolean
  confirmColor?: string
  editable?: boolean
  placeholder?: string
  /** The question is the page's, and goes unanswered with it. */
  ofPage?: boolean
}
/** The `confirmColor` of what cannot be taken back. */
export const DANGER = '#d92d20'

export interface ModalAnswer {
  confirm: boolean
  cancel: boolean
  content?: string
}

/** One at a time: the newest replaces the one before. Touches go through it. */
export const toast = seam('ui.toast', ({ title, icon, duration = 1500 }: ToastOptions): void =>
  showToast({ title, icon }, duration),
)

/** Shows a loading indicator and returns its own hide. `mask` blocks touches. */
export const loading = seam('ui.loading', (title: string, o: { mask?: boolean } = {}): (() => void) =>
  showLoading(title, o.mask),
)

// The dialogs load with their first use; `preloadDialogs` spares the buyer that wait.
const choices = {
  ActionSheet: () => fetchForTap(() => import('./dialogs/ActionSheet.vue')),
  Wheels: () => fetchForTap(() => import('./dialogs/Wheels.vue')),
}

/** For a quiet moment after the start. */
export const preloadDialogs = (): void => void fetchQuietly(() => import('./dialogs/Modal.vue'))

let lastModal: Promise<unknown> = Promise.resolve()

/** Modals queue: one shows at a time, in the order of the calls. Dismissed without a choice, both flags are false. */
export const modal = seam('ui.modal', (options: ModalOptions): Promise<ModalAnswer> => {
  const page = options.ofPage ? topPage() : undefined
  const fetching = fetchForTap(() => import('./dialogs/Modal.vue'))
  const shown = Promise.all([fetching, lastModal]).then(([file]) => {
    if (!file) throw hostError('showModal:fail')
    if (page && !stack.includes(page)) return undefined
    const dialog = showDialog<ModalAnswer>(file.default, { options }, { stays: options.showCancel === false })
    return { answer: leaveWith(page, dialog), gone: dialog.gone }
  })
  lastModal = shown.then((dialog) => dialog?.gone).catch(() => {})
  return shown.then(async (dialog) => (await dialog?.answer) ?? { confirm: false, cancel: false })
})

const choose = <Answer>(name: keyof typeof choices, props: object): Promise<Answer | undefined> =>
  showChoice(async () => (await choices[name]())?.default, { ...props })

/** A dismissal rejects with "cancel". */
export const actionSheet = seam(
  'ui.actionSheet',
  async (o: { items: string[]; color?: string }): Promise<{ index: number }> => {
    const index = await choose<number>('ActionSheet', o)
    if (index === undefined) throw hostError('showActionSheet:fail cancel')
    return { index }
  },
)

/** "YYYY-MM-DD", or "YYYY-MM" in mode "month", as are `value`, `start` and `end`; undefined when dismissed. */
export const pickDate = seam(
  'ui.pickDate',
  async (o: {
    title?: string
    value?: string
    mode?: 'day' | 'month'
    start?: string
    end?: string
  }): Promise<string | undefined> => {
    const today = new Date(now())
    const dateOf = (text = '') => parseDate(/^\d+[-/]\d+$/.test(text) ? `${text}-1` : text)
    const columns: DatePickerColumnType[] = o.mode === 'month' ? ['year', 'month'] : ['year', 'month', 'day']
    const first = dateOf(o.start) ?? new Date(today.getFullYear() - 100, 0, 1)
    const last = dateOf(o.end) ?? new Date(today.getFullYear() + 20, 11, 31)
    const picked = await choose<string[]>('Wheels', {
      title: o.title ?? (o.mode === 'month' ? '选择月份' : '选择日期'),
      date: { columns, first, last, chosen: dateOf(o.value) ?? today },
    })
    return picked?.join('-')
  },
)

/** Index of the picked item; undefined when dismissed. */
export const pickOne = seam(
  'ui.pickOne',
  async (o: { title?: string; items: string[]; index?: number }): Promise<number | undefined> => {
    const props = { title: o.title ?? '请选择', selected: [o.index ?? 0], items: o.items }
    const picked = await choose<[number]>('Wheels', props)
    return picked?.[0]
  },
)
