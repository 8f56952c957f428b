import { LargeMap } from './large'

/**
 * All data is a tree of folders: Maps, Sets, and the plain objects in which such lie. Whatever else lies in a folder is a
 * record, which is written as a whole.
 */
export type Folder = Map<string, unknown> | Set<unknown> | Record<string, unknown>

export const isPlain = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && Object.getPrototypeOf(value) === Object.prototype

/** What lies in a Map or Set is a record, however many Maps it holds itself, unless it is one. */
export function isFolder(value: unknown, parent: Folder): value is Folder {
  if (value instanceof Map) return !(value instanceof LargeMap)
  if (value instanceof Set) return true
  return isPlain(parent) && isPlain(value) && Object.values(value).some((part) => isFolder(part, value))
}

export const newFolder = {
  map: () => new Map<string, unknown>(),
  set: () => new Set<unknown>(),
  object: (): Record<string, unknown> => ({}),
}
export type FolderKind = keyof typeof newFolder

export function kindOf(folder: Folder): FolderKind {
  if (folder instanceof Map) return 'map'
  return folder instanceof Set ? 'set' : 'object'
}

export function put(folder: Folder, name: string, value: unknown) {
  if (folder instanceof Map) folder.set(name, value)
  else if (folder instanceof Set) folder.add(name)
  else folder[name] = value
}

export function take(folder: Folder, name: string) {
  if (folder instanceof Map || folder instanceof Set) folder.delete(name)
  else delete folder[name]
}

export function partIn(folder: Folder, name: string) {
  if (folder instanceof Map) return folder.get(name)
  if (folder instanceof Set) return folder.has(name) || undefined
  return folder[name]
}

export function partsOf(folder: Folder): Iterable<[name: string, value: unknown]> {
  if (folder instanceof Map) return folder
  return folder instanceof Set ? Array.from(folder, (name) => [name as string, true]) : Object.entries(folder)
}
