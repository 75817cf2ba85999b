import { list, record, text, type Read } from '@/base/records'
import { httpClient, quiet } from '@/base/request/request'
import { families } from '@/config/families'

const readCompany = record({ id: text, companyName: text })
export type LogisticsCompany = Read<typeof readCompany>

/** Those that can be chosen: with an id and a name. */
export async function listLogisticsCompanies(): Promise<LogisticsCompany[]> {
  const companies = list(readCompany)(await httpClient.get(`${families.logistics}/list`, undefined, quiet))
  return companies.filter(({ id, companyName }) => id && companyName)
}
