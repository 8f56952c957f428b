import type { Component } from 'vue'
import type { Id } from '@/shell/records'
import { findPlaces, findPosition, getPlaceDetails } from './builtIn/places'
import { partWhenNeeded } from '../modal/partWhenNeeded'

/** In degrees. */
export interface Position {
  latitude: number
  longitude: number
}

/** The middle of a map, and how near it is: at 0 the world is 256 pixels wide, with each level twice as much. */
export interface MapView extends Position {
  zoom: number
}

export interface MapPin extends Position {
  id: Id
  title: string
  /** "#rrggbb" */
  color: string
  /** A letter in its head. */
  sign?: string
  /** A text below the pin, which then always shows by itself. */
  caption?: string
}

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
  /** Where an address lies; nothing when there is no such place. */
  findPosition(address: string): Promise<Position | undefined>
  /**
   * Marks one place; it has the properties `latitude`, `longitude` and `title`, and fills the box that it gets. With a
   * `radius`, in metres, it shows the whole circle round the place.
   */
  map: Component
  /**
   * A map that people move and zoom, with many pins; it fills the box that it gets. Properties: `pins`, `title`, `view`, to
   * which it goes whenever that is another one, and `selected`, the id of the pin whose details are open (`v-model`). They
   * stand in the slot.
   */
  pinMap: Component
}

/** The provider in use. The built-in one knows a few places and works without any outside service. */
export const mapProvider: MapProvider = {
  findPlaces,
  getPlaceDetails,
  findPosition,
  map: partWhenNeeded(() => import('./builtIn/LocatorMap.vue')),
  pinMap: partWhenNeeded(() => import('./builtIn/PinMap.vue')),
}
