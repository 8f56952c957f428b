/*
 * Checks at which moment a chat opens and which news it reports from there, by running `beginning`
 * over one fixed list with a different state of knowledge in each row.
 */
import { expect, it } from 'vitest'
import type { CachedMessage } from './CachedMessage'
import { beginning, type Chat } from './newMessages'

/**
 * The date is n milliseconds after the epoch, so it compares directly with the `creationDate` n in
 * the list.
 */
const entry = (n: number) => ({ id: `m${n}`, createdAt: new Date(n).toISOString(), count: 1 })
/** The fifth message is the reader's own one, and the sixth the server's. */
const list = Array.from(
  { length: 9 },
  (_, n) => ({ id: `m${n}`, creationDate: n, userId: n === 5 ? 'me' : 'u1', systemMessage: n === 6 }) as CachedMessage,
)
const news = (...numbers: number[]) => numbers.map(entry)
/**
 * Settled, the line can only go up: with `begin` 3 and a first new message at 7, the smaller one,
 * 3, stays.
 */
const [read, END] = [{ isSettled: true }, Infinity]

it.each<[string, Partial<Chat>, begin: number, news: number[]]>([
  ['at its end when nothing is new', {}, END, []],
  ['at what the server counts as new', { news: news(7, 8) }, 7, [7, 8]],
  ['at an important message just before', { news: news(8), documents: news(7) }, 7, [8]],
  ['where its reader has stopped', { place: entry(3), knownUntil: 8, news: news(2, 4) }, 3, [3, 4]],
  ['at what others have written since', { place: entry(3), knownUntil: 4 }, 7, [7]],
  ['at what has come since, counted or not', { place: entry(3), knownUntil: 4, news: news(4, 8) }, 7, [8]],
  ['at what an event was changed with', { place: entry(3), knownUntil: 4, news: news(6, 8) }, 6, [6, 8]],
  ['at its end until that is here', { place: entry(3), knownUntil: 8, news: news(12) }, END, [12]],
  ['at what comes while it opens', { place: entry(3), knownUntil: 6, begin: 3 }, 7, [7]],
  ['and stays there while it is read', { place: entry(4), knownUntil: 6, begin: 3, ...read }, 3, [7]],
  ['and goes up to what loads late', { news: news(2, 7), begin: 7, ...read }, 2, [2, 7]],
])('a chat opens %s', (_where, known, begin, ids) => {
  // `known` is spread last, so that a row's own `news` and `begin` replace these defaults.
  const found = beginning({ list, news: [], begin: END, myId: 'me', ...known })
  expect([found.begin, found.news.map(({ id }) => id)]).toEqual([begin, ids.map((n) => `m${n}`)])
})
