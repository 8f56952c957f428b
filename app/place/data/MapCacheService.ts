import { caches } from '@/shell/caches'
import { appEvents } from '@/shell/events'
import type { Dated, Id } from '@/shell/records'
import { UserService } from '@/shell/session/UserService'
import { isReplacingText } from '@/tenant/mergeChanges'
import { openDialog } from '@/ui/modal/openDialog'
import { saveMerged } from '@/ui/modal/saveMerged'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import { mayFindPeople } from '@/user/search/mayFindPeople'
import { byName } from '@/content/byName'
import { changeEntries } from '@/content/changeEntries'
import { newestEntry } from '@/content/newestEntry'
import type { MapEntry, MapView, NewMapEntry } from './Map'
import { mapCache, MapDataService, wrapMap } from './mapCache'

const { list, find, refresh, clearCache, loadingState, mayEdit } = mapCache

const mayEditEntries = (map: Pick<MapView, 'id'>) => mayEdit(map) || UserService.isMapAuthor(map.id)
const change = (id: Id, request: () => Promise<MapView>, failure: string, written?: Partial<MapEntry>) =>
  changeEntries(
    mapCache,
    { mayWrite: () => mayEditEntries({ id }), record: () => find(id)?.map },
    request,
    failure,
    written,
  )
/** Whether a location can be changed here: the places of users come from their profiles. */
const isEditable = ({ userId, automatic }: MapEntry) => !userId && !automatic
/**
 * The locations that the user may see. Where people are belongs to the directory: without one they aren't on maps either,
 * whatever the server sends.
 */
const shownEntries = ({ entries }: Pick<MapView, 'entries'>) => (mayFindPeople() ? entries : entries.filter(isEditable))

/** A link asks for the editor of a location, or of a new one when there is no such location any more. */
async function editLocation({ mapId, entryId }: { mapId: Id; entryId: Id }) {
  if (!find(mapId)) await refresh().catch(() => undefined) // the link can have started the app
  const map = find(mapId)?.map
  const location = map?.entries.find((entry) => entry.entryId === entryId)
  if (!map || !mayEditEntries(map) || (location && !isEditable(location))) return
  const dialog = ZvModalService.showAddOrEditLocation({ map, location })
  void openDialog(dialog, 'MapCacheService: Error opening the editor of a location')
}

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
    async load() {
      await mapCache.reload()
      return newestEntry(find(mapId)?.map, edited.entryId)
    },
    isReplacing: (...versions) => isReplacingText(...(versions.map(textsOf) as Parameters<typeof isReplacingText>)),
    send: (merged) => change(mapId, () => MapDataService.saveEntry(mapId, merged), 'saving a location', merged),
  })

/**
 * The organisation's maps. Everything that begins with "get" is live: templates and computed values follow it. What changes
 * something tells the user when it fails, and fails then.
 */
export const MapCacheService = {
  start() {
    mapCache.start()
    appEvents.on('app-config:edit-location', editLocation)
    appEvents.on('user:gone', mapCache.reload) // maps show where people are
    caches.MapCacheService = { clearCache }
  },
  clearCache,

  /** By their names. */
  getCachedMaps: () => byName(list(), ({ mapDisplayName }) => mapDisplayName),
  getCachedMap: find,
  /** For `listState`. */
  getMapsLoadingState: loadingState,
  /** Visitors get those of the public area. */
  refreshMaps: refresh,
  /** Authors, owners and administrators add and change locations. */
  mayEditEntries,
  isEditable,
  shownEntries,
  mayEdit,

  /* Each gives the map as it is now. */
  addMapEntry: (mapId: Id, entry: NewMapEntry) =>
    change(mapId, () => MapDataService.addEntry(mapId, entry), 'creating a location', entry),
  saveMapEntry,
  deleteMapEntry: (mapId: Id, entryId: Id) =>
    change(mapId, () => MapDataService.removeEntry(mapId, entryId), 'deleting a location'),

  markMapAsFavorite: mapCache.markAsFavorite,
  createMap: mapCache.create,
  updateMap: mapCache.update,
  deleteMap: ({ id }: Pick<MapView, 'id'>) => mapCache.remove(id),
  loadMapsForAdminRealm: async () => byName(await mapCache.loadAll(), (map) => wrapMap(map).mapDisplayName),
  initMapForAppAdminRealm: wrapMap,
}
