/*
 * Checks with a faked file system that copyToDocuments lets the phone copy a file it keeps, and
 * refuses a name that is taken.
 */
import { expect, it, vi } from 'vitest'
import { copyToDocuments } from './files'
import { addPhoneFile } from './localFiles'

/**
 * vi.mock runs before the imports, so what its factories use must be hoisted too.
 */
const { copy, writeFile, taken } = vi.hoisted(() => ({
  copy: vi.fn(async () => ({ uri: 'file:///documents/配方.pdf' })),
  writeFile: vi.fn(),
  taken: new Set<string>(),
}))
vi.mock('./phone', () => ({ onPhone: true }))
vi.mock('@capacitor/filesystem', () => ({
  Directory: { Documents: 'DOCUMENTS' },
  Filesystem: {
    copy,
    writeFile,
    // Resolving means that the name is taken.
    stat: async ({ path }: { path: string }) => (taken.has(path) ? {} : Promise.reject(new Error('none'))),
  },
}))

it('copies what the phone keeps from file to file, and over no other file', async () => {
  const path = addPhoneFile('https://localhost/a.pdf', 'a.pdf', 'file:///cache/a.pdf')
  expect(await copyToDocuments(path, '配方.pdf')).toBe('file:///documents/配方.pdf')
  expect(copy).toHaveBeenCalledWith({ from: 'file:///cache/a.pdf', to: '配方.pdf', toDirectory: 'DOCUMENTS' })
  taken.add('配方.pdf')
  await expect(copyToDocuments(path, '配方.pdf')).rejects.toMatchObject({ errMsg: 'copyTo:fail file exists' })
  // Still one copy after the refusal, and no content was written through the script.
  expect([copy.mock.calls.length, writeFile.mock.calls.length]).toEqual([1, 0])
})
