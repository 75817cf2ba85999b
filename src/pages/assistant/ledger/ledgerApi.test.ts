import { test } from 'vitest'
import { useBackend } from '@/base/request/testing'
import { removeLedgerCategory } from './ledgerApi'

const { expectRequest } = useBackend()

test('a category is removed from its book', () =>
  expectRequest(() => removeLedgerCategory('4', '2'), 'apis/ledger/buyer/category/delete?id=4&bookId=2', undefined))
