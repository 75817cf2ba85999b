import { ref } from 'vue'
import { anonymous, httpClient } from '@/base/request/request'
import { errorMessageOf } from '@/base/request/showError'
import { toTrimmedText } from '@/base/values'
import { buildEnv } from '@/config/buildEnv'
import { log } from '@/host/log'

export interface ReverseGeocodeResult {
  province: string
  city: string
  district: string
  street: string
  formattedAddress: string
}
interface RegeocodeAnswer {
  /** "1" on success */
  status?: string
  info?: string
  regeocode?: {
    formatted_address?: unknown
    addressComponent?: {
      province?: unknown
      /** an empty list where the city is the province */
      city?: unknown
      district?: unknown
      township?: unknown
      streetNumber?: { street?: unknown; number?: unknown }
    }
  }
}

export function parseRegeocodeResult(answer: RegeocodeAnswer): ReverseGeocodeResult | undefined {
  const place = answer.regeocode?.addressComponent
  if (answer.status !== '1' || !place) return undefined
  const province = toTrimmedText(place.province)
  const city = toTrimmedText(place.city) || province
  const district = toTrimmedText(place.district)
  if (!province || !district) return undefined
  const { street, number } = place.streetNumber ?? {}
  return {
    province,
    city,
    district,
    street: [place.township, street, number].map(toTrimmedText).join(''),
    formattedAddress: toTrimmedText(answer.regeocode?.formatted_address),
  }
}

const FAILED = '逆地址解析失败'

/** Names a place. Never fails: without a result the reason stands in `reverseGeocodeError`. */
export function useReverseGeocode() {
  const isReverseGeocoding = ref(false)
  const reverseGeocodeError = ref('')

  async function reverseGeocode(
    longitude: number,
    latitude: number,
    { timeout }: { timeout?: number } = {},
  ): Promise<ReverseGeocodeResult | undefined> {
    if (!(Math.abs(longitude) <= 180 && Math.abs(latitude) <= 90)) {
      reverseGeocodeError.value = '定位坐标无效'
      return undefined
    }
    isReverseGeocoding.value = true
    reverseGeocodeError.value = ''
    try {
      const query = { location: `${longitude},${latitude}`, extensions: 'base', output: 'json' }
      const answer = await httpClient.get<RegeocodeAnswer>(buildEnv.reverseGeocodeUrl ?? '', query, {
        ...anonymous,
        timeout,
      })
      const result = parseRegeocodeResult(answer)
      if (!result) {
        reverseGeocodeError.value = answer.status === '1' ? '未获取到完整的省市区信息' : answer.info || FAILED
      }
      return result
    } catch (failure) {
      reverseGeocodeError.value = errorMessageOf(failure, FAILED)
      log('error', '[useReverseGeocode] 高德逆地理编码请求失败:', failure)
      return undefined
    } finally {
      isReverseGeocoding.value = false
    }
  }

  return { isReverseGeocoding, reverseGeocodeError, reverseGeocode }
}
