/** Ids are texts and compared exactly. */
export type Id = string
/** UTC with milliseconds and "Z"; compared as text, so always in this one form. */
export type Iso = string
/** Whether the mark of a record's last change tells the time as well: that is up to the server. */
export const isTime = (mark: unknown) => typeof mark === 'string' && /^\d{4}-\d\d-\d\dT/.test(mark)
/** Milliseconds since 1970. */
export type Ms = number
/**
 * When a record was changed last. It goes along with each change: the server refuses one whose editor hasn't seen what
 * others have saved.
 */
export interface Dated {
  lastModified?: Iso
}
/** A text in several languages, by language code. */
export type Multilingual = Record<string, string>

/** A wall-clock time without a zone; `month` runs from 0 to 11, without `hour` it is a whole day. */
export interface ServerDate {
  year: number
  month: number
  day: number
  hour?: number
  minute?: number
}

/** Who holds one role in a group, channel, calendar or map. */
export interface Restriction {
  userIds: Id[]
  userGroupIds: Id[]
  emails?: string[]
}

/** Who reads, who writes and who runs a record. */
export const rolesOf = <T>(record: Record<'readerRestriction' | 'authorRestriction' | 'ownerRestriction', T>) => [
  record.readerRestriction,
  record.authorRestriction,
  record.ownerRestriction,
]

/** Who may do something: everybody when the list is empty, else administrators, alone or with superiors. */
export type Protection = ('ADMIN' | 'SUPERIOR')[]

/** A record in which each of its fields stands, also one that may be without a value: the compiler names whoever forgets a field. */
export type Whole<T> = { [Field in keyof Required<T>]: T[Field] }
