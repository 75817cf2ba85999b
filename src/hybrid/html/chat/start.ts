import { inPause } from '@/host/clock'
import { fetchQuietly, followLostFiles } from '@/host/fetchQuietly'
import { bridge } from '@/host/frame/kit'
import { askFirst } from './server/firstAnswers'

askFirst()
followLostFiles(document.querySelectorAll<HTMLLinkElement>('link[rel=modulepreload]'))
const tellWhole = bridge()?.awaitPart?.()
// a cheap phone would keep an answer waiting while it reads the rest
inPause(100, () => void fetchQuietly(() => import('./main')).then(tellWhole))
