import { httpClient, quiet } from '@/base/request/request'
import { families } from '@/config/families'

export interface LogisticsCompany {
  id: string
  companyName: string
}

export function listLogisticsCompanies(): Promise<LogisticsCompany[]> {
  return httpClient.get(`${families.logistics}/list`, undefined, quiet)
}
