import type { Component } from 'vue'
import type { RouteRecord } from '@/host/start'
import { firstDrawingDue } from '@/pages/home/firstLoad'
import HomePage from '@/pages/home/index.vue'
import { routeTable } from './routes'

const files: Record<string, () => Promise<Component>> = {
  ...import.meta.glob<Component>(['../pages/**/*.vue', '!../pages/**/components/**', '!../pages/home/index.vue'], {
    import: 'default',
  }),
  // every start begins there: one file comes sooner than thirty
  '../pages/home/index.vue': () => firstDrawingDue().then(() => HomePage),
}

/** A page's file is its address. A route whose page is not built yet shows its title and a way back. */
export const routes: RouteRecord[] = routeTable.map(([path, title, options]) => {
  const component = files[`../${path}.vue`]
  return component
    ? { path, title, component, ...options }
    : {
        path,
        title,
        component: () => import('./EmptyPage.vue').then((page) => page.default),
        ...options,
        systemBar: true,
      }
})

// Every shared component in each of its states, for looking at them: http://127.0.0.1:4000/dev/gallery
if (import.meta.env.DEV) {
  routes.push({
    path: 'dev/gallery',
    title: '组件',
    component: () => import('../dev/gallery.vue').then((page) => page.default),
  })
}
