import type { Dated, Id, Multilingual, Restriction } from '@/shell/records'

/** What the organisation's calendars, maps and links have in common. */
export interface ContentRecord extends Dated {
  id: Id
  names: Multilingual
  /** Users see the record. */
  activeInInternalArea: boolean
  /** Visitors see the record. */
  activeInPublicArea: boolean
  /** The record is one of the user's own favourites. */
  favorite: boolean
  /** Who may see the record. */
  readerRestriction: Restriction
}

/** A record with entries that authors write, in colours of its own. */
export interface RecordWithEntries<Type, Entry> extends ContentRecord {
  /** At least one. */
  types: Type[]
  entries: Entry[]
  /** Who may also write entries. */
  authorRestriction: Restriction
  /** Who may also change the record itself. */
  ownerRestriction: Restriction
}

/** A kind of entries. */
export interface EntryType {
  /** The server's id; absent until the type has been saved. */
  typeId?: Id
  /** The editor's number for a new type until then. */
  tempId?: number
  /** "#rrggbb" */
  color: string
  names?: Multilingual
}
