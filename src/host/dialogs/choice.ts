import type { Component } from 'vue'
import type { Page } from '../stack/page'
import { stack, topPage } from '../stack/stack'
import { showDialog, type Dialog } from './answer'

/** The page takes the dialog along when it closes. */
export function leaveWith<Answer>(page: Page | undefined, { answer, dismiss }: Dialog<Answer>) {
  page?.handlers.unload.add(dismiss)
  return answer.finally(() => page?.handlers.unload.delete(dismiss))
}

const choosing = new Set<Page | undefined>()

/**
 * A choice belongs to the page that offers it, and goes with it: an ended login may take the page away meanwhile. Undefined
 * when nothing was chosen, and for a second tap, which comes before the first one's choice is on the screen.
 */
export async function showChoice<Answer>(
  load: () => Promise<Component | undefined>,
  props: Record<string, unknown>,
): Promise<Answer | undefined> {
  const page = topPage()
  if (choosing.has(page)) return undefined
  choosing.add(page)
  try {
    const component = await load()
    if (!component || (page && !stack.includes(page))) return undefined
    return await leaveWith(page, showDialog<Answer>(component, props))
  } finally {
    choosing.delete(page)
  }
}
