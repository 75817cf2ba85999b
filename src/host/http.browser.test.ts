/*
 * Runs `upload` and `download` in a browser without a server: uploads meet a replaced
 * `XMLHttpRequest.send`, downloads a replaced `fetch`. The tests fire the progress, load and error
 * events themselves or feed the body by hand, and fake timers show that the minute's limit counts
 * from the last sign of life and not from the start.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { localSrc } from './files'
import { download, upload } from './transfers'
import { addBlob } from './localFiles'

afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

const call = (path = addBlob(new Blob(['photo']), '店面.png')) =>
  upload({ url: '/upload', path, field: 'file', form: { token: 't', key: 'a/b.png' } })

test('form fields are sent in order and the file last', async () => {
  let sent: unknown
  // Keeps the body and reports success at once; the real `send` never runs.
  vi.spyOn(XMLHttpRequest.prototype, 'send').mockImplementation(function (this: XMLHttpRequest, body) {
    sent = body
    this.dispatchEvent(new ProgressEvent('load'))
  })
  await call()
  const fields = sent instanceof FormData ? [...sent] : []
  expect(fields.map(([name]) => name)).toEqual(['token', 'key', 'file'])
  expect(fields[2]?.[1]).toMatchObject({ name: '店面.png', size: 5 })
})

test('a failed transfer leaves the text to its caller', async () => {
  vi.spyOn(XMLHttpRequest.prototype, 'send').mockImplementation(function (this: XMLHttpRequest) {
    this.dispatchEvent(new ProgressEvent('error'))
  })
  await expect(call()).rejects.toMatchObject({ errMsg: '' })
  // Nothing was stored under this path, and the failure must look the same as one on the line.
  await expect(call('_temp/0/gone.png')).rejects.toMatchObject({ errMsg: '' })
  vi.spyOn(window, 'fetch').mockRejectedValue(new TypeError('Failed to fetch'))
  await expect(download({ url: '/invoice.pdf' })).rejects.toMatchObject({ errMsg: '' })
})

test('a photo on a slow line goes up as long as bytes move', async () => {
  vi.useFakeTimers()
  const { mock } = vi.spyOn(XMLHttpRequest.prototype, 'send').mockImplementation(() => {})
  // Read at each use, since `call` may reach `send` only after some waiting; `contexts[0]` is the
  // request object of the first upload.
  const sent = () => mock.contexts[0] as XMLHttpRequest
  const whole = call()
  // Four steps of 50 s make 200 s in all, yet no gap between two progress events reaches 60 s.
  for (let part = 0; part < 4; part++) {
    await vi.advanceTimersByTimeAsync(50_000)
    sent().upload.dispatchEvent(new ProgressEvent('progress'))
  }
  sent().dispatchEvent(new ProgressEvent('load'))
  expect(await whole).toMatchObject({ statusCode: 0 })

  // The expectation is attached before time moves, so that the rejection already has a handler
  // when it comes.
  const stuck = expect(call()).rejects.toMatchObject({ errMsg: '' })
  await vi.advanceTimersByTimeAsync(60_000)
  await stuck
})

test('a download keeps its name and can be shown', async () => {
  vi.spyOn(window, 'fetch').mockResolvedValue(new Response('%PDF', { status: 206 }))
  // The name is the last part of the address, without its query and with the percent signs
  // decoded.
  const { statusCode, path } = await download({ url: 'https://cdn.test/a/%E5%8F%91%E7%A5%A8.pdf?sign=1' })
  expect([statusCode, path.split('/').pop()]).toEqual([206, '发票.pdf'])
  // The real `fetch` has to be back before the stored file can be read through its local address.
  vi.restoreAllMocks()
  expect(await (await fetch(localSrc(path))).text()).toBe('%PDF')
})

test('a slow download may take long; one that stands still for a minute is given up', async () => {
  vi.useFakeTimers()
  // Set when the replaced `fetch` builds its stream, thus only after `download` has asked for it.
  let file!: ReadableStreamDefaultController<Uint8Array>
  const slow = () => new Response(new ReadableStream({ start: (controller) => void (file = controller) }))
  vi.spyOn(window, 'fetch').mockImplementation(async () => slow())

  const whole = download({ url: '/large.pdf' })
  for (let part = 0; part < 4; part++) {
    await vi.advanceTimersByTimeAsync(50_000)
    file.enqueue(new Uint8Array(8))
  }
  await vi.advanceTimersByTimeAsync(1)
  file.close()
  expect((await whole).statusCode).toBe(200)

  const given = expect(download({ url: '/stuck.pdf' })).rejects.toMatchObject({ errMsg: '' })
  await vi.advanceTimersByTimeAsync(60_000)
  await given
})
