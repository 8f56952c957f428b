/*
 * Describes the records of users and user groups; there are only types here and nothing runs.
 */
import type { Id, Iso, Multilingual, Protection } from '../records'

/**
 * Spells out ten optional text fields, `custom1` to `custom10`, so that a key such as `custom11`
 * fails to compile.
 */
export type CustomValues = { [slot in `custom${1 | 2 | 3 | 4 | 5 | 6 | 7 | 8 | 9 | 10}`]?: string }

export interface User extends CustomValues {
  id: Id
  /** The address to sign in with. */
  username?: string
  email?: string
  mobilePhoneNumber?: string
  emailExists: boolean
  mobilePhoneNumberExists: boolean
  firstname?: string
  lastname?: string
  alias?: string
  state: 'CONFIRMED' | 'INVITED' | 'DELETED'
  invitationSent: boolean
  enabled: boolean
  admin: boolean
  superior: boolean
  notSearchable: boolean
  tosRequired: boolean
  outboundAuthenticationEnabled: boolean
  invitedBy?: Id
  role?: 'ADMIN' | 'SUPERIOR'
  language: string
  /**
   * When this is missing or empty, `ZvTranslationService` takes the browser's language if the
   * organisation offers it, and otherwise "en".
   */
  languageTranslation?: string
  timezone?: string
  tosVersion?: string
  createdAt: Iso
  lastModified: Iso
}

export interface UserGroup {
  id: Id
  title: Multilingual
  description: Multilingual
  additionalUserIds: Id[]
  /** Option ids by field ("custom2"): all fields must match, one option each is enough. */
  userVisibility?: Record<string, Id[]>
  readProtection: Protection
}
