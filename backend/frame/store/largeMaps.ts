import { LargeMap } from './large'
import { largeMapsIn } from './recordText'
import { escaped, type Change } from './rows'

/** The kind of a large Map's own row. */
export const LARGE = 'large'

/** What is kept of large Maps. Records name them by their paths: that of the record in which each was first met, with a number. */
export function openLargeMaps() {
  const maps = new Map<string, LargeMap<unknown>>()
  const paths = new Map<LargeMap<unknown>, string>()
  /** How many records hold each. */
  const holders = new Map<string, number>()
  let lastNumber = 0
  /** Those that aren't kept yet. */
  let added = new Map<LargeMap<unknown>, string>()

  function keep(path: string, map: LargeMap<unknown>) {
    maps.set(path, map)
    paths.set(map, path)
    lastNumber = Math.max(lastNumber, Number(path.slice(path.lastIndexOf('#') + 1)))
    return map
  }

  function forget(path: string, map: LargeMap<unknown>) {
    maps.delete(path)
    paths.delete(map)
    holders.delete(path)
  }

  function count(text: string, by: 1 | -1, counts = holders) {
    for (const path of largeMapsIn(text)) counts.set(path, (counts.get(path) ?? 0) + by)
  }

  /** What has changed in them, and which ones come or go with the changes of records. */
  function findChanges(records: Change[], textOf: (record: unknown) => string): Change[] {
    const changes: Change[] = []
    for (const [map, path] of added) {
      changes.push({ path, text: LARGE, was: [], settle: () => keep(path, map), undo: () => undefined })
      for (const [name, value] of map) note(map, path, name, value)
    }
    for (const [path, map] of maps)
      if (map.before.size) for (const [name, before] of map.before) note(map, path, name, map.get(name), before)
    const differences = new Map<string, number>()
    for (const { text = '', was } of records) {
      count(text, 1, differences)
      for (const before of was) count(before, -1, differences)
    }
    for (const [path, difference] of differences) {
      const map = maps.get(path)
      if (!map || holders.get(path)! + difference > 0) continue
      const was = Array.from(map.values(), textOf)
      changes.push({ path, was, settle: () => forget(path, map), undo: () => undefined })
    }
    added = new Map()
    return changes

    function note(map: LargeMap<unknown>, above: string, name: string, value: unknown, before?: unknown) {
      const text = value === undefined ? undefined : textOf(value)
      const was = before === undefined ? [] : [textOf(before)]
      const undo = () => maps.has(above) && map.undo()
      changes.push({ path: `${above}/${escaped(name)}`, text, was, settle: () => map.settle(), undo })
    }
  }

  return {
    has: (path: string) => maps.has(path),
    /** A record can name one before its own row comes. */
    at: (path: string) => maps.get(path) ?? keep(path, new LargeMap()),
    /** The path by which a record names one, which lies in that record if it is new. */
    pathOf(map: LargeMap<unknown>, record: string) {
      if (!paths.has(map) && !added.has(map)) added.set(map, `${record}#${++lastNumber}`)
      return paths.get(map) ?? added.get(map)!
    },
    /** To be called for the text of each record that is kept from now on, or no more. */
    count: (text: string, by: 1 | -1) => count(text, by),
    findChanges,
    /** To be called when all was read. */
    settle() {
      for (const map of maps.values()) map.settle()
    },
  }
}
