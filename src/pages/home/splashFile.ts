import { fetchQuietly, TRIES } from '@/host/fetchQuietly'

/** What draws a splash: the first screen comes before it. */
export const fetchSplash = () => fetchQuietly(() => import('./components/Splash.vue'), TRIES)
