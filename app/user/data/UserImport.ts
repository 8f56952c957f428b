import type { Id, Iso, Multilingual } from '@/shell/records'

export interface UserImportDefinition {
  fieldId: number
  fieldName: string
  type:
    | 'NO_MAPPING'
    | 'ID'
    | 'ACTION'
    | 'LANGUAGE'
    | 'LOGIN_EMAIL_ADDRESS'
    | 'LOGIN_MOBILE_PHONE_NUMBER'
    | 'FIRSTNAME'
    | 'LASTNAME'
    | 'CUSTOM_FIELD'
  customFieldId?: string
  /** Tells the field from a later one with its number. */
  fieldCreatedAt?: Iso
  /** The column by which users are recognised. */
  refId?: boolean
  /** Which option each text of the table stands for. */
  multiAttributeMappings?: { original: string; id?: string }[]
}

/** Why a row wasn't taken. */
export interface ImportError {
  /** In the server's own words, or the end of a key among `users.import_error`. */
  value: string
  /** The value or person that such a text names. */
  about?: string
  fieldNames?: Multilingual
}

export interface UserImportRecord {
  data: { fieldId: string; value: string }[]
  code?: string
  state?: string
  errors?: ImportError[]
  // These stand only in an export.
  userState?: string
  userInvitationCode?: string
  userInvitationSent?: boolean
  userEnabled?: boolean
  userRole?: string
}

/** What a new table consists of. */
export interface UserImportMetaData {
  filename: string
  definitions: UserImportDefinition[]
  records: UserImportRecord[]
}

export interface UserImportHeader {
  id: Id
  filename: string
  lastModified: Iso
  state:
    | 'DRAFT'
    | 'RUN_WITHOUT_INVITATION'
    | 'RUN_INVITATION'
    | 'DONE_RUN_WITHOUT_INVITATION'
    | 'DONE_RUN_WITH_INVITATION'
    | 'DONE_RUN_INVITATION'
    | 'ERROR'
    | 'CANCEL'
  countTotal: number
  countCreated: number
  countInvited: number
  countUpdated: number
  countActivated: number
  countDeactivated: number
  countDeleted: number
  countError: number
  /** Who couldn't be invited without an address, and who stays deactivated. Other servers don't count them. */
  countUnreached?: number
  countLockedOut?: number
}

/** A table of users, as read from a file or exported. */
export type UserImportData = UserImportHeader & UserImportMetaData

export type UserImportAction = 'RUN' | 'RUN_AND_INVITE' | 'INVITE' | 'CANCEL'

/** The options that a cell names: there can be several. */
export const partsOf = (value: string) => value.split(';').map((part) => part.trim())

/** The name of an option as cells have it, where ";" stands between two. */
export const nameInCell = (name = '') => name.trim().replaceAll(';', ',')

/** A number as it is compared: spreadsheets drop zeros before it, and imports have once kept "1,234" as they show it. */
export const withoutZeros = (value?: string) => value?.replace(/^0+(?=\d+$)|,(?=\d{3}(,|$))/g, '')
