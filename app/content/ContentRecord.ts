import type { Id, Multilingual, Restriction } from '@/shell/records'

/** What the organisation's calendars, maps and links have in common. */
export interface ContentRecord {
  id: Id
  names: Multilingual
  /** Shown to users. */
  activeInInternalArea: boolean
  /** Shown to visitors. */
  activeInPublicArea: boolean
  /** One of the user's own favourites. */
  favorite: boolean
  /** Who may see it. */
  readerRestriction: Restriction
}

/** With entries that authors write, in colours of its own. */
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
  /** Absent until it has been saved. */
  typeId?: Id
  /** What an editor knows a new one by until then. */
  tempId?: number
  /** "#rrggbb" */
  color: string
  names?: Multilingual
}
