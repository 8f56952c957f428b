import { router } from '@/shell/router'
import { UserService } from '@/shell/session/UserService'
import { nameOf } from '@/user/custom-fields/customFields'
import { recordCache } from '@/content/recordCache'
import { recordCalls } from '@/content/recordCalls'
import { shortName } from '@/ui/utilities/shortened'
import type { MapView, MapWrapper } from './Map'

export const MapDataService = recordCalls<MapView>('mapview')

/** The map whose page is on screen. */
export function openMapId() {
  const { name, params } = router.currentRoute.value
  return name === 'home.main.map' ? params.mapId : undefined
}

export const mapCache = recordCache<MapView, MapWrapper>({
  name: 'maps',
  key: 'mapMetaData',
  calls: MapDataService,
  wrap: (map) => ({ map, mapDisplayName: shortName(nameOf(map.names)) }),
  recordOf: ({ map }) => map,
  displayNameOf: ({ mapDisplayName }) => mapDisplayName,
  part: 'maps',
  isOpen: (id) => openMapId() === id,
  isOwner: UserService.isMapOwner,
})

export const mayEditEntries = (map: Pick<MapView, 'id'>) => mapCache.mayEdit(map) || UserService.isMapAuthor(map.id)
