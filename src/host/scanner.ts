/*
 * Reads a QR code and returns its text, in two ways: scanOnPhone opens the native scanner,
 * scanInBrowser decodes a photo the user picks. Both turn their failures into host errors that
 * begin with "scanCode:fail", but a photo in which no code is found gives an empty text.
 */
import { registerPlugin } from '@capacitor/core'
import type { CapacitorBarcodeScannerPlugin } from '@capacitor/barcode-scanner'
import { whileDialog } from './appLife'
import { codeOf, hostError, reasonOf } from './error'
import { fetchForTap } from './fetchedLater'
import { openFileDialog } from './fileDialog'
import { refreshPermissions } from './permissionStates'
import { drawPhoto } from './shrinkPhoto'

// its own script would bring a decoder for browsers, larger than the whole scanner here
const plugin = registerPlugin<CapacitorBarcodeScannerPlugin>('CapacitorBarcodeScanner')

const qrCodes = 0
const backCamera = 1
const upright = 1

let isScanning = false

export async function scanOnPhone(): Promise<string> {
  // Thrown before the try, so the refused call does not reach the finally and clear the flag of
  // the scan still running.
  if (isScanning) throw hostError('scanCode:fail cancel') // a second tap
  isScanning = true
  try {
    const options = { hint: qrCodes, cameraDirection: backCamera, scanOrientation: upright }
    const texts = { scanInstructions: '将二维码放入框内', scanButton: false, scanText: ' ' }
    // The await has to stay inside the try, or a rejection would skip the catch and the flag would
    // drop while the scanner is open.
    return (await whileDialog(() => plugin.scanBarcode({ ...options, ...texts }))).ScanResult
  } catch (failure) {
    const code = codeOf(failure)
    if (code === 'OS-PLUG-BARC-0006') throw hostError('scanCode:fail cancel')
    if (code === 'OS-PLUG-BARC-0007') {
      // Callers read the states without waiting, so they are renewed before the error arrives.
      await refreshPermissions()
      throw hostError('scanCode:fail auth deny')
    }
    throw hostError(`scanCode:fail ${reasonOf(failure)}`)
  } finally {
    isScanning = false
  }
}

/** px; a code that fills a tenth of the photo is still read */
const longestSide = 1600

async function pixelsOf(photo: File): Promise<ImageData | undefined> {
  const context = await drawPhoto(photo, longestSide)
  return context?.getImageData(0, 0, context.canvas.width, context.canvas.height)
}

export async function scanInBrowser(): Promise<string> {
  const [photo] = await openFileDialog(false, true)
  if (!photo) throw hostError('scanCode:fail cancel')
  // Started before the photo is drawn, so both run side by side.
  const fetching = fetchForTap(() => import('qr/decode.js'))
  const [pixels, decoder] = await Promise.all([pixelsOf(photo), fetching]).catch((failure) => {
    throw hostError(`scanCode:fail ${reasonOf(failure)}`)
  })
  if (!decoder) throw hostError('scanCode:fail cancel')
  try {
    // Without pixels there is nothing to decode, and the result is the same as for a photo without
    // a code.
    return pixels ? decoder.decodeQR(pixels, { effort: Infinity, timeLimit: 2000 }) : ''
  } catch {
    return '' // no code in it
  }
}
