/*
 * Turns a longitude and latitude into a province, city, district and street by asking a map
 * service over HTTP. A plain function judges the answer, and the composable around it adds the
 * request, a busy flag and an error text. Each use of the composable has its own pair of refs, so
 * two pages don't see each other's state. Bad coordinates, an incomplete answer and a failed
 * request all end as undefined with a text.
 */
import { ref } from 'vue'
import { record, text, trimmedText } from '@/base/records'
import { anonymous, httpClient } from '@/base/request/request'
import { errorMessageOf } from '@/base/request/showError'
import { buildEnv } from '@/config/buildEnv'
import { log } from '@/host/log'

export interface ReverseGeocodeResult {
  province: string
  city: string
  district: string
  street: string
  formattedAddress: string
}

/** Where the map service has nothing to say it sends an empty list for a text. */
const readAnswer = record({
  /** "1" on success */
  status: text,
  info: text,
  regeocode: record({
    formatted_address: trimmedText,
    addressComponent: record({
      province: trimmedText,
      /** empty where the city is the province */
      city: trimmedText,
      district: trimmedText,
      township: trimmedText,
      streetNumber: record({ street: trimmedText, number: trimmedText }),
    }),
  }),
})

/**
 * Only status "1" with a province and a district or town makes a result. With an empty city, the
 * province stands in for it. With district "", township "A镇", street "B路" and number "5", the
 * district becomes "A镇" and the street "B路5": the town isn't named twice.
 */
export function parseRegeocodeResult(sent: unknown): ReverseGeocodeResult | undefined {
  const { status, regeocode } = readAnswer(sent)
  const { province, city, district, township, streetNumber } = regeocode.addressComponent
  if (status !== '1' || !province || !(district || township)) return undefined
  return {
    province,
    city: city || province,
    district: district || township, // a few cities have towns and no districts
    street: (district && township) + streetNumber.street + streetNumber.number,
    formattedAddress: regeocode.formatted_address,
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
    // Written as a negated "within range" so that NaN is refused too, as comparisons with it are
    // false. The limits 180 and 90 themselves pass.
    if (!(Math.abs(longitude) <= 180 && Math.abs(latitude) <= 90)) {
      reverseGeocodeError.value = '定位坐标无效'
      return undefined
    }
    isReverseGeocoding.value = true
    reverseGeocodeError.value = ''
    try {
      const query = { location: `${longitude},${latitude}`, extensions: 'base', output: 'json' }
      const answer = await httpClient.get(buildEnv.reverseGeocodeUrl ?? '', query, { ...anonymous, timeout })
      const result = parseRegeocodeResult(answer)
      if (!result) {
        // The parser doesn't say why it gave nothing, so the answer is read again: status "1"
        // means that parts of the address are lacking, anything else is the service's own refusal.
        const { status, info } = readAnswer(answer)
        reverseGeocodeError.value = status === '1' ? '未获取到完整的省市区信息' : info || FAILED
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
