import { askFirst } from './server/firstAnswers'

askFirst()
