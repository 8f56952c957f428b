import {
  isFolder,
  isPlain,
  kindOf,
  newFolder,
  partIn,
  partsOf,
  put,
  take,
  type Folder,
  type FolderKind,
} from './folders'
import { LargeMap } from './large'

/** What is kept of a part: the text of a record, or the kind of a folder. */
export type Row = [path: string, text: string]

/** What is kept of a folder. Large ones know by themselves what has changed since. */
export interface Known {
  folder: Folder
  parts: Map<string, string | Known>
}

export interface Change {
  path: string
  /** Without one the part is gone, with all that lay in it. */
  text?: string
  was?: string | Known
  /** To be called once it is kept … */
  settle(): void
  /** … or if it can't be. */
  undo(): void
}

const knownOf = (folder: Folder): Known => ({ folder, parts: new Map() })
const escaped = (name: string) => name.replace(/[%/]/g, encodeURIComponent)

/** Builds the data from what is kept of it. */
export function readRows(rows: Iterable<Row>, read: (text: string) => unknown): Known {
  const root = knownOf({})
  const folders = new Map([['', root]])
  for (const [path, text] of rows) {
    const end = path.lastIndexOf('/')
    const { folder, parts } = folders.get(path.slice(0, Math.max(end, 0)))!
    const name = decodeURIComponent(path.slice(end + 1))
    const inside = text in newFolder ? knownOf(newFolder[text as FolderKind]()) : undefined
    if (inside) folders.set(path, inside)
    put(folder, name, inside ? inside.folder : read(text))
    if (!(folder instanceof LargeMap)) parts.set(name, inside ?? text)
  }
  for (const { folder } of folders.values()) if (folder instanceof LargeMap) folder.replaced.clear()
  return root
}

/** Compares the data with what is kept of it. */
export function findChanges(data: Folder, known: Known, read: (text: string) => unknown): Change[] {
  const changes: Change[] = []
  compare(data, known.parts, '')
  return changes

  function compare(folder: Folder, parts: Known['parts'], above: string) {
    let count = 0
    for (const [name, value] of partsOf(folder)) {
      count++
      if (isFolder(value, folder)) compareFolder(folder, parts, name, value, above + escaped(name))
      else {
        const text = JSON.stringify(value)
        if (text !== parts.get(name)) note(folder, parts, name, above + escaped(name), text, text)
      }
    }
    if (count === parts.size) return
    for (const name of parts.keys())
      if (partIn(folder, name) === undefined) note(folder, parts, name, above + escaped(name))
  }

  function compareFolder(parent: Folder, above: Known['parts'], name: string, folder: Folder, path: string) {
    let inside = above.get(name)
    const isLarge = folder instanceof LargeMap
    const isSame =
      typeof inside === 'object' && (isLarge ? inside.folder === folder : kindOf(inside.folder) === kindOf(folder))
    if (!isSame) {
      if (inside) note(parent, above, name, path)
      inside = knownOf(folder)
      note(parent, above, name, path, kindOf(folder), inside)
    }
    if (isLarge) compareLarge(folder, `${path}/`, isSame ? folder.replaced.keys() : folder.keys())
    else compare(folder, (inside as Known).parts, `${path}/`)
  }

  function compareLarge(folder: LargeMap<unknown>, above: string, names: Iterable<string>) {
    for (const name of names) {
      const value = folder.get(name)
      const path = above + escaped(name)
      const text = value === undefined ? undefined : JSON.stringify(value)
      changes.push({ path, text, settle: () => folder.settle(name), undo: () => folder.undo(name) })
    }
  }

  function note(
    folder: Folder,
    parts: Known['parts'],
    name: string,
    path: string,
    text?: string,
    next?: string | Known,
  ) {
    const was = parts.get(name)
    const settle = () => void (next === undefined ? parts.delete(name) : parts.set(name, next))
    changes.push({ path, text, was, settle, undo: () => restore(folder, name, was) })
  }

  /** Others may hold the same record: where it has parts, it gets those back. */
  function restore(folder: Folder, name: string, was: string | Known | undefined) {
    if (was === undefined) return take(folder, name)
    if (typeof was === 'object') return put(folder, name, was.folder)
    const [value, old] = [partIn(folder, name), read(was)]
    if (!isPlain(value) || !isPlain(old)) return put(folder, name, old)
    for (const key of Object.keys(value)) delete value[key]
    Object.assign(value, old)
  }
}
