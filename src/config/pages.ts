import type { RouteRecord } from '@/host/start'
import { firstDrawingDue } from '@/pages/home/firstLoad'
import HomePage from '@/pages/home/index.vue'
import { routeTable } from './routes'

/** A page's file is its address. Every start begins on the home page: one file comes sooner than thirty. */
export const routes: RouteRecord[] = routeTable.map(([path, title, options]) => ({
  path,
  title,
  component:
    path === 'pages/home/index'
      ? () => firstDrawingDue().then(() => HomePage)
      : () => import('./pageFiles').then(({ loadPage }) => loadPage(path)),
  ...options,
}))

// Every shared component in each of its states, for looking at them: http://127.0.0.1:4000/dev/gallery
if (import.meta.env.DEV) {
  routes.push({
    path: 'dev/gallery',
    title: '组件',
    component: () => import('../dev/gallery.vue').then((page) => page.default),
  })
}
