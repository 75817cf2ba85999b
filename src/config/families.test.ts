import { expect, test } from 'vitest'
import { families } from './families'

test('every family has its place', () => {
  for (const [name, prefix] of Object.entries(families)) expect(prefix, name).toMatch(/^apis\/.+[^/]$/)
})
