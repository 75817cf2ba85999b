import { hostError } from './error'
import { seam } from './seam'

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
}
export interface ModalAnswer {
  confirm: boolean
  cancel: boolean
  content?: string
}

export const toast = seam('ui.toast', (_o: ToastOptions): void => {})
export const modal = seam('ui.modal', async (_o: ModalOptions): Promise<ModalAnswer> => ({
  confirm: false,
  cancel: false,
}))
/** Shows a loading indicator and returns its own hide. */
export const loading = seam('ui.loading', (_title: string, _o?: { mask?: boolean }): (() => void) => () => {})
/** A dismissal rejects with "cancel". */
export const actionSheet = seam(
  'ui.actionSheet',
  async (_o: { items: string[]; color?: string }): Promise<{ index: number }> =>
    Promise.reject(hostError('showActionSheet:fail cancel')),
)
export const pickDate = seam(
  'ui.pickDate',
  async (_o: { value?: string; mode?: 'day' | 'month'; start?: string; end?: string }): Promise<string | undefined> =>
    undefined,
)
export const pickOne = seam(
  'ui.pickOne',
  async (_o: { items: string[]; index?: number }): Promise<number | undefined> => undefined,
)
