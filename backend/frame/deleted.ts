import type { Id } from '@/shell/records'

interface Deletable {
  groupId?: Id
  lastModified?: string
  markedAsTrash: boolean
}

/**
 * What is told of a deleted record. Nobody can bring it back, so clients only learn that it is gone, with `needed`, the fields
 * by which they find what they hold of it.
 */
export const onlyThatDeleted = <Told>(record: Deletable & Partial<Told>, ...needed: (keyof Told)[]) =>
  Object.fromEntries(
    (['groupId', 'lastModified', 'markedAsTrash', ...needed] as const).map((name) => [
      name,
      record[name as keyof Told],
    ]),
  ) as Told
