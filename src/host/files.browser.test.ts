/*
 * Checks whether `openDocument` shows a file in a new tab or saves it, and which extension
 * `fileTypeOf` derives. Spies replace `window.open` and anchor clicks and record each call, so no
 * tab or download really starts.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { fileTypeOf, openDocument } from './files'
import { addBlob } from './localFiles'

afterEach(() => vi.restoreAllMocks())

test('a document opens beside the app, and never as a part of it', async () => {
  vi.spyOn(navigator, 'pdfViewerEnabled', 'get').mockReturnValue(true)
  const opened: string[] = []
  const open = vi.spyOn(window, 'open').mockImplementation((address) => {
    opened.push(String(address))
    // Any window counts as an opened tab; null would lead to a download.
    return window
  })
  const saved: string[] = []
  vi.spyOn(HTMLAnchorElement.prototype, 'click').mockImplementation(function (this: HTMLAnchorElement) {
    saved.push(this.download)
  })

  const page = new Blob(['<script>steal()</script>'], { type: 'text/html' })
  await openDocument({ path: addBlob(page, '发票.pdf') })
  // The blob is text/html, so this type can only come from the copy that `openInBrowser` makes.
  expect((await fetch(opened[0] ?? '')).headers.get('content-type')).toBe('application/pdf')
  await openDocument({ path: addBlob(page, '清单.html') })
  expect([opened.length, saved]).toEqual([1, ['清单.html']])

  open.mockReturnValue(null) // the browser keeps new tabs from opening
  // The path has no .pdf ending, so `fileType` is appended: 发票 becomes 发票.pdf.
  await openDocument({ path: addBlob(page, '发票'), fileType: 'pdf' })
  expect(saved).toEqual(['清单.html', '发票.pdf'])
  await expect(openDocument({ path: 'gone.pdf' })).rejects.toMatchObject({ errMsg: 'openDocument:fail no such file' })
})

test.each([
  ['as it was served', '...', 'application/pdf; charset=binary', 'pdf'],
  ['as a picture', '...', 'image/jpeg', 'jpg'],
  ['by a phone that has kept no type', '%PDF-1.7', '', 'pdf'],
  ['not at all', '{}', 'application/json', ''],
])('a file is known %s', async (_, content, type, extension) => {
  expect(await fileTypeOf(addBlob(new Blob([content], { type }), 'get'))).toBe(extension)
})
