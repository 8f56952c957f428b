/*
 * Keeps a tree of what is stored beside the live data, and compares the two. Reading the rows
 * fills both trees at once; later the live one is walked against the kept one, and each difference
 * becomes a change. The kept tree takes a change in only when its `settle` is called, while `undo`
 * puts the live data back to what the kept tree holds. Records in large Maps have no entry in the
 * tree: their changes are asked for separately, after the walk.
 */
import { errorForTerminal, forTerminal } from '../terminal'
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
import { LARGE, openLargeMaps } from './largeMaps'
import { recordOfText, textOfRecord } from './recordText'
import { escaped, type Change, type Row } from './rows'
import { isAsIn, snapshotOf } from './snapshot'
import type { Uploads } from './uploads'

/**
 * A record that was just read has no snapshot yet; it gets one when a comparison finds its text
 * unchanged.
 */
interface KeptRecord {
  text: string
  snapshot?: unknown
}
interface KeptFolder {
  folder: Folder
  parts: Parts
}
type Kept = KeptRecord | KeptFolder
/** What is kept of a folder, by name. */
type Parts = Map<string, Kept>

const keptOf = (folder: Folder): KeptFolder => ({ folder, parts: new Map() })
const isKeptFolder = (kept: Kept | undefined): kept is KeptFolder => kept !== undefined && 'parts' in kept

function textsIn(kept: Kept | undefined): string[] {
  if (!kept) return []
  return isKeptFolder(kept) ? [...kept.parts.values()].flatMap(textsIn) : [kept.text]
}

/** Knows what is kept of the data, and finds out what has changed since. */
export function openRecords(uploads: Pick<Uploads, 'nameIn' | 'read'>) {
  const root = keptOf({})
  const large = openLargeMaps()
  const read = (text: string) => recordOfText(text, { upload: uploads.read, large: large.at })

  function readKept(text: string) {
    const record = read(text)
    if (record === null) throw new Error('nothing stands there')
    return record
  }

  /**
   * Builds the data from what is kept of it. A record that can't be read stays where it lies, and is missing in them: `onBroken`
   * hears of it.
   */
  function readRows(rows: Iterable<Row>, onBroken?: () => void): Folder {
    // Folders by path, so a folder's row must come before the rows in it. Without it, those rows
    // fail too and are left out.
    const folders = new Map([['', root]])
    for (const [path, text] of rows)
      try {
        readRow(path, text)
      } catch (error) {
        console.error(`What is kept as ${forTerminal(path)} can't be read, and is left out:`, errorForTerminal(error))
        onBroken?.()
      }
    large.settle()
    return root.folder

    function readRow(path: string, text: string) {
      // The path is cut before the name is decoded, so an encoded slash stays in the name.
      // "users/7" gives "users" and "7"; "users" alone gives "" and lies in the root.
      const end = path.lastIndexOf('/')
      const above = path.slice(0, Math.max(end, 0))
      const name = decodeURIComponent(path.slice(end + 1))
      if (text === LARGE) large.at(path)
      else if (large.has(above)) large.at(above).set(name, readKept(text)!)
      else {
        const { folder, parts } = folders.get(above)!
        const inside = text in newFolder ? keptOf(newFolder[text as FolderKind]()) : undefined
        if (inside) folders.set(path, inside)
        else large.count(text, 1)
        // This comes before the entry in `parts`: a record that can't be read then has none, and
        // isn't taken for one that was removed.
        put(folder, name, inside ? inside.folder : readKept(text))
        parts.set(name, inside ?? { text })
      }
    }
  }

  function findChanges(data: Folder): Change[] {
    const changes: Change[] = []
    /** Where the record lies that is being written. */
    let place: [above: string, name: string] | undefined
    const textOf = (record: unknown) =>
      textOfRecord(record, {
        upload: uploads.nameIn,
        large(map) {
          if (!place) throw new Error('a large Map lies in another one')
          return large.pathOf(map, place[0] + escaped(place[1]))
        },
      })
    compare(data, root.parts, '')
    // With no place set, a large Map found within a record of another one is refused by `textOf`.
    place = undefined
    return [...changes, ...large.findChanges(changes, textOf)]

    function compare(folder: Folder, parts: Parts, above: string) {
      // Counts the kept names that still have a value. With a, b and c kept and only a and c
      // found, 2 isn't 3, and the last loop looks for what has gone.
      let knownCount = 0
      for (const [name, value] of partsOf(folder)) {
        if (value === undefined) continue
        const was = parts.get(name)
        if (was) knownCount++
        if (isFolder(value, folder)) {
          const isSame = isKeptFolder(was) && kindOf(was.folder) === kindOf(value)
          const inside = isSame ? was : keptOf(value)
          if (!isSame) note(folder, parts, name, above, kindOf(value), inside)
          compare(value, inside.parts, `${above}${escaped(name)}/`)
        } else if (!was || isKeptFolder(was) || !isAsIn(was.snapshot, value)) {
          place = [above, name]
          const next = { text: textOf(value), snapshot: snapshotOf(value) }
          // The same text means nothing to write; the new snapshot spares the next comparison from
          // making the text again.
          if (was && !isKeptFolder(was) && was.text === next.text) was.snapshot = next.snapshot
          else note(folder, parts, name, above, next.text, next)
        }
      }
      if (knownCount === parts.size) return
      for (const name of parts.keys()) if (partIn(folder, name) === undefined) note(folder, parts, name, above)
    }

    // Without `text` and `next` the change is a removal. `parts` stays untouched until `settle`.
    function note(folder: Folder, parts: Parts, name: string, above: string, text?: string, next?: Kept) {
      const kept = parts.get(name)
      const isOther = next !== undefined && isKeptFolder(kept)
      if (isOther) note(folder, parts, name, above) // all that lay in it goes first
      // The removal noted just before already takes these texts off the count; listing them again
      // would count them down twice.
      const was = isOther ? [] : textsIn(kept)
      const settle = () => {
        for (const before of was) large.count(before, -1)
        if (text) large.count(text, 1)
        if (next) parts.set(name, next)
        else parts.delete(name)
      }
      changes.push({ path: above + escaped(name), text, was, settle, undo: () => restore(folder, parts, name) })
    }
  }

  /** Others may hold the same record: where it has parts, it gets those back. */
  function restore(folder: Folder, parts: Parts, name: string) {
    const kept = parts.get(name)
    if (!kept) return take(folder, name)
    const [value, before] = [partIn(folder, name), isKeptFolder(kept) ? kept.folder : read(kept.text)]
    if (!isKeptFolder(kept) && isPlain(value) && isPlain(before)) {
      // Fields added since must go as well: {name: 'b', extra: 1} becomes {name: 'a'} again, in
      // the same object that others hold.
      for (const key of Object.keys(value)) delete value[key]
      Object.assign(value, before)
    } else put(folder, name, before)
    if (value === undefined) restoreOrder(folder, parts.keys())
  }

  return { readRows, findChanges }
}

/**
 * Taking each value out and putting it in again moves it to the end: b, c, a with the names a, b,
 * c becomes a, b, c.
 */
function restoreOrder(folder: Folder, names: Iterable<string>) {
  for (const name of names) {
    const value = partIn(folder, name)
    if (value === undefined) continue
    take(folder, name)
    put(folder, name, value)
  }
}
