import { inPause } from '@/host/clock'
import { fetchQuietly } from '@/host/fetchQuietly'
import { askFirst } from './server/firstAnswers'

askFirst()
// a cheap phone would keep an answer waiting while it reads the rest
inPause(100, () => void fetchQuietly(() => import('./main')))
