import type { Dated, Id, Iso, Multilingual, Protection } from '@/shell/records'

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
  /** The own choice about the directory; missing until there is one, see `isListed`. */
  notSearchable?: boolean
  tosRequired: boolean
  outboundAuthenticationEnabled: boolean
  invitedBy?: Id
  role?: 'ADMIN' | 'SUPERIOR'
  language: string
  languageTranslation?: string
  timezone?: string
  tosVersion?: string
  /** When the account was made, as by an import: its person may have registered much later, or not yet. */
  createdAt: Iso
  lastModified: Iso
}

/** What is shown of a user. */
export interface SmallProfile {
  userId: Id
  invitedByMe: boolean
  userDisplayName: string
  /** Not there for deleted users. */
  userDisplayNameShort?: string
  userSortName: string
  enabled: boolean
  deleted: boolean
  isConfirmed: boolean
  /** Known to the organisation, but not invited yet. */
  isCreated: boolean
  isInvited: boolean
  userPhoneNumberIsKnown: boolean
  userEmailAddressIsKnown: boolean
  profileAvatarImageUrl?: string
  /** The larger picture; for the signed-in user only. */
  profilePreviewImageUrl?: string
}

/** There is one such object per user. Lists, chats and dialogs hold the same one, and refreshes change it in place. */
export interface UserWrapper {
  user: User
  smallProfile: SmallProfile
  /** Stands in for a user who couldn't be loaded: only the id and the display name are there. */
  userLoadingError?: true
}

/** What a profile form sends; an absent value stays as it is. */
export interface UserProfile extends CustomValues, Dated {
  username?: string
  mobilePhoneNumber?: string
  alias?: string
  firstname?: string
  lastname?: string
  searchable: boolean
}

/** An absent filter lets everybody pass. */
export interface UserSearchFilter extends CustomValues {
  state?: User['state'] | ''
  invitationSent?: boolean
  enabled?: boolean
  role?: User['role'] | ''
  alias?: string
  firstname?: string
  lastname?: string
}

export interface UserSearchResult {
  allUsersFromServer: UserWrapper[]
  /** How many the server has found, which can be more than it sent. */
  fullCount: number
}

export interface UserGroup extends Dated {
  id: Id
  title: Multilingual
  description: Multilingual
  additionalUserIds: Id[]
  /** Option ids by field ("custom2"): all fields must match, one option each is enough. */
  userVisibility?: Record<string, Id[]>
  /** Whoever is in the organisation is in the group. Only the server makes such a group, and not every server does. */
  everybody?: boolean
  readProtection: Protection
}
