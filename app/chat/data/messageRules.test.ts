/*
 * Runs the rules of message lists on tiny lists written as strings, and compares the outcome as
 * strings again. One helper turns each name into a message and another reads the names back, so a
 * case shows order, additions and losses at a glance. A shared counter dates messages in the order
 * they are built, unless a case sets its own dates because order or age is the point. The last
 * table checks which banner a connection state and a loading state give together.
 */
import { expect, it } from 'vitest'
import { connectionBanner } from '../connectionBanner'
import { MessageSendState, type CachedMessage } from './CachedMessage'
import {
  drawNumber,
  findFault,
  firstOfDays,
  isConfirmed,
  isNewerThanDisplay,
  lastHeard,
  merge,
  newestPage,
  pageSizeFor,
  sortByDate,
} from './messageRules'

const ME = 'me'
/**
 * Counts up with each message built, so names written later are newer unless a date is given.
 */
let clock = 0
/** "a" is a stored message, "?7" one of mine that waits under the number 7, "a7" the server's copy of it. */
function message(name: string, more: Partial<CachedMessage> = {}): CachedMessage {
  // A name without digits gets the user "other" and NaN as its number; digits make the message one
  // of mine.
  const cmId = /\d+/.exec(name)?.[0]
  const isWaiting = name.startsWith('?')
  // A waiting message keeps its number as a string and a server copy has a real number, so "?7"
  // and "x7" match only because isSame compares both as strings.
  return {
    id: isWaiting ? `temp_id_${cmId}` : name,
    cmId: isWaiting ? cmId : Number(cmId),
    userId: cmId ? ME : 'other',
    content: name,
    messageType: 'TEXT',
    systemMessage: false,
    creationDate: ++clock,
    selfSubmitted: isWaiting || undefined,
    ...more,
  }
}
/**
 * Splitting an empty string gives one empty name, which is dropped here so that '' stands for an
 * empty list.
 */
const messages = (names: string) => names.split(' ').flatMap((name) => (name ? message(name) : []))
/**
 * Reads the content, since the id of a waiting message is "temp_id_7" and no longer the short
 * name.
 */
const names = (list: CachedMessage[]) => list.map(({ content }) => content).join(' ')

it.each([
  ['new ones once each', 'a b', 'b c c', 'a b c', 'c', 0],
  ['the copy of an own one goes into it', 'a ?7 b', 'x7', 'a ?7 b', '', 1],
  ["another member's message with the same number is a new one", '?7', 'other7', '?7 other7', 'other7', 0],
  ['an own one from another device', 'a ?7', 'x8', 'a ?7 x8', 'x8', 0],
])('merge: %s', (_name, list, incoming, expected, added, echoes) => {
  // The helper makes every numbered message mine, so "other7" has to be handed to another member
  // here.
  const page = messages(incoming).map((entry) => ({ ...entry, userId: entry.id === 'other7' ? 'other' : entry.userId }))
  const result = merge(messages(list), page, ME)
  expect([names(result.list), names(result.added), result.echoes.length]).toEqual([expected, added, echoes])
})

// The same id finds the own message again, and its state keeps it out of the echoes. "y7" has the
// number but another id, so it counts as new.
it('merge: a confirmed message takes no second copy, and leaves its number to the next one', () => {
  const own = message('x7', { selfSubmitted: true, state: MessageSendState.RECEIVED })
  expect(merge([own], [message('x7')], ME)).toMatchObject({ added: [], echoes: [] })
  expect(merge([own], [message('y7')], ME).added).toHaveLength(1)
})

// Lists are compared from their ends, and the index counts from there: "x a c" against "a b c"
// agrees at c (0) and differs at a and b (1).
it.each([
  ['the same end', 'a b c', 'b c', undefined],
  ['own waiting messages anywhere', 'a ?1 ?2 b ?3 c', 'a b c', undefined],
  ['a gap', 'a c', 'a b c', 'Cached messages length , 2 is shorter than loaded messages 3'],
  ['a gap in a long list', 'x a c', 'a b c', 'Cached messages are inconsistent, index: 1'],
  ['a message that is deleted by now', 'a b x c', 'a b c', 'Cached messages are inconsistent, index: 1'],
  ['an empty list', '', 'a', 'Cached messages length , 0 is shorter than loaded messages 1'],
  ['an empty chat', '', '', undefined],
])('repair check: %s', (_name, held, onServer, expected) => {
  const dates = Object.fromEntries('a b x c'.split(' ').map((name, index) => [name, index]))
  // Waiting messages have no entry in the dates and get 0, which doesn't matter as findFault
  // leaves them out.
  const dated = (list: string) => messages(list).map((entry) => ({ ...entry, creationDate: dates[entry.id] ?? 0 }))
  const list = dated(held)
  expect(findFault(list, new Set(list.filter(isConfirmed)), dated(onServer))).toBe(expected)
})

// First c is neither held before nor on the server's page, so it is ignored. Then c is newer than
// the last held message, b, so it isn't expected.
it('repair check: what came during the request is no fault, on either side', () => {
  const [a, b, c] = messages('a b c') as [CachedMessage, CachedMessage, CachedMessage]
  expect(findFault([a, b, c], new Set([a]), [a, b])).toBeUndefined()
  expect(findFault([a, b], new Set([a]), [a, b, c])).toBeUndefined()
})

it('keeps the newest page and what is not sent yet', () => {
  expect(names(newestPage(messages('?1 a b c d'), 2))).toBe('?1 c d')
  expect([800, 500, 400].map(pageSizeFor)).toEqual([13, 10, 10])
})

it('asks for what others wrote while we could not hear them', () => {
  const sent = message('x7', { state: MessageSendState.SENT })
  expect(lastHeard([...messages('a b'), sent, message('?8')])?.id).toBe('b')
  expect(lastHeard([message('?8')])).toBeUndefined()
})

// Months count from 0, so these are 30 and 31 March and 2 April. Midnight itself already belongs
// to the new day.
it('finds the first message of each day and keeps equal dates in order', () => {
  const at = (...date: [number, number, number, number]) => message('m', { creationDate: new Date(...date).getTime() })
  const list = [at(2024, 2, 30, 23), at(2024, 2, 31, 0), at(2024, 2, 31, 23), at(2024, 3, 2, 1)]
  expect(firstOfDays(list)).toEqual([true, true, false, true])
  const equal = ['c', 'a', 'b'].map((name, index) => message(name, { creationDate: index ? 1 : 2 }))
  expect(names(sortByDate(equal))).toBe('a b c')
})

it('what waits stays behind, in the order written, whatever the clocks say', () => {
  const list = [message('?8', { creationDate: 1 }), message('?9', { creationDate: 2 }), message('x7'), message('b')]
  expect(names(sortByDate(list))).toBe('x7 b ?8 ?9')
  expect(names(newestPage(sortByDate(list), 1))).toBe('b ?8 ?9')
})

// A message dated exactly at the last look (1000) counts as seen, and without badges nothing is
// newer.
it('takes only messages after the last look for new', () => {
  const shown = { lastModifiedDisplay: new Date(1000).toISOString() }
  const dates = [999, 1000, 1001].map((creationDate) => isNewerThanDisplay(message('m', { creationDate }), shown))
  expect([...dates, isNewerThanDisplay(message('m'), undefined)]).toEqual([false, false, true, false])
})

// 0.000007 gives 7, which is taken, twice in a row: drawing has to go on until a number is free.
it('draws a number that no own message has', () => {
  const random = [0.000007, 0.000007, 0.123456][Symbol.iterator]()
  expect(drawNumber(messages('?7'), ME, () => random.next().value!)).toBe('123456')
})

it.each([
  ['connected', 'messages_loaded', 'connected', 'connected', true],
  ['connected', 'messages_refreshing', 'connected', 'connected', true],
  ['connected', 'messages_loading', 'connecting', 'connecting', false],
  ['connected', 'messages_loading_error', 'connecting', 'connected', false],
  ['connecting', 'messages_loaded', 'connecting', 'connecting', false],
  ['offline', 'messages_loaded', 'offline', 'offline', false],
  [undefined, undefined, undefined, undefined, false],
] as const)('banner: %s, %s', (connection, loading, shown, statusClass, movesUp) => {
  expect(connectionBanner(connection, loading)).toEqual({ shown, statusClass, movesUp })
})
