/*
 * Mounts small components in a real browser to check useRenderModule: first the life of a module
 * beside its element, then the environment it is given. Registered modules record what reaches
 * them, and changes to refs or to the page drive the rest.
 */
import { expect, test, vi } from 'vitest'
import { defineComponent, h, nextTick, provide, ref, useTemplateRef } from 'vue'
import { registerRenderModule, useRenderModule, type RenderEnv, type RenderOwner, type Seen } from './render'
import { readAddress } from './stack/address'
import { createPage, pageKey, tell } from './stack/page'
import { drawn } from './testing'

test('an element has one module, which hears the first value and every new one, and ends with it', async () => {
  // One list for module and component alike, so the final comparison checks the order of calls as
  // well.
  const heard: unknown[] = []
  let owner: RenderOwner | undefined
  registerRenderModule('reference', () => ({
    created: () => heard.push('created'),
    destroyed: () => heard.push('destroyed'),
    updateVideo(now: string, before: string | undefined, from: RenderOwner, element: HTMLElement) {
      owner = from
      heard.push([now, before, element.id])
    },
  }))
  const options = ref('a')
  const shown = ref(true)
  const Video = defineComponent(() => {
    useRenderModule(useTemplateRef<HTMLElement>('video'), {
      name: 'appInlineVideoRender',
      module: 'reference',
      attributes: { 'video-options': { value: () => options.value, handler: 'updateVideo' } },
      methods: { handleRenderVideoEvent: (report: string) => heard.push(report) },
    })
    return () => shown.value && h('div', { ref: 'video', id: 'video' })
  })
  const { remove } = drawn(() => h(Video))
  options.value = 'b'
  await nextTick()
  // The ref already holds "b", so no watcher runs and the list gets no second entry.
  options.value = 'b'
  await nextTick()
  owner?.callMethod('handleRenderVideoEvent', 'play')
  // Taking the element away empties the template ref, which ends the module although the component
  // stays mounted.
  shown.value = false
  await nextTick()
  // No instance is alive to hear this. The next one starts with "c" and has undefined as its old
  // value, not "b".
  options.value = 'c'
  shown.value = true
  await nextTick()
  // Unmounting disposes the component's scope, which gives the last "destroyed".
  remove()
  expect(heard).toEqual([
    'created',
    ['a', undefined, 'video'],
    ['b', 'a', 'video'],
    'play',
    'destroyed',
    'created',
    ['c', undefined, 'video'],
    'destroyed',
  ])
})

test('its environment sees a covered page as hidden, and past the edges of scroll areas', async () => {
  let env: RenderEnv | undefined
  registerRenderModule('content', (given) => {
    env = given
    return {}
  })
  const page = createPage({ path: 'pages/a', title: '', component: () => Promise.reject() }, readAddress('pages/a'))
  page.shown = true
  const Video = defineComponent(() => {
    useRenderModule(useTemplateRef<HTMLElement>('video'), {
      name: 'contentInlineVideoRender',
      module: 'content',
      attributes: {},
      methods: {},
    })
    return () => h('div', { ref: 'video', style: 'height: 50px' })
  })
  // The page is provided above Video, because the environment looks up its page during Video's
  // setup.
  const Page = defineComponent(() => {
    provide(pageKey, page)
    // The filler puts the video 500px down in an area 300px high, so it starts 200px below the
    // visible edge: a margin of 300px reaches it, one of 100px does not.
    const area = () =>
      h('div', { style: 'height: 300px; overflow: auto' }, [h('div', { style: 'height: 500px' }), h(Video)])
    return () => h('div', { style: 'contain: paint' }, [area()]) // as the app's frame does
  })
  const { frame, remove } = drawn(() => h(Page))

  const changed = vi.fn()
  env?.on('visibility', changed)
  page.shown = false
  tell(page, 'hide', undefined)
  expect(changed).toHaveBeenCalledOnce()
  expect(env?.isHidden()).toBe(true)

  const video = frame.querySelector('[style*="50px"]')
  if (!video || !env?.observe) throw new Error('nothing drawn')
  const { observe } = env
  // An observer reports once soon after it starts, even for an element out of view, so the promise
  // also settles for false.
  const first = (margin?: string) =>
    new Promise<Seen>((seen) => observe(video, { thresholds: [0], margin }, seen)).then((seen) => seen.isIntersecting)
  for (const engine of ['new', 'old']) {
    // areaFor looks for this property at each call; without it, it takes the innermost scroll area
    // as root and uses rootMargin.
    if (engine === 'old') Reflect.deleteProperty(IntersectionObserver.prototype, 'scrollMargin')
    expect([await first(), await first('300px 0px'), await first('100px 0px')]).toEqual([false, true, false])
  }
  remove()
})
