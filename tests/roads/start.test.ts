import { expect, test } from 'vitest'
import { openRoad } from './road'

test('the app opens on its home page without an error', async () => {
  const { page, errors } = await openRoad()
  await page.waitForURL('**/pages/home/index')
  expect(errors).toEqual([])
})
