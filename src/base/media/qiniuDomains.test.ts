/*
 * Checks that the CDN host is fetched once for callers who wait together, again after a failure,
 * and no more after an answer.
 */
import { expect, test, vi } from 'vitest'
import { httpClient } from '@/base/request/request'
import { memoryStorage, replaceHost } from '@/host/testing'
import { ensureCdnDomains } from './qiniuDomains'

test('the CDN host is asked for until one answer came, once for all who wait', async () => {
  const storage = memoryStorage()
  replaceHost({ storage, log: { log: () => {} } })
  const get = vi.spyOn(httpClient, 'get').mockRejectedValueOnce(new Error('offline'))
  // Neither call rejects, though the shared request fails.
  await Promise.all([ensureCdnDomains(), ensureCdnDomains()])
  expect(get).toHaveBeenCalledTimes(1)

  get.mockResolvedValueOnce('https://img.test/, other.test')
  await ensureCdnDomains()
  await ensureCdnDomains()
  expect(get).toHaveBeenCalledTimes(2)
  // Only the first host is stored, already without scheme and slash.
  expect(storage.content.get('qiniu_domains')).toBe('img.test')
})
