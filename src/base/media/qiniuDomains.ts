import { oneAtATime, waitBriefly } from '@/base/lateAnswers'
import { httpClient } from '@/base/request/request'
import { writeStorage } from '@/base/storage'
import { CDN_DOMAINS_KEY } from '@/base/storageKeys'
import { families } from '@/config/families'
import { HOSTS_QUESTION } from '@/config/firstQuestions'
import { log } from '@/host/log'
import { normalizeCdnDomain } from './cdn'

/** The answer is a text that lists the CDN hosts. */
export function fetchCdnDomains(): Promise<unknown> {
  return httpClient.get(`${families.cdnDomains}/${HOSTS_QUESTION}`, undefined, { needAuth: false, needToast: false })
}

let isFetched = false

const learnCdnDomains = oneAtATime(async () => {
  try {
    const domains = await fetchCdnDomains()
    if (typeof domains !== 'string') throw new TypeError('The CDN domains are no text')
    const domain = normalizeCdnDomain(domains)
    if (domain) writeStorage(CDN_DOMAINS_KEY, domain)
    isFetched = domains !== ''
  } catch (failure) {
    log('warn', '[qiniu] 初始化 CDN 域名失败:', failure)
  }
})

let patience: Promise<void> | undefined

/**
 * Image keys become addresses on the CDN host that the backend names. Loaders wait for it once, and not for long; it
 * never fails, since the host of the last run or of the build serves as well.
 */
export function ensureCdnDomains(): Promise<void> {
  if (isFetched) return Promise.resolve()
  if (!patience) {
    const learning = learnCdnDomains()
    patience = waitBriefly(learning) // one wait for all: whoever asks later finds it used up
    void learning.finally(() => (patience = undefined))
  }
  return patience
}

/** Learns the host while the request is under way: only the pictures of its answer need it. */
export async function withCdnDomains<T>(request: Promise<T>): Promise<T> {
  const [answer] = await Promise.all([request, ensureCdnDomains()])
  return answer
}
