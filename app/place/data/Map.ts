import type { Id } from '@/shell/records'
import type { EntryType, RecordWithEntries } from '@/content/ContentRecord'

export interface MapLocationType extends EntryType {
  /** On a map of users: the option of its profile field whose holders stand there in this colour. */
  multiSelectAttributeId?: Id
}

/** What a location says in one language. */
export interface MapEntryInfo {
  title: string
  address: string
  latitude: number
  longitude: number
  phone?: string
  email?: string
  link?: string
  /** Plain text. */
  description?: string
}

/** One location of a map. */
export interface MapEntry {
  entryId: Id
  typeId?: Id
  /** The user whose place it is. */
  userId?: Id
  /** The location comes from a user's profile and can't be edited. */
  automatic?: boolean
  /** By language. */
  infos: Record<string, MapEntryInfo>
}
/** The server gives the id. */
export type NewMapEntry = Omit<MapEntry, 'entryId'> & {
  entryId?: Id
  /** The editor's number for the location: sent again after a lost answer, it stays one. */
  cmId?: string
}

/** A map that the organisation keeps for its people. */
export interface MapView extends RecordWithEntries<MapLocationType, MapEntry> {
  /** The map also shows where the users are; holds from its creation on. */
  userLocationEnabled: boolean
  /** The profile field that gives users their colour there. */
  customFieldId?: string
}
/** The server gives the id. */
export type NewMapView = Omit<MapView, 'id'> & { id?: Id }

/** A map that the user may see, with what the app derives for showing it. */
export interface MapWrapper {
  map: MapView
  mapDisplayName: string
}
