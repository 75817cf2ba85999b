import { expect, test } from 'vitest'
import { endpoints } from './endpoints'
import { families } from './families'

test('every family and every endpoint has its place', () => {
  for (const [name, place] of Object.entries({ ...families, ...endpoints }))
    expect(place, name).toMatch(/^apis\/.+[^/]$/)
})
