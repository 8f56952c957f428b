import type { CachedMessage } from '../data/CachedMessage'

/**
 * The part of a list of messages that is on the page. It moves along while the user scrolls, so that a chat with 10,000
 * messages is as quick as one with 50.
 */
export interface Range {
  from: number
  /** The place after the last one. */
  to: number
}
type Messages = readonly CachedMessage[]

/** So many messages fill any window. */
const FIRST = 20
const STEP = 30
/** So many messages are much higher than any window. */
const MOST = 150
/** How many messages are seen above the one that a chat opens on. */
const BEFORE = 5

/** A long message fills as much of a window as several others, and takes as long to draw. */
const weightOf = ({ content }: Partial<CachedMessage>) => Math.min(5, Math.max(1, (content?.length ?? 0) / 1000))

/** The end of the list; or, with `message`, the place of that one with what follows it. */
export function opening(list: Messages, message = list.length): Range {
  let end = list.length
  for (let weight = 0; end > 0 && weight < FIRST;) weight += weightOf(list[--end]!)
  const from = Math.max(0, Math.min(end, message - BEFORE))
  let to = from
  for (let weight = 0; to < list.length && weight < STEP;) weight += weightOf(list[to++]!)
  return { from, to }
}

export function withOlder({ from, to }: Range): Range {
  const start = Math.max(0, from - STEP)
  return { from: start, to: Math.min(to, start + MOST) }
}

export function withNewer({ from, to }: Range, { length }: Messages): Range {
  const end = Math.min(length, to + STEP)
  return { from: Math.max(from, end - MOST), to: end }
}

/** A range with room on both sides of one message. */
export const around = (index: number, { length }: Messages): Range => ({
  from: Math.max(0, index - STEP),
  to: Math.min(length, index + STEP),
})

/** An own message gets another id when the server has it. */
const placeOf = (list: Messages, message: CachedMessage) =>
  list.findIndex((other) => other === message || other.id === message.id)

/**
 * The same messages after the list has changed. New ones join at the end. For a user who follows the chat they push out
 * the oldest; others keep what they read.
 */
export function follow({ from, to }: Range, before: Messages, list: Messages, isFollowing: boolean): Range {
  const drawn = before.slice(from, to)
  const first = drawn.find((message) => placeOf(list, message) >= 0)
  if (!first) return opening(list)
  const start = placeOf(list, first)
  if (isFollowing) return { from: Math.max(start, list.length - MOST), to: list.length }
  const last = drawn.findLast((message) => placeOf(list, message) >= 0)!
  const end = to === before.length ? list.length : placeOf(list, last) + 1
  return { from: start, to: Math.min(end, start + MOST) }
}
