/*
 * Runs parseInvoiceFiles over a table of values and compares each result, flattened to name,
 * address and type, with the expected text; an empty text stands for no files.
 */
import { expect, test } from 'vitest'
import { memoryStorage, replaceHost } from '@/host/testing'
import { parseInvoiceFiles } from './invoiceFiles'

replaceHost({ storage: memoryStorage() })

const cdn = 'https://cdn.sandbox.test/'
test.each<[unknown, string]>([
  ['["a.pdf", "b.png"]', `电子发票1 ${cdn}a.pdf document, 电子发票2 ${cdn}b.png image`],
  [' a.JPG?x=1 ', `电子发票1 ${cdn}a.JPG?x=1 image`],
  ['get?file=a.png', `电子发票1 ${cdn}get?file=a.png image`],
  ['get?file=a.png&as=pdf', `电子发票1 ${cdn}get?file=a.png&as=pdf document`],
  [['', { fileUrl: 'a.pdf', fileName: '十二月' }, { name: 'only' }, null, ['c']], `十二月 ${cdn}a.pdf document`],
  [{ url: 'a.pdf', name: '不读' }, `电子发票1 ${cdn}a.pdf document`],
  [{ urls: [], url: 'a.pdf' }, ''],
  ['12', ''],
  ['', ''],
  [null, ''],
])('%j holds the files "%s"', (value, files) => {
  // One joined string checks the number and order of the files as well as their parts.
  expect(
    parseInvoiceFiles(value)
      .map(({ name, url, type }) => `${name} ${url} ${type}`)
      .join(', '),
  ).toBe(files)
})
