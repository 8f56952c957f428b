import { caches } from '@/shell/caches'
import { appEvents } from '@/shell/events'
import type { Id } from '@/shell/records'
import { openDialog } from '@/ui/modal/openDialog'
import { whenUsed } from '@/ui/modal/whenUsed'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import { mayFindPeople } from '@/user/search/mayFindPeople'
import { byName } from '@/content/byName'
import type { MapEntry, MapView, MapWrapper } from './Map'
import { mapCache, mayEditEntries } from './mapCache'

const { find, refresh } = mapCache
const nameOf = ({ mapDisplayName }: MapWrapper) => mapDisplayName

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
  void openDialog(ZvModalService.showAddOrEditLocation({ map, location }))
}

/**
 * The organisation's maps, by their names; visitors have those of the public area. What changes something tells the user when it
 * fails, and fails then.
 */
export const MapCacheService = {
  ...mapCache,
  start() {
    mapCache.start()
    appEvents.on('app-config:edit-location', editLocation)
    appEvents.on('user:gone', mapCache.reload) // maps show where people are
    caches.MapCacheService = { clearCache: mapCache.clearCache }
  },
  list: () => byName(mapCache.list(), nameOf),
  loadAll: async () => byName(await mapCache.loadAll(), (map) => nameOf(mapCache.wrap(map))),
  /** Authors, owners and administrators add and change locations. */
  mayEditEntries,
  isEditable,
  shownEntries,

  ...whenUsed(
    async () => (await import('./locationChanges')).locationChanges,
    'addMapEntry',
    'saveMapEntry',
    'deleteMapEntry',
  ),
}
