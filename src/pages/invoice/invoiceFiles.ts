/*
 * Turns the shapes in which a server may send invoice files into one flat list. Text is tried as
 * JSON and otherwise taken as a single address; a record leads on to the value it holds; the
 * entries of a list become files, and those without an address drop out.
 */
import { toText } from '@/base/values'
import { toInvoiceFile, type InvoiceFile } from '@/shared/invoice/invoiceRules'

type FileRecord = Partial<Record<'url' | 'fileUrl' | 'path' | 'name' | 'fileName' | 'urls' | 'files', unknown>>
const isRecord = (value: unknown): value is FileRecord => typeof value === 'object' && value !== null

/**
 * The wrapper keeps the JSON text "null" apart from text that isn't JSON.
 */
function parsed(text: string): { json: unknown } | undefined {
  try {
    return { json: JSON.parse(text) }
  } catch {
    return undefined
  }
}

/** Servers have sent an address, a record, a list of either, and any of these as JSON text. */
export function parseInvoiceFiles(value: unknown): InvoiceFile[] {
  if (typeof value === 'string') {
    const text = value.trim()
    if (!text) return []
    const found = parsed(text)
    return found ? parseInvoiceFiles(found.json) : [toInvoiceFile(text, 0)]
  }
  if (!isRecord(value)) return []
  // An empty list is truthy: { urls: [], url: 'a.pdf' } holds no files.
  if (!Array.isArray(value)) return parseInvoiceFiles(value.urls || value.files || value.url || value.fileUrl)
  return value.flatMap((entry: unknown, index) => {
    const record = typeof entry === 'string' ? { url: entry } : isRecord(entry) && !Array.isArray(entry) ? entry : {}
    const address = toText(record.url || record.fileUrl || record.path).trim()
    return address ? toInvoiceFile(address, index, toText(record.name || record.fileName)) : []
  })
}
