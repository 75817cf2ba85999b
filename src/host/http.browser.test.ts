import { afterEach, expect, test, vi } from 'vitest'
import { localSrc } from './files'
import { download, upload } from './http'
import { addBlob } from './localFiles'

afterEach(() => vi.restoreAllMocks())

const call = (path = addBlob(new Blob(['photo']), '店面.png')) =>
  upload({ url: '/upload', path, field: 'file', form: { token: 't', key: 'a/b.png' } })

test('form fields are sent in order and the file last', async () => {
  let sent: unknown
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
  await expect(call('_temp/0/gone.png')).rejects.toMatchObject({ errMsg: '' })
  vi.spyOn(window, 'fetch').mockRejectedValue(new TypeError('Failed to fetch'))
  await expect(download({ url: '/invoice.pdf' })).rejects.toMatchObject({ errMsg: '' })
})

test('a download keeps its name and can be shown', async () => {
  vi.spyOn(window, 'fetch').mockResolvedValue(new Response('%PDF', { status: 206 }))
  const { statusCode, path } = await download({ url: 'https://cdn.test/a/%E5%8F%91%E7%A5%A8.pdf?sign=1' })
  expect([statusCode, path.split('/').pop()]).toEqual([206, '发票.pdf'])
  vi.restoreAllMocks()
  expect(await (await fetch(localSrc(path))).text()).toBe('%PDF')
})
