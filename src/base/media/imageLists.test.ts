/*
 * Runs the private and the public picture list against one fake host, from choosing and scaling to
 * upload, preview and broken links. `beforeEach` gives each step an answer that succeeds; a test
 * replaces only the step it is about, often with a promise that it settles by hand to fix the
 * order of events. Texts shown and open loading indicators are recorded, so a test can also demand
 * silence or that nothing is left spinning.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { AuthRequiredError } from '@/base/login/authError'
import { hostError } from '@/host/error'
import { inPage, memoryStorage, replaceHost } from '@/host/testing'
import { uploadApi, type UploadResult } from './upload'
import { useImageUploader } from './useImageUploader'
import { usePrivateImageUploads } from './usePrivateImageUploads'

/**
 * The fake clock reads this variable, so a test lets time pass by assigning to it.
 */
let time: number
let toasts: string[]
let indicators: number
const chooseImages = vi.fn()
const scaleForUpload = vi.fn()
const isChoiceAnswered = vi.fn()
const previewImage = vi.fn(async () => {})
/**
 * A spy replaces the property on `uploadApi`, so it takes effect only where the lists call through
 * that object.
 */
const link = vi.spyOn(uploadApi, 'createBuyerTemporaryImageUrl')
const uploadPrivate = vi.spyOn(uploadApi, 'uploadImagesToAliOss')
const uploadPublic = vi.spyOn(uploadApi, 'uploadBuyerImagesToQiniu')

let undo = () => {}
beforeEach(() => {
  // Clears the recorded calls only; the default implementations are set again below because tests
  // override them.
  vi.clearAllMocks()
  time = 0
  toasts = []
  indicators = 0
  // Numbers the links in the order they are made, so `?3` at the end of an address proves that it
  // is the third one of the test.
  let links = 0
  // The chooser hands over exactly as many files as it is asked for, named `0.jpg`, `1.jpg` and so
  // on.
  chooseImages.mockImplementation(async ({ count }) => ({
    files: Array.from({ length: count }, (_, i) => ({ path: `${i}.jpg`, size: 1 })),
  }))
  scaleForUpload.mockImplementation(async (file) => file)
  isChoiceAnswered.mockReturnValue(false)
  link.mockImplementation(async (key) => `https://b.test/${key}?${++links}`)
  uploadPrivate.mockImplementation(async (paths) => paths.map((path) => ({ provider: 'ali-oss', objectKey: path })))
  uploadPublic.mockImplementation(async (paths) =>
    paths.map((path) => ({ provider: 'qiniu', objectKey: path, url: `https://c.test/${path}` })),
  )
  undo = replaceHost({
    storage: memoryStorage(),
    clock: { now: () => time },
    media: { chooseImages, isChoiceAnswered, scaleForUpload, previewImage },
    ui: {
      toast: ({ title }) => void toasts.push(title),
      // Titles of dialogs go into the same array as toasts, which is how the permission prompt
      // turns up in `toasts`.
      modal: async ({ title }) => {
        toasts.push(title)
        return { confirm: true, cancel: false }
      },
      // Opening adds one and the returned function takes it away, so 0 at the end means that
      // openings and closings balance.
      loading: () => {
        indicators++
        return () => void indicators--
      },
    },
  })
})
afterEach(() => undo())

const privateList = () => usePrivateImageUploads({ scene: 'aftersales', maxCount: 2, noun: '凭证' })
const publicList = () => useImageUploader({ scene: 'review', maxCount: 2 })

describe('both lists', () => {
  test.each([
    ['private', privateList, '凭证'],
    ['public', publicList, '图片'],
  ])('%s: fill their free places and no more', async (_, use, noun) => {
    const { imageItems, addImages, removeImage, hasUnreadyImages } = use()
    await addImages()
    removeImage(0)
    await addImages()
    // With two places the first choice asks for 2 and, after one removal, the next asks for 1. The
    // third call finds the list full: it shows the limit and doesn't open the chooser.
    expect(chooseImages.mock.calls.map(([{ count }]) => count)).toEqual([2, 1])
    expect([imageItems.value.length, hasUnreadyImages.value, indicators]).toEqual([2, false, 0])
    await addImages()
    expect([chooseImages.mock.calls.length, toasts]).toEqual([2, [`最多上传2张${noun}`]])
  })

  test('an upload leaves with its page, and its failure is told on no other', async () => {
    // Keeps the reject function of each upload, so that the failures can be released after the
    // page is gone.
    const fail: ((failure: Error) => void)[] = []
    uploadPublic.mockImplementation(() => new Promise((_, reject) => fail.push(reject)))
    const { result, close } = inPage(publicList)
    const adding = result.addImages()
    // The page must close while an upload is under way; closing before the indicator shows would
    // test nothing.
    await vi.waitFor(() => expect(indicators).toBe(1))
    close()
    expect(indicators).toBe(0)
    for (const one of fail) one(new Error('上传失败，请检查网络'))
    await adding
    expect([indicators, toasts]).toEqual([0, []])
  })

  test('two pictures go up at a time, and one that fails takes no other with it', async () => {
    let running = 0
    let most = 0
    // Each call carries a single path, so counting the running calls counts the pictures in
    // flight.
    uploadPublic.mockImplementation(async ([path = '']) => {
      most = Math.max(most, ++running)
      await new Promise((resolve) => setTimeout(resolve, 1))
      const others = ['1.jpg', '3.jpg', '4.jpg'] // they don't wait for the first
      // `0.jpg` holds one of the two lanes until the others have passed through the second. It
      // still comes first in the final list: the order is that of the choice, not of finishing.
      if (path === '0.jpg') await vi.waitFor(() => expect(objectKeys.value).toEqual(others))
      running--
      if (path === '2.jpg') throw new Error('上传失败，请检查网络')
      return [{ provider: 'qiniu', objectKey: path, url: `https://c.test/${path}` }]
    })
    const { objectKeys, unfinished, addImages } = useImageUploader({ scene: 'review', maxCount: 5 })
    await addImages()
    expect([most, objectKeys.value, toasts]).toEqual([2, ['0.jpg', '1.jpg', '3.jpg', '4.jpg'], ['图片上传失败']])
    expect(unfinished.value).toBe(0)
  })

  test('what an ended login keeps from going up is counted, for whoever comes back to the form', async () => {
    uploadPublic.mockImplementation(async ([path = '']) => {
      // Unlike an ordinary failure this one shows no toast; of five pictures one goes up and the
      // other four are counted in `unfinished`.
      if (path !== '0.jpg') throw new AuthRequiredError('server-expired')
      return [{ provider: 'qiniu', objectKey: path, url: `https://c.test/${path}` }]
    })
    const { objectKeys, unfinished, addImages } = useImageUploader({ scene: 'review', maxCount: 5 })
    await addImages()
    expect([objectKeys.value, unfinished.value, toasts]).toEqual([['0.jpg'], 4, []])
  })

  test('more pictures than fit are not left out without a word', async () => {
    const { addImages, objectKeys } = publicList()
    // The chooser itself reports three pictures that it dropped, and that alone must bring up the
    // limit, though both files it returned are kept.
    chooseImages.mockResolvedValueOnce({ files: ['a', 'b'].map((path) => ({ path, size: 1 })), leftOut: 3 })
    await addImages()
    expect([objectKeys.value, toasts]).toEqual([['a', 'b'], ['最多上传2张图片']])
  })

  test('a second choice made meanwhile only fills the places that are left', async () => {
    const { addImages, objectKeys } = privateList()
    const files = (...paths: string[]) => ({ files: paths.map((path) => ({ path, size: 1 })) })
    chooseImages.mockResolvedValueOnce(files('a', 'b')).mockResolvedValueOnce(files('c'))
    // Both choices are under way before either has landed. `a` and `b` take the two places, so `c`
    // is dropped and the limit is shown.
    await Promise.all([addImages(), addImages()])
    expect([objectKeys.value, toasts]).toEqual([['a', 'b'], ['最多上传2张凭证']])
  })

  test('a form is busy until the last of its choices is up, on a phone from the tap on', async () => {
    const { addImages, uploading, objectKeys } = useImageUploader({ scene: 'review', maxCount: 3 })
    // Each open chooser leaves a function here that answers it with the given paths; `scaled` does
    // the same for pictures being scaled. The two choices can thus be finished one by one.
    const choose: ((...paths: string[]) => void)[] = []
    chooseImages.mockImplementation(
      () => new Promise((resolve) => choose.push((...paths) => resolve({ files: paths.map((path) => ({ path })) }))),
    )
    const scaled: (() => void)[] = []
    scaleForUpload.mockImplementation((file) => new Promise((resolve) => scaled.push(() => resolve(file))))
    const first = addImages()
    const second = addImages()
    expect(uploading.value).toBe(false) // a browser may never tell that its chooser was closed
    choose[0]?.('a')
    choose[1]?.('b')
    await vi.waitFor(() => expect(scaled.length).toBe(2))
    // Both pictures now wait in scaling. Finishing the first must not end the busy state, because
    // the second choice is still on its way.
    expect(uploading.value).toBe(true)
    scaled[0]?.()
    await first
    expect([uploading.value, objectKeys.value]).toEqual([true, ['a']])
    scaled[1]?.()
    await second
    expect([uploading.value, objectKeys.value]).toEqual([false, ['a', 'b']])

    // From here the host says that a choice does get an answer, so the list may be busy as soon as
    // the chooser opens.
    isChoiceAnswered.mockReturnValue(true)
    const third = addImages()
    expect(uploading.value).toBe(true)
    // An answer without files must end the busy state too, or the form would stay locked.
    choose[2]?.()
    await third
    expect(uploading.value).toBe(false)
  })

  test.each(['chosen', 'scaled'])(
    'a picture that is still being %s when its form is reset goes nowhere',
    async (stage) => {
      const { addImages, resetImages, objectKeys, uploading } = privateList()
      // The same late arrival is tried at two points: before the file is known and after, while it
      // is being scaled. In both cases the reset comes first and the result afterwards.
      const step = stage === 'chosen' ? chooseImages : scaleForUpload
      let end = (_: object) => {}
      step.mockReturnValueOnce(new Promise((resolve) => (end = resolve)))
      const adding = addImages()
      await vi.waitFor(() => expect(step).toHaveBeenCalled())
      resetImages()
      end(stage === 'chosen' ? { files: [{ path: 'late.jpg', size: 1 }] } : { path: 'late.jpg', size: 1 })
      await adding
      expect([objectKeys.value, uploading.value, indicators]).toEqual([[], false, 0])
      // An empty list isn't proof enough: the late picture must not have been sent either.
      expect(uploadPrivate).not.toHaveBeenCalledWith(['late.jpg'], expect.anything())
    },
  )

  test.each([
    [hostError('chooseImage:fail cancel'), []],
    [hostError('chooseImage:fail auth deny'), ['需要相机权限']],
    [hostError('chooseImage:fail'), ['无法选择图片']],
  ])('a choice that failed %#', async (failure, texts) => {
    // Cancelling is the buyer's own wish and stays silent, a refused permission brings the
    // settings prompt, and another failure gets a toast.
    chooseImages.mockRejectedValueOnce(failure)
    await publicList().addImages()
    expect(toasts).toEqual(texts)
  })

  test('an upload that ends after the list was filled anew leaves it alone, and it is not busy', async () => {
    const { addImages, imageItems, isBusy, setInitialImageItems } = privateList()
    let end = (_: UploadResult[]) => {}
    uploadPrivate.mockReturnValueOnce(new Promise((resolve) => (end = resolve)))
    const adding = addImages()
    await vi.waitFor(() => expect(isBusy.value).toBe(true))
    // Filling the list anew cuts the running upload off: the busy state ends at once, and the key
    // `late` that arrives afterwards must not join `old`.
    setInitialImageItems([{ objectKey: 'old', previewUrl: 'https://b.test/old' }])
    expect(isBusy.value).toBe(false)
    end([{ provider: 'ali-oss', objectKey: 'late' }])
    await adding
    expect([imageItems.value.map(({ objectKey }) => objectKey), isBusy.value, indicators]).toEqual([['old'], false, 0])
  })
})

describe('private pictures', () => {
  test('a dead link is renewed once by itself', async () => {
    const { imageItems, addImages, handleImageError, retryImage } = privateList()
    await addImages()
    // Read afresh at each use, since a renewal changes the address and a failure counts only for
    // the one now shown.
    const url = () => imageItems.value[0]?.previewUrl ?? ''
    // The address isn't the one on display, so this report is ignored and the calls stay at the
    // two made for the uploads.
    await handleImageError(0, 'https://b.test/other')
    expect(link).toHaveBeenCalledTimes(2)
    await handleImageError(0, url())
    expect([link.mock.calls.length, imageItems.value[0]?.status]).toEqual([3, 'ready'])
    // The renewed link fails as well. The one automatic attempt is spent, so no fourth link is
    // fetched and the picture turns to `error`.
    await handleImageError(0, url())
    expect([link.mock.calls.length, imageItems.value[0]?.status]).toEqual([3, 'error'])
    // A retry by hand fetches a link and gives back the automatic attempt.
    await retryImage(0)
    expect(imageItems.value[0]).toMatchObject({ status: 'ready', autoRefreshAttempted: false })
  })

  test('a preview renews links that are about to end', async () => {
    const { addImages, previewImage: preview } = privateList()
    await addImages()
    // The uploads used links 1 and 2 at time 0; by now both are due, so the preview shows 3 and 4.
    time = 280_000
    await preview(1)
    expect(previewImage).toHaveBeenCalledWith({
      urls: ['https://b.test/0.jpg?3', 'https://b.test/1.jpg?4'],
      current: 'https://b.test/1.jpg?4',
    })
    time = 560_000
    // One failed renewal must not keep the preview from opening, nor show a toast.
    link.mockRejectedValueOnce(new Error('offline')) // of the other one
    await preview(1)
    expect([toasts, previewImage.mock.calls.length]).toEqual([[], 2])
  })

  test('pictures of a record keep their keys, with or without a link', () => {
    const { imageItems, setInitialImageItems, objectKeys } = privateList()
    const records = [
      { objectKey: ' ' },
      { objectKey: ' a ', previewUrl: '' },
      { objectKey: 'b', previewUrl: '/static/x' },
    ]
    // The record with a blank key is dropped and ` a ` is trimmed. Without a link `a` starts as
    // `error`, yet its key stays in `objectKeys` and isn't lost when the form is saved.
    setInitialImageItems(records)
    expect(imageItems.value.map(({ status }) => status)).toEqual(['error', 'ready'])
    expect(objectKeys.value).toEqual(['a', 'b'])
  })
})

test('a public picture is loaded twice before it counts as broken', async () => {
  const { imageItems, setInitialImages, handleImageError, retryImage } = publicList()
  setInitialImages(['', 'https://c.test/a'])
  // The empty address was dropped, so index 0 is the real picture. Its first failure leaves it
  // `ready`, the second takes the address away, and `retryImage` brings the same address back.
  await handleImageError(0, 'https://c.test/a')
  expect(imageItems.value[0]).toMatchObject({ previewUrl: 'https://c.test/a', status: 'ready' })
  await handleImageError(0, 'https://c.test/a')
  expect(imageItems.value[0]).toMatchObject({ previewUrl: undefined, status: 'error' })
  retryImage(0)
  expect(imageItems.value[0]).toMatchObject({ previewUrl: 'https://c.test/a', status: 'ready' })
})
