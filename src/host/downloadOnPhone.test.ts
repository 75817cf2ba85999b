/*
 * Runs `downloadOnPhone` against faked Capacitor plugins, once as Android and once as iOS. Both
 * rounds expect the same three outcomes, although Android reads a status from `download` while iOS
 * learns of a refusal from a rejected `downloadFile`.
 */
import { expect, it, vi } from 'vitest'
import { downloadOnPhone } from './downloadOnPhone'

const { phone, downloadFile, download, addListener } = vi.hoisted(() => ({
  phone: { system: 'android' },
  downloadFile: vi.fn(),
  download: vi.fn(),
  addListener: async () => ({ remove: async () => {} }),
}))
vi.mock('@capacitor/core', () => ({
  Capacitor: { getPlatform: () => phone.system, convertFileSrc: (uri: string) => `https://localhost/${uri}` },
  registerPlugin: () => ({ download, addListener }),
}))
vi.mock('@capacitor/filesystem', () => ({
  Directory: { Cache: 'CACHE' },
  Filesystem: { mkdir: async () => {}, getUri: async () => ({ uri: 'file:///cache/a.pdf' }) },
}))
vi.mock('@capacitor/file-transfer', () => ({ FileTransfer: { downloadFile, addListener } }))

it.each(['android', 'ios'])('%s: a refusal is an answer without a file, a lost line none', async (system) => {
  phone.system = system
  const load = () => downloadOnPhone('https://a.test/a.pdf', 'a.pdf', () => {})
  // Answers are queued for both plugins, yet a round uses up only those of its own system. What
  // Android leaves in `downloadFile` serves the iOS round, so the order must be the same in each.
  download.mockResolvedValueOnce({ status: 200 }).mockResolvedValueOnce({ status: 404 })
  downloadFile.mockResolvedValueOnce({}).mockRejectedValueOnce({ httpStatus: 404 })
  expect(await load()).toEqual({ statusCode: 200, path: expect.stringMatching(/\/a\.pdf$/) })
  expect(await load()).toEqual({ statusCode: 404, path: '' })
  for (const plugin of [download, downloadFile]) plugin.mockRejectedValueOnce(new Error('offline'))
  await expect(load()).rejects.toThrow('offline')
})
