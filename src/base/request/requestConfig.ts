import { appConfig } from '@/config/app'
import { buildEnv } from '@/config/buildEnv'
import { resolveClientPlatform } from './clientPlatform'

/** Built once at start; an unknown platform stops the app here, since no request could be sent. */
export const requestConfig = {
  baseURL: buildEnv.apiBaseUrl ?? '',
  timeout: appConfig.timeouts.request,
  /** ms that the platform's answers may be behind its records; 0: not at all */
  mostBehind: 5000,
  clientPlatform: resolveClientPlatform(),
}
