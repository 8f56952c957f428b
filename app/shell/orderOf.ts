import type { Dated, Id } from './records'

/** The place of a record in the order that an administrator gives; `Key` is the name by which the server takes its id. */
export type PlaceOf<Key extends string> = Record<Key, Id> & { position: number } & Dated

/** The order of the list, for the server. */
export const orderOf = <Key extends string>(key: Key, records: ({ id: Id } & Dated)[]) =>
  records.map(({ id, lastModified }, index) => ({ [key]: id, position: index + 1, lastModified }) as PlaceOf<Key>)
