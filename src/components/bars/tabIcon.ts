import { h, type VNode } from 'vue'
import './tabIcon.css'

export type TabIconName = 'home' | 'category' | 'assistant' | 'cart' | 'user' | 'service'

const draw = (shapes: Record<string, string>) => () =>
  Object.entries(shapes).map(([part, d]) => h('path', { class: part, d }))

/** "body" is filled while its page is in sight; what stands "outside" of it keeps its colour. */
const shapes: Record<TabIconName, () => VNode[]> = {
  home: draw({
    body: 'M4 11.2a2 2 0 0 1 .73-1.55l6-4.9a2 2 0 0 1 2.54 0l6 4.9A2 2 0 0 1 20 11.2V18a2.5 2.5 0 0 1-2.5 2.5h-11A2.5 2.5 0 0 1 4 18Z',
    mark: 'M9 15.6c1.8 1.4 4.2 1.4 6 0',
  }),
  category: draw({
    body: 'M6 4h2.6a2 2 0 0 1 2 2v2.6a2 2 0 0 1-2 2H6a2 2 0 0 1-2-2V6a2 2 0 0 1 2-2ZM6 13.6h2.6a2 2 0 0 1 2 2v2.6a2 2 0 0 1-2 2H6a2 2 0 0 1-2-2v-2.6a2 2 0 0 1 2-2ZM15.6 13.6h2.6a2 2 0 0 1 2 2v2.6a2 2 0 0 1-2 2h-2.6a2 2 0 0 1-2-2v-2.6a2 2 0 0 1 2-2Z',
    spot: 'M13.4 7.3a3.5 3.5 0 1 0 7 0 3.5 3.5 0 1 0-7 0Z',
  }),
  assistant: draw({
    body: 'M7.4 3.6h9.2a2.8 2.8 0 0 1 2.8 2.8v11.2a2.8 2.8 0 0 1-2.8 2.8H7.4a2.8 2.8 0 0 1-2.8-2.8V6.4a2.8 2.8 0 0 1 2.8-2.8Z',
    mark: 'm9.2 7.6 2.8 3.6 2.8-3.6M12 11.2v5.2M9.4 11.6h5.2M9.4 14.2h5.2',
  }),
  cart: draw({
    body: 'M6.4 7.3h12.9a1.2 1.2 0 0 1 1.17 1.5l-1.42 5.7a1.7 1.7 0 0 1-1.65 1.3h-8a1.7 1.7 0 0 1-1.67-1.36Z',
    outside: 'M3 4.2h1.7a1.2 1.2 0 0 1 1.18.97l.5 2.13',
    'outside wheels': 'M9.7 19.4h0M17 19.4h0',
  }),
  service: draw({
    outside: 'M5 13.2v-1.6a7 7 0 0 1 14 0v1.6M18.6 17.4v.4a2.4 2.4 0 0 1-2.4 2.4h-3',
    body: 'M5.6 12a1.8 1.8 0 0 1 1.8 1.8v1.8a1.8 1.8 0 0 1-3.6 0v-1.8A1.8 1.8 0 0 1 5.6 12ZM18.4 12a1.8 1.8 0 0 1 1.8 1.8v1.8a1.8 1.8 0 0 1-3.6 0v-1.8a1.8 1.8 0 0 1 1.8-1.8Z',
  }),
  user: draw({
    body: 'M16 8a4 4 0 1 1-8 0 4 4 0 0 1 8 0ZM4.6 18.4c.9-3 3.9-4.6 7.4-4.6s6.5 1.6 7.4 4.6a1.6 1.6 0 0 1-1.55 2.1H6.15a1.6 1.6 0 0 1-1.55-2.1Z',
  }),
}

/**
 * The picture of a page in a tab bar. It is drawn in place, and no component draws it: every picture to load and every
 * component, however small, keeps a cheap phone from the page itself.
 */
export const tabIcon = (name: TabIconName, isChosen = false): VNode =>
  h('svg', { class: ['tab-icon', { chosen: isChosen }], viewBox: '0 0 24 24', 'aria-hidden': true }, shapes[name]())
