import type { Component } from 'vue'
import { stack, topPage } from '../stack/stack'
import { showDialog } from './answer'

/**
 * A choice belongs to the page that offers it, and goes with it: an ended login may take the page away meanwhile. Undefined
 * when nothing was chosen.
 */
export async function showChoice<Answer>(
  load: () => Promise<Component>,
  props: Record<string, unknown>,
): Promise<Answer | undefined> {
  const page = topPage()
  const component = await load()
  if (page && !stack.includes(page)) return undefined
  const { answer, dismiss } = showDialog<Answer>(component, props)
  page?.handlers.unload.add(dismiss)
  return answer.finally(() => page?.handlers.unload.delete(dismiss))
}
