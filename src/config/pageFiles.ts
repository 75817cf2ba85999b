import type { Component } from 'vue'

/** With each page comes the list of what it needs: all of them together are too long for the app's start. */
const files = import.meta.glob<Component>(
  ['../pages/**/*.vue', '!../pages/**/components/**', '!../pages/home/index.vue'],
  { import: 'default' },
)

export async function loadPage(path: string): Promise<Component> {
  const load = files[`../${path}.vue`]
  if (!load) throw new Error(`no page at ${path}`)
  return load()
}
