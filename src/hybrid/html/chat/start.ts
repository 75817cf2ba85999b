import { inPause } from '@/host/clock'
import { fetchQuietly } from '@/host/fetchQuietly'
import { bridge } from '@/host/frame/kit'
import { askFirst } from './server/firstAnswers'

askFirst()
const tellWhole = bridge()?.awaitPart?.()
// a cheap phone would keep an answer waiting while it reads the rest
inPause(100, () => void fetchQuietly(() => import('./main')).then(tellWhole))
