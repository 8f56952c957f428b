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
import { recordOfText, withRecordText, type Readers } from './recordText'
import type { Uploads } from './uploads'

/** What is kept of a part: the text of a record, or the kind of a folder. */
export type Row = [path: string, text: string]

export interface Change {
  path: string
  /** Without one the part is gone, with all that lay in it. */
  text?: string
  /** The records in whose place it comes. */
  was: string[]
  /** To be called once it is kept … */
  settle(): void
  /** … or if it can't be. */
  undo(): void
}

/** What is kept of a folder, by name. */
type Parts = Map<string, string | KeptFolder>
interface KeptFolder {
  folder: Folder
  parts: Parts
}

/** The kind of a large Map's own row. Its path is that of the record in which it was first met, with a number. */
const LARGE = 'large'

const keptOf = (folder: Folder): KeptFolder => ({ folder, parts: new Map() })
const escaped = (name: string) => name.replace(/[%/#\0]/g, encodeURIComponent)

function* textsIn(was: string | KeptFolder | undefined): Iterable<string> {
  if (typeof was === 'string') yield was
  else for (const part of was?.parts.values() ?? []) yield* textsIn(part)
}

/** Knows what is kept of the data, and finds out what has changed since. */
export function openRecords(uploads: Pick<Uploads, 'written' | 'read'>) {
  const root = keptOf({})
  const largeMaps = new Map<string, LargeMap<unknown>>()
  const paths = new Map<LargeMap<unknown>, string>()
  let lastNumber = 0

  function keepLarge(path: string, map: LargeMap<unknown>) {
    largeMaps.set(path, map)
    paths.set(map, path)
    lastNumber = Math.max(lastNumber, Number(path.slice(path.lastIndexOf('#') + 1)))
    return map
  }
  function forgetLarge(path: string, map: LargeMap<unknown>) {
    largeMaps.delete(path)
    paths.delete(map)
  }

  const readers: Readers = {
    upload: uploads.read,
    large: (path) => largeMaps.get(path) ?? keepLarge(path, new LargeMap()),
  }
  const read = (text: string) => recordOfText(text, readers)

  /** Builds the data from what is kept of it. */
  function readRows(rows: Iterable<Row>): Folder {
    const folders = new Map([['', root]])
    for (const [path, text] of rows) {
      const end = path.lastIndexOf('/')
      const above = path.slice(0, Math.max(end, 0))
      const name = decodeURIComponent(path.slice(end + 1))
      if (text === LARGE) readers.large(path)
      else if (largeMaps.has(above)) largeMaps.get(above)!.set(name, read(text)!)
      else {
        const { folder, parts } = folders.get(above)!
        const inside = text in newFolder ? keptOf(newFolder[text as FolderKind]()) : undefined
        if (inside) folders.set(path, inside)
        put(folder, name, inside ? inside.folder : read(text))
        parts.set(name, inside ?? text)
      }
    }
    for (const map of largeMaps.values()) map.settle()
    return root.folder
  }

  function findChanges(data: Folder): Change[] {
    const changes: Change[] = []
    /** The large Maps that some record holds. */
    const held = new Map<LargeMap<unknown>, string>()
    /** Where the record lies that is being written. */
    let place: [above: string, name: string] | undefined

    function pathOf(map: LargeMap<unknown>) {
      if (!place) throw new Error('a large Map lies in another one')
      const [above, name] = place
      const path = held.get(map) ?? paths.get(map) ?? `${above}${escaped(name)}#${++lastNumber}`
      held.set(map, path)
      return path
    }

    withRecordText({ upload: uploads.written, large: pathOf }, (textOf) => {
      compare(data, root.parts, '')
      place = undefined
      for (const [map, path] of held) compareLarge(map, path)
      for (const [path, map] of largeMaps) if (!held.has(map)) dropLarge(map, path)

      function compare(folder: Folder, parts: Parts, above: string) {
        let count = 0
        for (const [name, value] of partsOf(folder)) {
          count++
          const was = parts.get(name)
          if (isFolder(value, folder)) {
            const isSame = typeof was === 'object' && kindOf(was.folder) === kindOf(value)
            const inside = isSame ? was : keptOf(value)
            if (!isSame) note(folder, parts, name, above, kindOf(value), inside)
            compare(value, inside.parts, `${above}${escaped(name)}/`)
          } else {
            place = [above, name]
            const text = textOf(value)
            if (text !== was) note(folder, parts, name, above, text, text)
          }
        }
        if (count === parts.size) return
        for (const name of parts.keys()) if (partIn(folder, name) === undefined) note(folder, parts, name, above)
      }

      function compareLarge(map: LargeMap<unknown>, path: string) {
        const isKept = paths.has(map)
        if (!isKept)
          changes.push({ path, text: LARGE, was: [], settle: () => keepLarge(path, map), undo: () => undefined })
        for (const name of isKept ? map.before.keys() : map.keys()) {
          const [value, before] = [map.get(name), isKept ? map.before.get(name) : undefined]
          const text = value === undefined ? undefined : textOf(value)
          const was = before === undefined ? [] : [textOf(before)]
          const undo = () => isKept && map.undo()
          changes.push({ path: `${path}/${escaped(name)}`, text, was, settle: () => map.settle(), undo })
        }
      }

      function dropLarge(map: LargeMap<unknown>, path: string) {
        const was = Array.from(map.values(), textOf)
        changes.push({ path, was, settle: () => forgetLarge(path, map), undo: () => map.undo() })
      }
    })
    return changes

    function note(
      folder: Folder,
      parts: Parts,
      name: string,
      above: string,
      text?: string,
      next?: string | KeptFolder,
    ) {
      const was = parts.get(name)
      const path = above + escaped(name)
      const undo = () => restore(folder, parts, name)
      if (!next || typeof was === 'object')
        changes.push({ path, was: [...textsIn(was)], settle: () => parts.delete(name), undo })
      if (next)
        changes.push({
          path,
          text,
          was: typeof was === 'string' ? [was] : [],
          settle: () => parts.set(name, next),
          undo,
        })
    }
  }

  /** Others may hold the same record: where it has parts, it gets those back. */
  function restore(folder: Folder, parts: Parts, name: string) {
    const was = parts.get(name)
    if (was === undefined) return take(folder, name)
    const [value, old] = [partIn(folder, name), typeof was === 'string' ? read(was) : was.folder]
    if (typeof was === 'string' && isPlain(value) && isPlain(old)) {
      for (const key of Object.keys(value)) delete value[key]
      Object.assign(value, old)
    } else put(folder, name, old)
    if (value === undefined) restoreOrder(folder, parts.keys())
  }

  return { readRows, findChanges }
}

function restoreOrder(folder: Folder, names: Iterable<string>) {
  for (const name of names) {
    const value = partIn(folder, name)
    if (value === undefined) continue
    take(folder, name)
    put(folder, name, value)
  }
}
