/*
 * Builds the cache of maps on top of the 'mapview' calls, wraps each map with its shortened
 * display name, and answers who may change a map's locations.
 */
import { openId } from '@/navigation/places'
import { UserService } from '@/shell/session/UserService'
import { nameOf } from '@/user/custom-fields/customFields'
import { recordCache } from '@/content/recordCache'
import { recordCalls } from '@/content/recordCalls'
import { shortName } from '@/ui/utilities/shortened'
import type { MapView, MapWrapper } from './Map'

export const MapDataService = recordCalls<MapView>('mapview')

export const mapCache = recordCache<MapView, MapWrapper>({
  name: 'maps',
  key: 'mapMetaData',
  calls: MapDataService,
  wrap: (map) => ({ map, mapDisplayName: shortName(nameOf(map.names)) }),
  recordOf: ({ map }) => map,
  displayNameOf: ({ mapDisplayName }) => mapDisplayName,
  part: 'maps',
  isOpen: (id) => openId('map') === id,
  isOwner: UserService.isMapOwner,
})

/**
 * Who may not edit the map itself can still change its locations as its author. The id is enough
 * to ask.
 */
export const mayEditEntries = (map: Pick<MapView, 'id'>) => mapCache.mayEdit(map) || UserService.isMapAuthor(map.id)
