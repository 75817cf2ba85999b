import { onPhone } from './phone'

type PermissionKind = 'locationAuthorized' | 'cameraAuthorized' | 'albumAuthorized'
export type PermissionStates = Record<PermissionKind, 'authorized' | 'denied' | 'not determined'>

const states: PermissionStates = {
  locationAuthorized: 'not determined',
  cameraAuthorized: 'not determined',
  albumAuthorized: onPhone ? 'not determined' : 'authorized',
}

export const permissionStates = (): PermissionStates => ({ ...states })

const readings = {
  granted: 'authorized',
  limited: 'authorized',
  denied: 'denied',
  prompt: 'not determined',
  'prompt-with-rationale': 'not determined',
} as const

async function readLocation(): Promise<void> {
  if (!onPhone) {
    const { state } = await navigator.permissions.query({ name: 'geolocation' }) // old browsers can't tell
    states.locationAuthorized = readings[state]
    return
  }
  const { Geolocation } = await import('@capacitor/geolocation')
  const { location, coarseLocation } = await Geolocation.checkPermissions()
  states.locationAuthorized = readings[coarseLocation === 'granted' ? coarseLocation : location]
}

async function readCamera(): Promise<void> {
  if (!onPhone) return
  const { Camera } = await import('@capacitor/camera')
  const { camera, photos } = await Camera.checkPermissions()
  states.cameraAuthorized = readings[camera]
  states.albumAuthorized = readings[photos]
}

/**
 * The app reads the states without waiting, so they are fetched ahead: at the start, on every return from the system's
 * settings, and before a refused call rejects. What cannot be read keeps its last state.
 */
export async function refreshPermissions(): Promise<void> {
  await Promise.allSettled([readLocation(), readCamera()])
}
