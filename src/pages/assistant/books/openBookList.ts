import { openPage } from '@/base/navigation/router'

/** Opened for an answer, although no event brings it: so a tap on a book leads back here after a reload too. */
export const openBookList = (): Promise<void> => openPage('/pages/assistant/book-list', {}, {})
