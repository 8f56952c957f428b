import { fromBottom } from '@/ui/modal/ZvModalService'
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
  showAddOrEditMap: fromBottom<EditMapParameters, true>(() => import('./edit/EditMap.vue')),
  /** Gives the map as the server has it after a change. */
  showAddOrEditLocation: fromBottom<EditLocationParameters, MapView>(() => import('./edit/EditLocation.vue')),
}
