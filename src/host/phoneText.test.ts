/*
 * Runs requestText with both file plugins mocked, outside a phone, where the platform is not
 * "android" and a POST therefore goes through sendFile. The body is written to a file, that file
 * is uploaded, and the plugin's result or rejection becomes the answer.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { requestText } from './phoneText'

/**
 * The mock factories are lifted above the imports, so what they use has to be lifted with them.
 */
const { writeFile, deleteFile, uploadFile } = vi.hoisted(() => ({
  writeFile: vi.fn(async () => ({ uri: 'file:///cache/1' })),
  deleteFile: vi.fn(async () => {}),
  uploadFile: vi.fn(),
}))
vi.mock('@capacitor/filesystem', () => ({
  Filesystem: { writeFile, deleteFile },
  Directory: { Cache: 'CACHE' },
  Encoding: { UTF8: 'utf8' },
}))
vi.mock('@capacitor/file-transfer', () => ({ FileTransfer: { uploadFile } }))
afterEach(() => vi.useRealTimers())

/**
 * The id is 2^53 + 1: parsed as a number it would become 9007199254740992, so a body that went
 * through JSON would show here.
 */
const request = {
  method: 'POST',
  url: 'https://a.test/',
  headers: { token: 'a', 'content-type': 'text/x' },
  body: '{"id":9007199254740993}',
}

it('sends a body as it stands and brings back the answer as it came, a refusal too', async () => {
  const headers = { Date: 'Sun, 03 Jan 2027 04:00:00 GMT' }
  uploadFile.mockResolvedValueOnce({ responseCode: '200', response: '{"id":9007199254740995}', headers })
  expect(await requestText({ ...request, timeout: 0 })).toEqual({
    status: 200,
    text: '{"id":9007199254740995}',
    headers: { date: headers.Date },
  })
  expect(writeFile).toHaveBeenCalledWith(expect.objectContaining({ data: request.body }))
  expect(uploadFile).toHaveBeenCalledWith(
    expect.objectContaining({ path: 'file:///cache/1', headers: { token: 'a', 'Content-Type': 'text/x' } }),
  )

  uploadFile.mockRejectedValueOnce({ httpStatus: 401, body: '{"code":"1002"}' })
  expect(await requestText({ ...request, timeout: 0 })).toEqual({ status: 401, text: '{"code":"1002"}', headers: {} })
  // Without an httpStatus there was no answer, so the failure itself is passed on.
  uploadFile.mockRejectedValueOnce(new Error('offline'))
  await expect(requestText({ ...request, timeout: 0 })).rejects.toThrow('offline')
  // Once each for success, refusal and failure.
  expect(deleteFile).toHaveBeenCalledTimes(3)
})

it('waits no longer than it is told', async () => {
  vi.useFakeTimers()
  uploadFile.mockReturnValue(new Promise(() => {}))
  // The expectation is attached before the clock moves, or the rejection would count as unhandled.
  const late = expect(requestText({ ...request, timeout: 20_000 })).rejects.toEqual({ code: 'TIMEOUT' })
  await vi.advanceTimersByTimeAsync(20_000)
  await late
})
