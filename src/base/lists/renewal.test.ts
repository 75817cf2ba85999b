/*
 * Plays renewals in shorthand: a letter is a row and its own key, a word is a page.
 */
import { expect, it } from 'vitest'
import { renewPages } from './renewal'

const held = [...'abcdefghi']
const renewed = async (answers: string) => {
  // "-" stands for a page whose request fails.
  const told = answers.split(' ')
  const { pages, kept } = await renewPages({
    count: told.length,
    async fetchPage(page) {
      if (told[page - 1] === '-') throw new Error('lost')
      return { list: [...(told[page - 1] ?? '')] }
    },
    getHeld: () => held,
    keyOf: (row) => row,
  })
  return [pages.map(({ list }) => list.join('')).join(' '), kept.join('')]
}

// In "Nab - fgh" the held rows c, d and e lie between b on page one and f on page three, so they
// fill page two; i, after the last known row, has no lost page to go to and is dropped. When two
// neighbours are lost, the first one takes all the rows and the second stays empty.
it.each([
  ['nothing has changed', 'abc - ghi', 'abc def ghi', 'def'],
  ['a new row has pushed the others on', 'Nab - fgh', 'Nab cde fgh', 'cde'],
  ['a row has gone and the others moved up', 'acd - hij', 'acd efg hij', 'efg'],
  ['a row has moved to the top', 'eab - ghi', 'eab cdf ghi', 'cdf'],
  ['the neighbour above holds new rows only', 'XYZ - cde', 'XYZ ab cde', 'ab'],
  ['it is the first', '- cde fgh', 'ab cde fgh', 'ab'],
  ['it is the last', 'Nab cde -', 'Nab cde fghi', 'fghi'],
  ['its neighbour is lost too', 'Nab - -', 'Nab cdefghi ', 'cdefghi'],
])('a lost page keeps what may stand there when %s', async (_, answers, pages, kept) => {
  expect(await renewed(answers)).toEqual([pages, kept])
})

it('fails when nothing came', async () => {
  await expect(renewed('- -')).rejects.toThrow('lost')
})
