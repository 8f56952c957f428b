import type { Id } from './records'

/**
 * For records that are both read and changed: an answer that was asked for before a record's last change, or before a
 * newer answer, is no news of it.
 */
export function createAnswerOrder() {
  let latest = 0
  const changes = new Map<Id, number>()
  return {
    /** To be called when a request leaves; gives its place in the order. */
    ask: () => ++latest,
    isNews: (id: Id, asked: number) => asked > (changes.get(id) ?? 0),
    /** To be called with each record that comes in. Without `asked` it has been changed, or has gone, just now. */
    note: (id: Id, asked = ++latest) => void changes.set(id, asked),
    forget: () => changes.clear(),
  }
}
