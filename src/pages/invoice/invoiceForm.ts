import { isEmail } from '@/base/validation'
import { invoiceFormRules } from '@/shared/invoice/invoiceRules'
import type {
  InvoiceApplication,
  InvoiceApplyRequest,
  InvoiceTitle,
  InvoiceTitleRequest,
  InvoiceTitleType,
  InvoiceType,
} from '@/shared/invoice/invoices'

/** Whom an invoice is for. */
export interface InvoiceTitleForm {
  titleType: InvoiceTitleType
  invoiceType: InvoiceType
  title: string
  taxNo: string
  registeredAddress: string
  registeredPhone: string
  bankName: string
  bankAccount: string
}
export const emptyTitleForm: Readonly<InvoiceTitleForm> = {
  titleType: 1,
  invoiceType: 1,
  title: '',
  taxNo: '',
  registeredAddress: '',
  registeredPhone: '',
  bankName: '',
  bankAccount: '',
}
export interface InvoiceApplicationForm extends InvoiceTitleForm {
  invoiceContentCode: string
  invoiceContent: string
  userEmail: string
}
/** The title of everybody who names no company. */
export const PERSON = '个人'
export const emptyApplicationForm: Readonly<InvoiceApplicationForm> = {
  ...emptyTitleForm,
  title: PERSON,
  invoiceContentCode: '',
  invoiceContent: '',
  userEmail: '',
}

export const TITLE_TYPES: [InvoiceTitleType, string][] = [
  [1, '个人'],
  [2, '企业'],
]
export const INVOICE_TYPES = invoiceFormRules.invoiceTypes.map((type): [InvoiceType, string] => [
  type,
  type === 2 ? '专用发票' : '普通发票',
])

type Kind = Pick<InvoiceTitleForm, 'titleType' | 'invoiceType'>
export const isEnterprise = ({ titleType }: Kind): boolean => titleType === 2
export const isSpecial = (form: Kind): boolean => isEnterprise(form) && form.invoiceType === 2

/** The texts that only some titles have. What the form holds in the others is neither asked for nor sent. */
const enterpriseTexts = (form: Kind) => [
  ...(isEnterprise(form) ? (['taxNo'] as const) : []),
  ...(isSpecial(form) ? (['registeredAddress', 'registeredPhone', 'bankName', 'bankAccount'] as const) : []),
]

const titleMessages = {
  title: '请填写发票抬头',
  taxNo: '请填写纳税人识别号',
  registeredAddress: '请填写注册地址',
  registeredPhone: '请填写注册电话',
  bankName: '请填写开户银行',
  bankAccount: '请填写银行账号',
}
const applicationMessages = {
  ...titleMessages,
  registeredAddress: '请填写企业地址',
  registeredPhone: '请填写企业电话',
  invoiceContentCode: '请选择发票内容',
  invoiceContent: '请选择发票内容',
  userEmail: '请填写接收邮箱',
}

const firstMissing = <F extends string>(form: Record<F, string>, messages: Record<F, string>, fields: F[]): string =>
  fields.map((field) => invoiceFormRules.requiredText(form[field], messages[field])).find(Boolean) ?? ''

/** What is to mend first before the title can be saved; "" when nothing is. */
export const titleProblem = (form: InvoiceTitleForm): string =>
  firstMissing(form, titleMessages, ['title', ...enterpriseTexts(form)])

/** The same for an application. */
export function applicationProblem(form: InvoiceApplicationForm): string {
  const content = ['invoiceContentCode', 'invoiceContent'] as const
  const missing = firstMissing(form, applicationMessages, ['title', ...content, ...enterpriseTexts(form), 'userEmail'])
  return missing || (isEmail(form.userEmail.trim()) ? '' : '请输入正确的邮箱地址')
}

const trimmed = <F extends string>(form: Record<F, string>, fields: readonly F[]) =>
  Object.fromEntries(fields.map((field) => [field, form[field].trim()])) as Partial<Record<F, string>>

/** As it is saved: the record has names of its own for the registered address and phone. */
export function toTitleBody(form: InvoiceTitleForm): InvoiceTitleRequest {
  const { registeredAddress: address, registeredPhone: phone, ...texts } = trimmed(form, enterpriseTexts(form))
  const { titleType, invoiceType, title } = form
  return { titleType, invoiceType, title: title.trim(), ...texts, address, phone }
}

/** What the form shows of a title that was saved from it: the record has lost the texts that its kind doesn't have. */
export function formAsSaved(form: InvoiceTitleForm): InvoiceTitleForm {
  const { titleType, invoiceType, title } = form
  return { ...emptyTitleForm, titleType, invoiceType, title: title.trim(), ...trimmed(form, enterpriseTexts(form)) }
}

export function toApplyRequest(subOrderId: string, form: InvoiceApplicationForm): InvoiceApplyRequest {
  const { titleType, invoiceType, invoiceContentCode } = form
  return {
    subOrderId,
    titleType,
    invoiceType: isEnterprise(form) ? invoiceType : undefined,
    invoiceContentCode,
    invoiceContent: form.invoiceContent.trim(),
    title: form.title.trim(),
    ...trimmed(form, enterpriseTexts(form)),
    userEmail: form.userEmail.trim(),
  }
}

/** A saved title as the form shows it. */
export function formOfTitle(record: Omit<InvoiceTitle, 'invoiceId'>): InvoiceTitleForm {
  const { titleType = 1, invoiceType = 1, title, taxNo, address, phone, bankName, bankAccount } = record
  return {
    titleType,
    invoiceType: titleType === 2 ? invoiceType : 1,
    title,
    taxNo,
    registeredAddress: address,
    registeredPhone: phone,
    bankName,
    bankAccount,
  }
}

/** Whether the server holds what the buyer has sent. */
export const isSameTitle = (record: InvoiceTitle, body: InvoiceTitleRequest): boolean =>
  JSON.stringify(toTitleBody(formOfTitle(record))) === JSON.stringify(body)

export function isSameApplication(record: InvoiceApplication, form: InvoiceApplicationForm): boolean {
  const { registeredAddress: address, registeredPhone: phone } = record
  const held = {
    ...formOfTitle({ ...record, address, phone }),
    invoiceContentCode: form.invoiceContentCode, // the record doesn't tell it
    invoiceContent: record.invoiceContent,
    userEmail: record.userEmail,
  }
  return JSON.stringify(toApplyRequest('', held)) === JSON.stringify(toApplyRequest('', form))
}
