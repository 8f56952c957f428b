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

const FIRST = 30
const STEP = 30
/** Much higher than any window. */
const MOST = 150

export const newest = ({ length }: Messages): Range => ({ from: Math.max(0, length - FIRST), to: length })

export const withOlder = ({ from, to }: Range): Range => {
  const start = Math.max(0, from - STEP)
  return { from: start, to: Math.min(to, start + MOST) }
}

export const withNewer = ({ from, to }: Range, { length }: Messages): Range => {
  const end = Math.min(length, to + STEP)
  return { from: Math.max(from, end - MOST), to: end }
}

/** With room on both sides of one message. */
export const around = (index: number, { length }: Messages): Range => ({
  from: Math.max(0, index - STEP),
  to: Math.min(length, index + STEP),
})

const placeOf = (list: Messages, message: CachedMessage) =>
  list.findIndex((other) => other === message || other.id === message.id)

/** The same messages after the list has changed. New ones join at the end when the user is there, and push out old ones. */
export function follow({ from, to }: Range, before: Messages, list: Messages, isAtBottom: boolean): Range {
  const drawn = before.slice(from, to)
  const places = (message?: CachedMessage) => (message ? placeOf(list, message) : -1)
  const start = places(drawn.find((message) => places(message) >= 0))
  if (start < 0 || (isAtBottom && to < before.length)) return newest(list)
  if (isAtBottom) return { from: Math.max(start, list.length - MOST), to: list.length }
  const end = to === before.length ? list.length : places(drawn.findLast((message) => places(message) >= 0)) + 1
  return { from: start, to: Math.min(end, start + MOST) }
}
