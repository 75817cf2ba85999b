import { appConfig } from '@/config/app'
import { back, relaunch } from './navigation'

/** Without a page below, the way back leads to where the app starts. */
export const leavePage = () => back().catch(() => relaunch({ url: `/${appConfig.entryPage}` }))
