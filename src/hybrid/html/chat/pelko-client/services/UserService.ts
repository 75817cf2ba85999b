import type { PelkoDriver } from '../driver/PelkoDriver'
import { DeviceType, SessionCloseStatus, UserStatus } from '../enums'
import { Response } from '../Response'
import { ResponseError } from '../ResponseError'
import { ResponseStatusCode } from '../ResponseStatusCode'
import { Listeners } from '../util/Listeners'
import { getDeviceType } from '../util/SystemUtil'
import { isFalsy } from '../util/Validator'
import { ClientUserLocation } from './ClientUserLocation'
import { UserRelations } from './UserRelations'

interface Coordinates {
  longitude: number
  latitude: number
  details?: Record<string, string>
}

export interface PelkoLoginOptions {
  userId: string | number
  password?: string
  /** Name or number, like the online status, which is never OFFLINE. */
  deviceType?: string | number
  deviceDetails?: Record<string, string>
  onlineStatus?: string | number
  /** A place, or a position as the browser gives it. */
  location?: Coordinates | { coords: Coordinates }
  /** Whether `userInfo` keeps the password. */
  storePassword?: boolean
}

export interface LoggedInUserInfo {
  userId?: string | number
  password?: string | null
  deviceType?: DeviceType
  deviceDetails?: Record<string, string>
  /** OFFLINE once the session has ended; the rest stays. */
  onlineStatus?: UserStatus
  location?: ClientUserLocation
}

export interface SessionOfflineInfo {
  closeStatus: SessionCloseStatus
  /** The code of the notification that ended the session. */
  businessStatus?: number | null
  reason?: string | null
}

/** Opens and closes the user's session, and knows whether there is one. */
export class UserService extends UserRelations {
  private info: LoggedInUserInfo = {}
  private storesPassword = false
  private readonly online = new Listeners()
  private readonly offline = new Listeners<[SessionOfflineInfo]>()
  readonly addOnOnlineListener = this.online.add
  readonly removeOnOnlineListener = this.online.remove
  readonly addOnOfflineListener = this.offline.add
  readonly removeOnOfflineListener = this.offline.remove

  constructor(driver: PelkoDriver) {
    super(driver)
    driver.addOnDisconnectedListener(() => this._changeToOffline({ closeStatus: SessionCloseStatus.CONNECTION_CLOSED }))
    driver.addNotificationListener(({ closeStatus, code, reason }) => {
      if (closeStatus) this._changeToOffline({ closeStatus, businessStatus: code, reason })
    })
    driver.addSharedContextNotificationListener('updateLoggedInUserInfo', ({ data }) => {
      const wasLoggedIn = this.isLoggedIn
      this.info = (data ?? {}) as LoggedInUserInfo
      if (this.isLoggedIn && !wasLoggedIn) this.goOnline()
      if (!this.isLoggedIn && wasLoggedIn) this.goOffline({ closeStatus: SessionCloseStatus.UNKNOWN_ERROR })
    })
  }

  /** A copy. */
  get userInfo(): LoggedInUserInfo {
    return JSON.parse(JSON.stringify(this.info))
  }

  get isLoggedIn(): boolean {
    const { onlineStatus = UserStatus.OFFLINE } = this.info
    return onlineStatus >= 0 && onlineStatus !== UserStatus.OFFLINE
  }

  /** Connects when needed. The login that stands already succeeds without a request. */
  async login({
    userId,
    password,
    deviceType,
    deviceDetails,
    onlineStatus,
    location,
    storePassword = false,
  }: PelkoLoginOptions): Promise<Response<null>> {
    if (isFalsy(userId)) return ResponseError.notFalsyPromise('userId')
    const info = {
      userId,
      password: storePassword ? (password ?? null) : null,
      deviceType: UserService._parseDeviceType(deviceType) ?? getDeviceType(),
      deviceDetails,
      onlineStatus: UserService._parseUserStatus(onlineStatus) ?? UserStatus.AVAILABLE,
      location: location && toLocation(location),
    }
    await this._connect({ userId, deviceType: info.deviceType, password })
    if (this.isLoggedIn && JSON.stringify(info) === JSON.stringify(this.info)) return Response.nullValue()

    if (this.isShared && !(await this.driver.requestSharedContext({ type: 'requestLogin' }))) {
      throw new Error('Another session is logging in')
    }
    const request = {
      createSessionRequest: {
        version: 1,
        userId,
        password,
        deviceType: info.deviceType,
        deviceDetails,
        userStatus: info.onlineStatus,
        location: info.location,
      },
    }
    try {
      const answer = await this.driver.send(request)
      this._changeToOnline()
      this.info = info
      this.storesPassword = storePassword
      this._updateSharedUserInfo()
      return Response.fromNotification(answer)
    } finally {
      if (this.isShared) await this.driver.requestSharedContext({ type: 'finishLoginRequest' }).catch(() => {})
    }
  }

  /** `immediate` closes the connection; otherwise only the session ends. */
  async logout({ immediate = true }: { immediate?: boolean } = {}): Promise<Response<null>> {
    const { driver } = this
    if (immediate) await driver.disconnect()
    else {
      await driver.send({ deleteSessionRequest: {} }).catch((failure: ResponseError) => {
        if (failure.code !== ResponseStatusCode.CLIENT_SESSION_HAS_BEEN_CLOSED) throw failure
      })
    }
    this._changeToOffline({ closeStatus: SessionCloseStatus.DISCONNECTED_BY_CLIENT })
    return Response.nullValue()
  }

  async updateOnlineStatus({ onlineStatus }: { onlineStatus: string | number }): Promise<Response<null>> {
    const userStatus = UserService._parseUserStatus(onlineStatus)
    if (userStatus == null) return ResponseError.notFalsyPromise('onlineStatus')
    const answer = await this.driver.send({ updateUserOnlineStatusRequest: { userStatus } })
    if (this.isLoggedIn) this.info.onlineStatus = userStatus // the session may have ended meanwhile
    this._updateSharedUserInfo()
    return Response.fromNotification(answer)
  }

  /** Ends the user's sessions on all devices of these types. */
  async disconnectOnlineDevices({ deviceTypes }: { deviceTypes: (string | number)[] }): Promise<Response<null>> {
    if (isFalsy(deviceTypes)) return ResponseError.notFalsyPromise('deviceTypes', true)
    const answer = await this.driver.send({
      updateUserOnlineStatusRequest: {
        userStatus: UserStatus.OFFLINE,
        deviceTypes: deviceTypes.map(
          (type) => UserService._parseDeviceType(type) ?? ResponseError.illegalParam('illegal DeviceType'),
        ),
      },
    })
    return Response.fromNotification(answer)
  }

  static _parseDeviceType(value: unknown): DeviceType | undefined {
    if (typeof value !== 'string' && typeof value !== 'number') return undefined
    const type = typeof value === 'string' ? DeviceType[value as keyof typeof DeviceType] : value
    return type >= DeviceType.DESKTOP && type <= DeviceType.UNKNOWN
      ? type
      : ResponseError.illegalParam('illegal DeviceType')
  }

  static _parseUserStatus(value: string | number | undefined): UserStatus | undefined {
    const status = typeof value === 'string' ? UserStatus[value as keyof typeof UserStatus] : value
    const isName = status !== undefined && status >= 0
    if (typeof value === 'string' && !isName) return ResponseError.notFalsy('onlineStatus')
    if (status === UserStatus.OFFLINE) return ResponseError.illegalParam('onlineStatus cannot be OFFLINE')
    return status
  }

  protected keepPassword(password: string): void {
    if (!this.storesPassword) return
    this.info.password = password
    this._updateSharedUserInfo()
  }

  private get isShared(): boolean {
    return this.driver.stateStore().useSharedContext
  }

  /** The other pages of this user and device type know the same. */
  private _updateSharedUserInfo(): void {
    if (!this.isShared) return
    this.driver.requestSharedContext({ type: 'updateLoggedInUserInfo', data: this.userInfo }).catch(() => {})
  }

  private async _connect(login: Pick<LoggedInUserInfo, 'userId' | 'deviceType' | 'password'>): Promise<void> {
    if (this.driver.isConnected) return
    if (this.isShared) await this.driver.requestSharedContext({ type: 'rebindContextId', data: login })
    await this.driver.connect()
  }

  private _changeToOnline(): void {
    if (!this.isLoggedIn) this.goOnline()
  }

  private goOnline(): void {
    this.driver.stateStore().isSessionOpen = true
    this.online.call([])
  }

  /** Of several reasons that follow each other only the first reaches the listeners. */
  private _changeToOffline(reason: SessionOfflineInfo): void {
    if (this.isLoggedIn) this.goOffline(reason)
  }

  private goOffline(reason: SessionOfflineInfo): void {
    this.info.onlineStatus = UserStatus.OFFLINE
    this.driver.stateStore().isSessionOpen = false
    this.offline.call([reason])
  }
}

function toLocation(location: Coordinates | { coords: Coordinates }): ClientUserLocation {
  const { longitude, latitude, details } = 'coords' in location ? location.coords : location
  if (isFalsy(longitude)) return ResponseError.notFalsy('longitude')
  if (isFalsy(latitude)) return ResponseError.notFalsy('latitude')
  return new ClientUserLocation(longitude, latitude, details)
}
