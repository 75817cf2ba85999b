import type { Component } from 'vue'
import type { RouteRecord } from './page'

/** A page's component, and the system's title bar where the route wants it. */
export interface PageContent {
  page: Component
  bar?: Component
}

export async function loadContent(record: RouteRecord): Promise<PageContent> {
  const [page, bar] = await Promise.all([
    record.component(),
    record.systemBar ? import('./SystemBar.vue').then((module) => module.default) : undefined,
  ])
  return { page, bar }
}
