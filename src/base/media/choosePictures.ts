/*
 * Lets the buyer choose pictures without asking again for a source known to be refused. A
 * permission failure marks the refused sources, which the next call then leaves out; with none
 * left, the chooser isn't opened at all. Either way `refuseImages` shows the settings prompt and
 * throws an error flagged `permissionGuarded`.
 */
import {
  isPermissionDenied,
  isPermissionError,
  markPermissionDenied,
  readAuthorisation,
  showPermissionSettingsModal,
} from '@/base/permission'
import { hostError, type HostError } from '@/host/error'
import { chooseImages } from '@/host/media'

type ImageSource = 'album' | 'camera'
type ChooseImagesOptions = Parameters<typeof chooseImages>[0]

function refuseImages(sources: ImageSource[], failure: HostError): never {
  showPermissionSettingsModal(sources.includes('camera') ? 'camera' : 'album')
  throw Object.assign(failure, { permissionGuarded: true })
}

/** Offers only the sources that the buyer has not refused. */
export async function chooseImageWithPermission(options: ChooseImagesOptions): ReturnType<typeof chooseImages> {
  // An empty list counts as absent and means both sources.
  const asked: ImageSource[] = options.sourceType?.length ? options.sourceType : ['album', 'camera']
  const offered = asked.filter((source) => !isPermissionDenied(source))
  if (!offered.length) refuseImages(asked, hostError('permission denied'))
  try {
    return await chooseImages({ ...options, sourceType: offered })
  } catch (failure) {
    if (!isPermissionError(failure)) throw failure
    // the failure does not say which source was refused, the system does
    const refused = offered.filter((source) => readAuthorisation(source) === 'denied')
    // When no source reads as denied, all that were offered are marked.
    const marked = refused.length ? refused : offered
    marked.forEach(markPermissionDenied)
    refuseImages(marked, failure as HostError)
  }
}
