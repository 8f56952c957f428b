import { zvRemoteLogger } from '@/shell/remoteLogger'
import type { PlaceDetails } from '@/ui/map/mapProvider'

/** A place as a profile holds it, with the text that the user has picked. */
export interface PlaceFieldValue extends PlaceDetails {
  displayName: string
}

/** Reads the value of a profile field that holds a place; nothing when there is none or it can't be read. */
export function placeIn(json: string | undefined): PlaceFieldValue | undefined {
  if (!json?.startsWith('{')) return undefined
  try {
    return JSON.parse(json)
  } catch (error) {
    zvRemoteLogger.error('EditCustomFieldController: Error parsing custom field with type address', error)
    return undefined
  }
}

/** What people read of such a value. An import brings addresses as plain texts, which have no place on the map. */
export const addressIn = (value = '') => placeIn(value)?.displayName ?? value
