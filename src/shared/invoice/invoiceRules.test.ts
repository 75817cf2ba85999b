/*
 * Pins how invoice amounts and files are shown. Amounts pass through the `number` reader first, as
 * server values do, so '' and 'abc' end as a dash while 0 stays '0'.
 */
import { expect, test } from 'vitest'
import { number } from '@/base/records'
import { memoryStorage, replaceHost } from '@/host/testing'
import { formatInvoiceAmount, invoiceFileType, toInvoiceFile } from './invoiceRules'

replaceHost({ storage: memoryStorage() })

test.each([
  [0, '0'],
  ['99.90', '99.9'],
  [12.05, '12.05'],
  [100.004, '100'],
  ['', '-'],
  ['abc', '-'],
])('the invoice amount %j reads %s', (value, text) => expect(formatInvoiceAmount(number(value))).toBe(text))

test('invoice files', () => {
  expect(['https://f.test/a.PDF?e=1', 'https://f.test/a.JPG#1'].map(invoiceFileType)).toEqual(['document', 'image'])
  // The blank name falls back to the index plus one.
  expect(toInvoiceFile(' x.pdf ', 0, ' ')).toMatchObject({ name: '电子发票1', url: 'https://cdn.sandbox.test/x.pdf' })
})
