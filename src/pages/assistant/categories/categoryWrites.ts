/*
 * Sends moves, deletions and additions of ledger categories so that a lost answer can be settled
 * by looking at the list. Moving and deleting each hand `sendChange` a request and a check that
 * fetches the list of the same type again. Adding goes through `useWish`, which is told how to
 * find the new category in that list and what to do if it differs from the wanted one.
 */
import type { OwnPage } from '@/base/navigation/useOwnPage'
import { sendChange } from '@/base/request/sendChange'
import { useWish } from '@/base/request/wish'
import { resolveLedgerImage } from '../ledger/bookRules'
import {
  createLedgerCategory,
  fetchLedgerCategories,
  removeLedgerCategory,
  updateLedgerCategorySort,
} from '../ledger/ledgerApi'
import type { LedgerCategory, LedgerCategorySaveRequest } from '../ledger/ledgerRecords'

/** Between which others a category stands; undefined when the list lacks it. */
function neighboursOf(id: string, list: readonly LedgerCategory[]) {
  const place = list.findIndex((one) => one.id === id)
  // The first one has no previous id and the last no next id: in [b, c, a], a gives only
  // `previousCategoryId: 'c'`.
  return place < 0 ? undefined : { previousCategoryId: list[place - 1]?.id, nextCategoryId: list[place + 1]?.id }
}

/** Puts it where it stands in this list. */
export async function moveCategory(
  { id: categoryId, type }: LedgerCategory,
  bookId: string,
  list: readonly LedgerCategory[],
): Promise<void> {
  const place = neighboursOf(categoryId, list)
  // Ids that are undefined drop out of the JSON, so places at either end compare as equal text
  // too.
  const to = JSON.stringify(place)
  await sendChange({
    of: `ledger category ${categoryId}`,
    to,
    send: () => updateLedgerCategorySort({ bookId, categoryId, ...place }),
    isDone: async () => JSON.stringify(neighboursOf(categoryId, await fetchLedgerCategories(bookId, type))) === to,
  })
}

export const removeCategory = ({ id, type }: LedgerCategory, bookId: string): Promise<void> =>
  sendChange({
    of: `ledger category ${id}`,
    to: 'deleted',
    send: () => removeLedgerCategory(id, bookId),
    isDone: async () => !(await fetchLedgerCategories(bookId, type)).some((one) => one.id === id),
  })

/**
 * Images are compared in resolved form on both sides. Book and type are left out, as the list was
 * fetched by them.
 */
const isLike = (one: LedgerCategory, { name, image }: LedgerCategorySaveRequest): boolean =>
  one.name === name && resolveLedgerImage(one.image) === resolveLedgerImage(image)

export const useNewCategory = (page: Pick<OwnPage, 'isOnTop'>) =>
  useWish<LedgerCategorySaveRequest, LedgerCategory>({
    page,
    send: async (category) => void (await createLedgerCategory(category)),
    list: ({ bookId, type }) => fetchLedgerCategories(bookId, type),
    placeOf: ({ bookId, type }) => `${bookId} ${type}`,
    idOf: ({ id }) => id,
    holds: isLike,
    async correct(made, wanted, again) {
      if (isLike(made, wanted)) return made // its place in the list is no part of it
      // The delete is awaited: if it fails, `again` isn't reached.
      await removeCategory(made, wanted.bookId) // nothing changes a category that is there
      return again()
    },
  })
