/*
 * Checks how server answers about materials turn into what the pages show, by queueing made-up
 * answers on the HTTP client and reading them back through the library's API. The cases run from a
 * full material to nulls, empty rows, plain http addresses and no answer at all. The last test
 * copies the link of a material that has not loaded.
 */
import { expect, test, vi } from 'vitest'
import { ref } from 'vue'
import { httpClient } from '@/base/request/request'
import { inPage, memoryStorage, replaceHost } from '@/host/testing'
import { contentLibraryApi, normalizeContentAttachment } from './contentLibrary'
import { useContentShare } from './material/useContentShare'

replaceHost({ storage: memoryStorage() })
/**
 * Good for a single request, so each test queues its own answer before it asks for a detail.
 */
const answer = (data: unknown) => vi.spyOn(httpClient, 'get').mockResolvedValueOnce(data)
const cdn = 'https://cdn.sandbox.test'

test('a material lists the media, products and files of its sections', async () => {
  answer({
    data: {
      id: 7,
      materialTitle: '吐司',
      status: 1,
      contents: [
        {
          contentImageUrls: ['a.jpg', { type: 2, url: 'https://v.test/b.mp4' }, { type: 1, url: '' }],
          products: [{ id: 3, name: '面粉', image: 'c.jpg', price: 5 }],
        },
      ],
      attachmentUrl: ['https://f.test/x.PDF?e=1', { name: '配方.docx', url: 'y.docx' }, ''],
    },
  })
  const detail = await contentLibraryApi.getDetail('7')
  expect(detail).toMatchObject({ id: '7', title: '吐司', status: 'published', publicVisible: true })
  // The section came without an id, so its index 0 begins the media ids. The third entry has an
  // empty address and is dropped.
  expect(detail.media).toEqual([
    { id: '0-0', kind: 'image', url: `${cdn}/a.jpg`, sort: 0, poster: '' },
    { id: '0-1', kind: 'video', url: 'https://v.test/b.mp4', sort: 1, poster: '' },
  ])
  expect(detail.products[0]).toMatchObject({ id: '3', spuName: '面粉', mainImages: [`${cdn}/c.jpg`], minPrice: 5 })
  // The first file has no name: it gets the title, its number among several files and the ending
  // found in its address, in lower case. The named file keeps its own name, and the empty address
  // yields no file.
  expect(detail.attachments.map(({ name, url, extension }) => [name, url, extension])).toEqual([
    ['吐司附件1.pdf', 'https://f.test/x.PDF?e=1', 'pdf'],
    ['配方.docx', `${cdn}/y.docx`, 'docx'],
  ])
})

test('the size of a file is told in megabytes', () => {
  expect(normalizeContentAttachment({ size: 1.5 * 1024 * 1024 }).sizeText).toBe('1.50M')
  expect(normalizeContentAttachment({ sizeText: '2M' }).sizeText).toBe('2M')
})

// Each row holds the name of the case, the answer sent and the fields that must come out; fields
// not listed are not compared.
test.each<[string, object, object]>([
  ['nothing but its id', { id: 7 }, { id: '7', title: '', contents: [], media: [], products: [], attachments: [] }],
  [
    'null texts and lists',
    {
      id: 7,
      materialTitle: null,
      title: '吐司',
      contents: null,
      attachmentUrl: null,
      attachments: null,
      products: null,
    },
    { title: '吐司', contents: [], products: [], attachments: [] },
  ],
  [
    'empty rows in each list',
    {
      id: 7,
      contents: [null, { contentImageUrls: [null, 'a.jpg'], products: [null, { id: 3, mainImages: [null, 'c.jpg'] }] }],
      attachmentUrl: [null, { id: 5, name: null, fileName: '配方.docx', url: 'y.docx', size: null }],
    },
    {
      contents: [{ contentImageUrls: [{ type: 1, url: `${cdn}/a.jpg` }], products: [{ id: '3', spuName: '' }] }],
      products: [{ mainImages: [`${cdn}/c.jpg`] }],
      attachments: [{ id: '5', name: '配方.docx', sizeText: '' }],
    },
  ],
  [
    'pictures and files by plain http',
    { mainImageUrl: 'http://p.test/a.jpg?sign=%2F', attachmentUrl: 'http://f.test/x.pdf?e=1' },
    { coverUrl: 'https://p.test/a.jpg?sign=%2F', attachments: [{ url: 'https://f.test/x.pdf?e=1' }] },
  ],
])('a material with %s shows all the rest', async (_, sent, shown) => {
  answer(sent)
  expect(await contentLibraryApi.getDetail('7')).toMatchObject(shown)
})

test('an answer without a material is a failure, and no empty page', async () => {
  // With null there is neither a `data` field nor a bare material to fall back on, so the reader
  // has to reject.
  answer(null)
  await expect(contentLibraryApi.getDetail('7')).rejects.toThrow()
})

// The material's ref is empty and only the id is known, so the link must be built from the id.
test('the link to a material that has not loaded leads to it', async () => {
  const copied: string[] = []
  const setClipboard = async (text: string) => void copied.push(text)
  // Addresses pass through unchanged here, which is why the copied text is the bare page path.
  const undo = replaceHost({ device: { setClipboard, sharedAddress: (path) => path }, ui: { toast: () => {} } })
  await inPage(() => useContentShare(ref(), ref('9'))).result.share()
  expect(copied).toEqual(['/pages/content/detail?id=9'])
  undo()
})
