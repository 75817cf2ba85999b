/*
 * Holds state that pages share: the located place, the network, the system info and a category on
 * its way from one page to another. Only the place outlives a restart: it is read from storage
 * when the store is created, and setting or clearing it changes memory and storage together. The
 * rest starts anew with each store.
 */
import { defineStore } from 'pinia'
import { computed, ref, shallowRef } from 'vue'
import { readStorage, removeStorage, writeStorage } from '@/base/storage'
import { LOCATION_KEY } from '@/base/storageKeys'
import { log } from '@/host/log'
import { systemInfo as readSystemInfo, type SystemInfo } from '@/host/system'

/** The last located position, in GCJ-02, with what the map service calls it. */
export interface DeviceLocation {
  longitude: number
  latitude: number
  province: string
  city: string
  district: string
  street: string
  address: string
  /** ms */
  timestamp: number
}

export const useAppStore = defineStore('app', () => {
  const pendingCategoryId = ref('')
  // Shallow: watchers notice a new object, not a changed field, so a place has to be replaced
  // whole.
  const location = shallowRef(readStorage<DeviceLocation>(LOCATION_KEY))
  const networkType = ref('')
  // Counts as online until somebody reports otherwise.
  const isOnline = ref(true)
  const systemInfo = shallowRef<SystemInfo>()

  return {
    pendingCategoryId,
    location,
    hasLocation: computed(() => location.value !== null),
    networkType,
    isOnline,
    systemInfo,

    /** The home page hands a category to the page that shows it. */
    setPendingCategoryId(id: string) {
      pendingCategoryId.value = id
    },
    // Reading empties it, so a category is handled once and a second call gets "".
    consumePendingCategoryId(): string {
      const id = pendingCategoryId.value
      pendingCategoryId.value = ''
      return id
    },

    setLocation(place: DeviceLocation) {
      location.value = place
      writeStorage(LOCATION_KEY, place)
    },
    clearLocation() {
      location.value = null
      removeStorage(LOCATION_KEY)
    },

    setNetworkType(type: string) {
      networkType.value = type
    },
    setOnlineStatus(online: boolean) {
      isOnline.value = online
    },
    setSystemInfo(info: SystemInfo) {
      systemInfo.value = info
    },
    initSystemInfo() {
      try {
        systemInfo.value = readSystemInfo()
      } catch (failure) {
        // The former value stays, which is undefined if there was none.
        log('error', '[app] 获取系统信息失败:', failure)
      }
    },
  }
})
