import type { HostError } from '@/host/error'
import { log } from '@/host/log'
import { authorisation, openAppSettings } from '@/host/system'
import { modal } from '@/host/ui'
import { readStorage, removeStorage, writeStorage } from './storage'

export type PermissionKind = 'location' | 'camera' | 'album'

/** Kinds that the app has seen refused. Until then a request still reaches the system, which may ask the buyer. */
const DENIED_PERMISSIONS_KEY = 'denied_native_permissions'
type Refusals = Partial<Record<PermissionKind, true>>

const readRefusals = () => readStorage<Refusals>(DENIED_PERMISSIONS_KEY, {})

export function setPermissionDenied(kind: PermissionKind, isDenied: boolean): void {
  const { [kind]: _, ...others } = readRefusals()
  const refusals = isDenied ? { ...others, [kind]: true } : others
  if (Object.keys(refusals).length) writeStorage(DENIED_PERMISSIONS_KEY, refusals)
  else removeStorage(DENIED_PERMISSIONS_KEY)
}

export const markPermissionDenied = (kind: PermissionKind): void => setPermissionDenied(kind, true)

export function readAuthorisation(kind: PermissionKind) {
  try {
    return authorisation()[`${kind}Authorized`]
  } catch (failure) {
    log('warn', '[permission] 读取 App 授权状态失败:', failure)
    return undefined
  }
}

export function isPermissionDenied(kind: PermissionKind): boolean {
  const wasRefused = readRefusals()[kind] === true
  const isAllowed = readAuthorisation(kind) === 'authorized'
  if (wasRefused && isAllowed) setPermissionDenied(kind, false)
  return wasRefused && !isAllowed
}

const errMsgOf = (failure: unknown): string => String((failure as Partial<HostError> | undefined)?.errMsg ?? '')

export function isPermissionError(failure: unknown): boolean {
  return /auth deny|authorize|permission|denied|无权限|权限/i.test(errMsgOf(failure))
}

/** The buyer was told about the permission, or backed out: the caller adds no text of its own. */
export function isPermissionGuardedFailure(failure: unknown): boolean {
  return (failure as { permissionGuarded?: unknown } | undefined)?.permissionGuarded === true
}
export function isCancelledOrGuarded(failure: unknown): boolean {
  return isPermissionGuardedFailure(failure) || /cancel/i.test(errMsgOf(failure))
}

/** Offers the way to the system's settings where there is one; true: the buyer takes it. */
export async function showSettingsModal(title: string, content: string): Promise<boolean> {
  const buttons = openAppSettings ? { confirmText: '去设置' } : { confirmText: '我知道了', showCancel: false }
  const { confirm } = await modal({ title, content, ...buttons })
  if (!confirm || !openAppSettings) return false
  await openAppSettings()
  return true
}

const settingsTexts: Record<PermissionKind, [title: string, content: string]> = {
  location: ['需要位置权限', '请在系统设置中允许酥禾仓访问位置信息后重试。'],
  camera: ['需要相机权限', '请在系统设置中允许酥禾仓使用相机后重试。'],
  album: ['需要相册权限', '请在系统设置中允许酥禾仓访问相册后重试。'],
}

/** True: the buyer takes the way to the settings. */
export function offerPermissionSettings(kind: PermissionKind): Promise<boolean> {
  return showSettingsModal(...settingsTexts[kind]).catch((failure: unknown) => {
    log('warn', '[permission] 打开系统设置失败:', failure)
    return false
  })
}
export const showPermissionSettingsModal = (kind: PermissionKind): void => void offerPermissionSettings(kind)
