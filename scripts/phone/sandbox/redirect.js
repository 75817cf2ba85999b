// Takes what the app asks of the platform's https hosts to the sandbox, whose address Vite writes here. A phone has no
// service worker that could: whoever asks is changed instead, and nobody notices.
;(function (sandbox) {
  const ofPlatform = /https:\/\/(?=[\w.-]+\.sandbox\.test\/)/g
  const here = (text) => String(text).replace(ofPlatform, sandbox)
  const hereAtOnce = (url) => (/^https:/.test(url) ? here(new URL(url)) : url) // which ends a host in "/"

  const { fetch, Capacitor } = window
  window.fetch = async (resource, options) => {
    const answer = await fetch(hereAtOnce(resource), options)
    if (answer.headers.has('x-sandbox-drop')) throw new TypeError('Failed to fetch')
    return answer
  }
  const { open } = XMLHttpRequest.prototype
  XMLHttpRequest.prototype.open = function (method, url) {
    return open.call(this, method, hereAtOnce(url))
  }
  if (Capacitor?.toNative) {
    const { toNative } = Capacitor
    Capacitor.toNative = (plugin, method, options, answer) => {
      const changed = options?.url ? Object.assign({}, options, { url: hereAtOnce(options.url) }) : options
      return toNative(plugin, method, changed, answer)
    }
  }

  // pictures that are no part of the document yet, or never will be
  const { set, get } = Object.getOwnPropertyDescriptor(HTMLImageElement.prototype, 'src')
  Object.defineProperty(HTMLImageElement.prototype, 'src', {
    get,
    set(url) {
      set.call(this, hereAtOnce(url))
    },
  })

  const attributes = ['src', 'poster', 'style']
  function change(element, name) {
    const text = element.getAttribute(name) ?? ''
    const changed = here(text)
    if (changed === text) return
    // the chat's policy refuses styles as an attribute
    if (name === 'style') element.style.cssText = changed
    else element.setAttribute(name, changed)
  }
  new MutationObserver((changes) => {
    for (const { target, attributeName, addedNodes } of changes) {
      if (attributeName) change(target, attributeName)
      for (const node of addedNodes) {
        if (!(node instanceof Element)) continue
        for (const element of [node, ...node.querySelectorAll('[src], [poster], [style]')]) {
          for (const name of attributes) change(element, name)
        }
      }
    }
  }).observe(document, { subtree: true, childList: true, attributeFilter: attributes })
})('SANDBOX/')
