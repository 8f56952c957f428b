import { NavigationService } from '@/navigation/NavigationService'
import { areaOf, openId, type AreaType } from '@/navigation/places'
import type { ContentRecord } from './ContentRecord'

/** What `RecordEntry` asks about a record with a screen of its own. */
export const entryOf = (type: AreaType, { id, favorite }: Pick<ContentRecord, 'id' | 'favorite'>) => ({
  favorite,
  isOpen: openId(type) === id,
  place: { name: areaOf(type).state, params: { [areaOf(type).param!]: id } },
  onOpen: () => NavigationService.toArea(type, { id }),
})
