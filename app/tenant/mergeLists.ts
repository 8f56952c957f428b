import { is } from 'quasar'

type Fields = Record<string, unknown>
const isRecord = (value: unknown): value is Fields => is.object(value)

/** What tells the entries of a list apart, once the server has them. */
const IDS = ['id', 'typeId', 'multiSelectAttributeId']
/** Fields that only say where an editor has a new entry. */
const PLACES = ['notPersistedClientId', 'tempId', 'tempIdUntilEntityWasSaved', 'index', 'position']

const idOf = (entry: unknown) => (isRecord(entry) ? IDS.map((name) => entry[name]).find(Boolean) : entry)
const byId = (list: unknown[]) => new Map(list.map((entry) => [idOf(entry) ?? entry, entry]))

/** A list of ids, or of records that have one. Other lists, such as reminders, are changed as a whole. */
export const isList = (value: unknown): value is unknown[] =>
  Array.isArray(value) && value.every((entry) => typeof entry === 'string' || (isRecord(entry) && idOf(entry)))

const isEmpty = (value: unknown) => !value || (typeof value === 'object' && !Object.keys(value).length)

/** Whether the server has a new entry already: it is sent again when the answer got lost. */
function isStored(own: unknown, stored: unknown): boolean {
  if (own === stored || (isEmpty(own) && isEmpty(stored))) return true
  if (Array.isArray(own) && Array.isArray(stored))
    return own.length === stored.length && own.every((entry, at) => isStored(entry, stored[at]))
  const fields = isRecord(own) && isRecord(stored) && Object.keys(own)
  return fields && fields.every((name) => [...IDS, ...PLACES].includes(name) || isStored(own[name], stored[name]))
}

/** Puts what only `other` has before the same entry as there, or at the end. */
function arrange(ids: unknown[], other: unknown[]) {
  const present = new Set(ids)
  const before = new Map<unknown, unknown[]>()
  let next: unknown
  for (const id of other.toReversed())
    if (present.has(id)) next = id
    else before.set(next, [id, ...(before.get(next) ?? [])])
  return [...ids, undefined].flatMap((id) => [...(before.get(id) ?? []), ...(id === undefined ? [] : [id])])
}

type Merge = (before: Fields, edited: Fields, newest: Fields) => unknown

/**
 * A list that two people have changed: what either has added, removed, edited or moved holds. When both have moved
 * something, the order of `edited` does.
 */
export function mergeLists(before: unknown[], edited: unknown[], newest: unknown[], merge: Merge) {
  const [old, now] = [byId(before), byId(newest)]
  const added = newest.filter((entry) => isRecord(entry) && !old.has(idOf(entry)))
  const storedFor = (entry: unknown) => {
    const at = idOf(entry) ? -1 : added.findIndex((other) => isStored(entry, other))
    return at < 0 ? entry : added.splice(at, 1)[0]
  }
  const own = byId(edited.map(storedFor))

  const isMoved = (list: Map<unknown, unknown>) =>
    !is.deepEqual(
      [...old.keys()].filter((id) => list.has(id)),
      [...list.keys()].filter((id) => old.has(id)),
    )
  const [ownIds, newestIds] = [[...own.keys()], [...now.keys()]]
  const order = isMoved(now) && !isMoved(own) ? arrange(newestIds, ownIds) : arrange(ownIds, newestIds)
  return order
    .filter((id) => !old.has(id) || (own.has(id) && now.has(id)))
    .map((id) => {
      const versions = [old, own, now].map((list) => list.get(id)) as Parameters<Merge>
      return versions.every(isRecord) ? merge(...versions) : (own.get(id) ?? now.get(id))
    })
}

/** The newest list, with what its entries were before. */
export function rebaseList(
  before: unknown[],
  newest: unknown[],
  rebase: (before: unknown, newest: unknown) => unknown,
) {
  const old = byId(before)
  return newest.map((entry) => rebase(old.get(idOf(entry)) ?? entry, entry))
}
