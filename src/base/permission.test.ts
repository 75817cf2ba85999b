/*
 * Checks how remembered refusals and the system's own state decide together what a request for
 * pictures may do. Storage, chooser, modals and permission states are replaced in the host: a test
 * sets what the system reports and how the chooser answers, then reads the stored refusals and the
 * titles of the modals. The storage is shared by the tests, so it is emptied before each one, or a
 * refusal would carry over.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { hostError } from '@/host/error'
import type { authorisation } from '@/host/system'
import { memoryStorage, replaceHost } from '@/host/testing'
import { chooseImageWithPermission } from './media/choosePictures'
import { isPermissionDenied, markPermissionDenied } from './permission'

type Authorisation = ReturnType<typeof authorisation>['cameraAuthorized']

let system: Record<'location' | 'camera' | 'album', Authorisation>
let modals: string[]
const storage = memoryStorage()
const chooseImages = vi.fn()
/**
 * Reads the stored text itself, past the code under test. The key is removed with the last
 * refusal, hence the fallback to "{}".
 */
const refusals = () => JSON.parse(String(storage.content.get('denied_native_permissions') ?? '{}'))

let undo = () => {}
beforeEach(() => {
  system = { location: 'not determined', camera: 'not determined', album: 'not determined' }
  modals = []
  storage.content.clear()
  chooseImages.mockReset().mockResolvedValue({ files: [] })
  undo = replaceHost({
    storage,
    media: { chooseImages },
    system: {
      authorisation: () => ({
        locationAuthorized: system.location,
        cameraAuthorized: system.camera,
        albumAuthorized: system.album,
      }),
    },
    ui: {
      modal: async ({ title }) => {
        modals.push(title)
        // Neither button: the way to the settings is not taken.
        return { confirm: false, cancel: false }
      },
    },
  })
})
afterEach(() => undo())

// A refusal counts only if the app has seen it and the system doesn't say "authorized". In the
// last row the question itself clears the memory, so the stored refusals have to be read after it.
test.each<[Authorisation, boolean, boolean, object]>([
  ['denied', false, false, {}], // the system may still ask
  ['denied', true, true, { camera: true }],
  ['not determined', true, true, { camera: true }],
  ['authorized', true, false, {}],
])('system "%s", refused before: %s → denied: %s', (state, wasRefused, isDenied, memo) => {
  if (wasRefused) markPermissionDenied('camera')
  system.camera = state
  expect(isPermissionDenied('camera')).toBe(isDenied)
  expect(refusals()).toEqual(memo)
})

test('a refused camera leaves the album open', async () => {
  system.camera = 'denied'
  chooseImages.mockRejectedValueOnce(hostError('chooseImage:fail auth deny'))
  await expect(chooseImageWithPermission({ count: 3 })).rejects.toMatchObject({ permissionGuarded: true })
  expect([refusals(), modals]).toEqual([{ camera: true }, ['需要相机权限']])

  // No source is named here either, yet only the album is offered: the camera is remembered as
  // refused and the system still says "denied".
  await chooseImageWithPermission({ count: 3 })
  expect(chooseImages).toHaveBeenLastCalledWith({ count: 3, sourceType: ['album'] })
})

test('where the system does not say which, every offered source is marked', async () => {
  chooseImages.mockRejectedValueOnce(hostError('chooseImage:fail auth deny'))
  await expect(chooseImageWithPermission({ count: 1, sourceType: ['album'] })).rejects.toThrow()
  expect([refusals(), modals]).toEqual([{ album: true }, ['需要相册权限']])

  await expect(chooseImageWithPermission({ count: 1, sourceType: ['album'] })).rejects.toMatchObject({
    errMsg: 'permission denied',
    permissionGuarded: true,
  })
  // Still the one call from above: the second request was turned down from memory, before it
  // reached the chooser.
  expect(chooseImages).toHaveBeenCalledTimes(1)
})

test('backing out is no refusal', async () => {
  chooseImages.mockRejectedValueOnce(hostError('chooseImage:fail cancel'))
  await expect(chooseImageWithPermission({ count: 1 })).rejects.not.toHaveProperty('permissionGuarded')
  expect([refusals(), modals]).toEqual([{}, []])
})
