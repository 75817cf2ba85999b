/*
 * Checks the path and body of two invoice requests against a fake backend. The empty invoice id
 * must vanish from the query, leaving subOrderId alone, while a keyword that has text is sent
 * unchanged.
 */
import { test } from 'vitest'
import { useBackend } from '@/base/request/testing'
import { findInvoicePage, getInvoiceDetail } from './invoices'

const { expectRequest } = useBackend()

test.each<[string, () => Promise<unknown>, string, unknown]>([
  [
    'no invoice id: the newest',
    () => getInvoiceDetail('5', ''),
    'apis/order/buyer/invoice/detail',
    { subOrderId: '5' },
  ],
  [
    'invoices are found by keyword',
    () => findInvoicePage({ pageNum: 1, pageSize: 10, count: true, invoiceStatus: 3, keyword: '黄油' }),
    'apis/order/buyer/invoice/findByPage',
    { pageNum: 1, pageSize: 10, count: true, invoiceStatus: 3, keyword: '黄油' },
  ],
])('%s', (_, call, path, body) => expectRequest(call, path, body))
