/*
 * Fetches the logistics companies with one GET request that has no parameters and uses the `quiet`
 * options.
 */
import { families } from '@/config/families'
import { httpClient, quiet } from '@/utils/request'

export interface LogisticsCompany {
  id: string
  companyName: string
}

export function listLogisticsCompanies(): Promise<LogisticsCompany[]> {
  return httpClient.get(`${families.logistics}/list`, undefined, quiet)
}
