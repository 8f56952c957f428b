import { defineAsyncComponent, type Component } from 'vue'
import type { Id } from '@/shell/records'
import { findPlaces, getPlaceDetails } from './builtIn/places'

/** A place as the map provider knows it. Profiles store it as JSON, so the names are part of stored data. */
export interface PlaceDetails {
  googlePlaceId: Id
  latitude: number
  longitude: number
  street?: string
  streetNumber?: string
  subLocalityLevelOne?: string
  locality?: string
  countryCode?: string
}

/** A place that may be meant; `terms` are the parts of its name, the most specific one first. */
export interface PlacePrediction {
  placeId: Id
  terms: string[]
}

/** What the app needs to look up and show places. */
export interface MapProvider {
  findPlaces(text: string): Promise<PlacePrediction[]>
  getPlaceDetails(placeId: Id): Promise<PlaceDetails>
  /**
   * Marks one place; it has the properties `latitude`, `longitude` and `title`, and fills the box that it gets. With a
   * `radius`, in metres, it shows the whole circle round the place.
   */
  map: Component
}

/** The provider in use. The built-in one knows a few places and works without any outside service. */
export const mapProvider: MapProvider = {
  findPlaces,
  getPlaceDetails,
  map: defineAsyncComponent(() => import('./builtIn/LocatorMap.vue')),
}
