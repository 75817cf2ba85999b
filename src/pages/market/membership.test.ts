/*
 * Checks that goToPublish opens the form only if its page is still on top once the membership
 * answer is in.
 */
import { expect, test } from 'vitest'
import { useBackend } from '@/base/request/testing'
import { inPage, replaceHost } from '@/host/testing'
import { useMembership } from './membership'

const { backend } = useBackend()

test.each([
  [true, ['/pages/market/publish?type=2']],
  [false, []],
])('a form comes up only over the page that asked for it (%s)', async (hasStayed, expected) => {
  const page = { route: '', fullPath: '', query: {}, title: '' }
  const stack = [page]
  const opened: string[] = []
  replaceHost({
    pages: {
      pages: () => stack,
      push: async ({ url }) => {
        opened.push(url)
        return { opened: true }
      },
    },
  })
  backend.answers.getCurrent = () => {
    // Runs while load() is waiting, so another page lies on top when the gate looks.
    if (!hasStayed) stack.push(page)
    // One free post is left, so the way leads to publish and not to member-unlock.
    return { remainingFreeCount: 1 }
  }
  await inPage(() => useMembership('test')).result.goToPublish(2)
  expect(opened).toEqual(expected)
})
