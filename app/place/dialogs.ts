import { coming } from '@/ui/modal/ZvModalService'
import type { MapEntry, MapView } from './data/Map'

export interface EditMapParameters {
  /** Absent for a new map. */
  map?: MapView
  /** Whether a new map shows the places of users. */
  userLocationEnabled?: boolean
}
export interface EditLocationParameters {
  map: MapView
  /** Absent for a new location. */
  location?: MapEntry
}

export const dialogs = {
  showAddOrEditMap: coming<EditMapParameters, 'map_updated_or_created' | 'map_deleted'>(),
  /** Gives the map as the server has it after a change. */
  showAddOrEditLocation: coming<EditLocationParameters, MapView>(),
}

type Rows = typeof dialogs
declare module '@/ui/modal/ZvModalService' {
  interface Dialogs extends Rows {}
}
