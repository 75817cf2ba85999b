import '@/main'
import { back, push } from '@/host/pages'

/** The app itself, with its ways between pages in the benchmark's reach. */
Object.assign(window, { push, back })
