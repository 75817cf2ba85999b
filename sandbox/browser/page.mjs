/** Resolves when the worker stands between this page and the network, after a hard reload too. */
export async function claimPage() {
  const { serviceWorker } = navigator
  if (!serviceWorker) throw new Error('The sandbox needs a service worker: open 127.0.0.1 in a normal window.')
  if (serviceWorker.controller) return // the browser itself looks for a newer worker
  const claimed = new Promise((done) => serviceWorker.addEventListener('controllerchange', done, { once: true }))
  await serviceWorker.register('/__sandbox/worker.js', { scope: '/' })
  const { active } = await serviceWorker.ready
  if (serviceWorker.controller) return
  active.postMessage('claim')
  await claimed
}

/** Starts the app as soon as its calls reach the sandbox. */
export async function startApp({ sandbox, entries, ahead }) {
  const settings = document.createElement('script')
  settings.id = 'host-settings'
  settings.type = 'application/json'
  const map = `${location.origin}/__sandbox/map.sandbox.test`
  settings.textContent = JSON.stringify({
    mapPicker: {
      amapScriptUrl: `${map}/maps.js`,
      placeSearchUrl: `${map}/v3/place/text`,
      reverseGeocodeUrl: `${map}/v3/geocode/regeo`,
    },
    outsideApps: `${sandbox}/pay.sandbox.test/`,
    pageAddresses: { 'https://www.sandbox.test/': `${sandbox}/www.sandbox.test/` },
  })
  document.head.append(settings)
  await claimPage().catch((error) => document.body.append(error.message))
  if (ahead) document.head.append(Object.assign(document.createElement('script'), { textContent: ahead }))
  for (const entry of entries) await import(/* @vite-ignore */ entry)
}
