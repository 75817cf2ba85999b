/** Takes what the app asks of the platform's https hosts to the sandbox, by way of the server that served the app. */
addEventListener('install', () => skipWaiting())
addEventListener('activate', (event) => event.waitUntil(clients.claim()))
addEventListener('message', (event) => event.waitUntil(clients.claim())) // from a page after a hard reload

addEventListener('fetch', (event) => {
  const url = new URL(event.request.url)
  if (url.hostname.endsWith('.sandbox.test')) event.respondWith(pass(event.request, url))
})

async function pass(request, url) {
  try {
    const body = ['GET', 'HEAD'].includes(request.method) ? undefined : await request.arrayBuffer()
    const answer = await fetch(`/__sandbox/${url.host}${url.pathname}${url.search}`, {
      method: request.method,
      headers: request.headers,
      body,
      signal: request.signal,
      cache: request.cache === 'only-if-cached' ? 'default' : request.cache,
    })
    return answer.headers.has('x-sandbox-drop') ? Response.error() : answer
  } catch {
    return Response.error()
  }
}
