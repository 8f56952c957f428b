/*
 * Hands a place's id to the map provider, which finds the details.
 */
import type { Id } from '@/shell/records'
import { mapProvider } from './mapProvider'

/** Answers questions about places. */
export const ZvGoogleMapsMapService = {
  getPlaceDetailsForPlaceId: (placeId: Id) => mapProvider.getPlaceDetails(placeId),
}
