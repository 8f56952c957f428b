import type { Dated, Id } from '@/shell/records'
import { entryWrites } from '@/content/entryWrites'
import { isReplacingText } from '@/tenant/mergeChanges'
import { saveMerged } from '@/ui/modal/saveMerged'
import type { MapEntry, MapView, NewMapEntry } from './Map'
import { mapCache, MapDataService, mayEditEntries } from './mapCache'

const { change, loadNewest } = entryWrites(
  mapCache,
  (id) => mapCache.find(id)?.map,
  (id) => mayEditEntries({ id }),
)

/** The texts of a location, each by language. */
const textsOf = ({ infos }: MapEntry) => {
  const each = (name: 'title' | 'description') =>
    Object.fromEntries(Object.entries(infos).map(([language, info]) => [language, info[name]]))
  return { title: each('title'), description: each('description') }
}

/** `before` is the location as the user has found it. Nothing when they leave it to somebody else's text. */
const saveMapEntry = (mapId: Id, edited: MapEntry, before: MapEntry) =>
  saveMerged<MapEntry & Dated, MapView>({
    before,
    edited,
    load: () => loadNewest(mapId, edited.entryId),
    isReplacing: (...versions) => isReplacingText(...(versions.map(textsOf) as Parameters<typeof isReplacingText>)),
    send: (merged) => change(mapId, () => MapDataService.saveEntry(mapId, merged), 'saving a location', merged),
  })

/** What people do with the locations of a map. Each gives the map as it is now. */
export const locationChanges = {
  addMapEntry: (mapId: Id, entry: NewMapEntry) =>
    change(mapId, () => MapDataService.addEntry(mapId, entry), 'creating a location', entry),
  saveMapEntry,
  deleteMapEntry: (mapId: Id, entryId: Id) =>
    change(mapId, () => MapDataService.removeEntry(mapId, entryId), 'deleting a location'),
}
