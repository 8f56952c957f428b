import type { Id } from './records'

/** Gathers the ids that are asked for until the present task is over: a list asks for many at once, and costs one request. */
export function askTogether<Answer>(load: (ids: Id[]) => Promise<Answer>) {
  let open: { ids: Set<Id>; answer: Promise<Answer> } | undefined

  function begin() {
    const ids = new Set<Id>()
    const answer = Promise.resolve().then(() => {
      open = undefined
      return load([...ids])
    })
    return { ids, answer }
  }

  return (ids: Iterable<Id>) => {
    open ??= begin()
    for (const id of ids) open.ids.add(id)
    return open.answer
  }
}
