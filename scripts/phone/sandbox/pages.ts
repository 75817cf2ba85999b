import { readFileSync } from 'node:fs'
import type { Plugin } from 'vite'
import { root } from '../../install.mjs'

/** Builds in this mode are for an emulator: it finds the sandbox of this machine where the machine itself does. */
export const SANDBOX_MODE = 'phone-sandbox'
export const sandboxAddress = 'http://127.0.0.1:4100'
/** what such a build is called, so that nobody takes it for the app */
export const SANDBOX_NAME = '酥禾仓沙盒'

const map = `${sandboxAddress}/map.sandbox.test`
const hostSettings = {
  mapPicker: {
    amapScriptUrl: `${map}/maps.js`,
    placeSearchUrl: `${map}/v3/place/text`,
    reverseGeocodeUrl: `${map}/v3/geocode/regeo`,
  },
  pageAddresses: { 'https://www.sandbox.test/': `${sandboxAddress}/www.sandbox.test/` },
}

const fileName = 'sandbox-redirect.js'

/** Lets the app's document and the chat's reach the sandbox without a service worker. */
export function sandboxPages(): Plugin {
  let isOn = false
  return {
    name: 'sandbox-pages',
    apply: 'build',
    configResolved({ mode }) {
      isOn = mode === SANDBOX_MODE
    },
    transformIndexHtml: {
      order: 'post',
      handler: (_, { path }) => {
        if (!isOn) return
        const redirect = { tag: 'script', attrs: { src: `/${fileName}` }, injectTo: 'head' as const }
        if (path !== '/index.html') return [redirect]
        const settings = { id: 'host-settings', type: 'application/json' }
        return [redirect, { tag: 'script', attrs: settings, children: JSON.stringify(hostSettings), injectTo: 'head' }]
      },
    },
    generateBundle() {
      if (!isOn) return
      const source = readFileSync(`${root}scripts/phone/sandbox/redirect.js`, 'utf8').replace('SANDBOX', sandboxAddress)
      this.emitFile({ type: 'asset', fileName, source })
    },
  }
}
