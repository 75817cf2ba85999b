/*
 * Picks the device type by whether the code runs in a page.
 */
import { runsInPage } from '@/host/frame/kit'
import { DeviceType } from '../enums'

export const isBrowser = (): boolean => runsInPage()

export const getDeviceType = (): DeviceType => (isBrowser() ? DeviceType.BROWSER : DeviceType.DESKTOP)
