import type { Dated, Id, Iso, Multilingual, Protection } from '@/shell/records'

export interface MultiSelectAttribute {
  multiSelectAttributeId: Id
  tempIdUntilEntityWasSaved?: string
  names: Multilingual
  position: number
  imageUrls?: { en: string }
  readProtection: Protection
  writeProtection: Protection
  /** Who holds this option is a superior. */
  executeFunctionSetRoleSuperior: boolean
  /** Who holds this option is listed in the directory. */
  executeFunctionEnableFlagCanBeFoundByAllUsers: boolean
  outboundAuthenticationMapping?: string
}

export interface UserProfileCustomField extends Dated {
  /** From 1 to 10: users have their values in `custom1` to `custom10`. */
  customFieldId: number
  /** Tells the field from a deleted one whose number it has got. */
  createdAt?: Iso
  /** The number that the field's creator has given it: sent again after a lost answer, it stays one field. */
  cmId?: string
  position: number
  names: Multilingual
  type: 'text' | 'multi-select' | 'email' | 'tel' | 'url' | 'longitude-latitude'
  enabled: boolean
  mandatory: boolean
  unique: boolean
  /** The field identifies users in imports. */
  refId: boolean
  multiFactorAuth: boolean
  readProtection: Protection
  writeProtection: Protection
  outboundAuthenticationMapping?: string
  /** The field shows when the user holds one of these options of another field; an empty record hides it. */
  visibility?: Record<string, Id[]>
  multiSelectAttributes?: MultiSelectAttribute[]
}

/** The colours that fall back to one of the same name with "Default" behind it. */
export const designColors = [
  'primaryColorLight',
  'secondaryColorLight',
  'primaryColorMenu',
  'secondaryColorMenu',
  'primaryColorMenuDark',
  'secondaryColorMenuDark',
  'topBarBackgroundColor',
  'topBarButtonPrimaryColor',
  'topBarButtonSecondaryColor',
  'noticeColor',
  'warningColor',
  'externalLinkColor',
  'titleColorDashboardArticle',
] as const
export type DesignColor = (typeof designColors)[number]

/** Colours that are added each time a record is applied; nobody edits them. */
type DerivedColors = { [color in DesignColor as `${color}Default`]?: string } & {
  backgroundColorSchemeDefault?: string[]
  /** The seven background colours of groups and channels, by their colour index. */
  backgroundColorSchemeMerge?: string[]
  backgroundColorSchemeLightDefault?: string[]
  backgroundColorSchemeLightMerge?: string[]
}

/** What administrators edit with the settings. An absent switch is off, an absent or empty text is not set. */
export interface TenantSettings extends Partial<Record<DesignColor, string>> {
  title?: string

  createGroupProtection?: Protection
  createRapidGroupProtection?: Protection
  showUserDirectoryProtection?: Protection
  userChangeNameProtection?: Protection
  inviteNotRegisteredUsersProtection?: Protection
  deactivateUserSuperiorEnabled?: boolean
  deleteUserSuperiorEnabled?: boolean
  editUserProfileSuperiorEnabled?: boolean

  registrationWithEmailAllowed?: boolean
  smsSelfRegistrationEnabled?: boolean
  smsInvitationEnabled?: boolean
  emailWhitelistRegex?: string
  strongerPasswordPolicyEnabled?: boolean
  explicitConfirmationOfLegalDocuments?: boolean
  hideDefaultPrivacy?: boolean
  userNotSearchable?: boolean
  simpleAvatarImageEnabled?: boolean
  /** The screen lock that the organisation sets; absent: none. `mandatoryAfter` in seconds, absent: four hours. */
  biometricLock?: { mandatoryEnabled: boolean; mandatoryAfter?: number; backupWithCodeEnabled: boolean }

  supportEmail?: string
  supportEmailDisabled?: boolean
  supportPhone?: string
  docURL?: string
  appInfosUrl?: string

  userGuidanceEnabled?: boolean
  profileAsIdCardEnabled?: boolean
  addressUserFormally?: boolean
  dailyReportAppEnabled?: boolean
  dailyReportUserEnabled?: boolean
  sliderDisabled?: boolean
  maxMembersInRapidGroup?: number
  dashboardArticleDesktopCount?: number
  dashboardArticleMobileCount?: number

  themeDesktop?: 'LIGHT' | 'DARK'
  themeMobile?: 'LIGHT' | 'DARK'
  primaryColor?: string
  secondaryColor?: string
  colorScheme?: '' | '1' | '2' | '3' | '4' | '5'
  backgroundColorScheme?: string[]
  backgroundColorSchemeLight?: string[]
}

/**
 * The configuration of one organisation: the settings, and what belongs to the server, to calls of its own, or to clients. The
 * record is stored and sent back whole, with the derived colours that applying it adds.
 */
export interface TenantProperties extends Dated, DerivedColors, TenantSettings {
  tenantKey?: string
  tenantName?: string
  appKey?: string
  /** Only when the organisation has an icon of its own. */
  iconURL?: string
  webURL?: string
  /** The server knows what docs/back-end.md lets a back end add. */
  takesAdditions?: boolean

  formEnabled?: boolean
  campaignEnabled?: boolean
  surveyEnabled?: boolean
  userDirectoryEnabled?: boolean
  rapidGroupEnabled?: boolean
  groupEnabled?: boolean
  mapEnabled?: boolean
  calendarEnabled?: boolean
  languageTranslationEnabled?: boolean
  languageTranslations?: string[]
  documentDispatchEnabled?: boolean
  /** The quiz of the build isn't shown here. */
  quizDisabled?: boolean
  maxDocumentUploadSizeInMb?: number

  outboundAuthenticationLoginEnabled?: boolean
  appLoginEnabled?: boolean
  outboundAuthenticationUrlAuthorize?: string
  outboundAuthenticationUrlLogout?: string
  outboundAuthenticationCloud?: 'global' | 'german'
  outboundAuthenticationTenantId?: string
  outboundAuthenticationClientId?: string
  outboundAuthenticationMappingAdmin?: string
  outboundAuthenticationMappingSuperior?: string
  outboundAuthenticationLanguages?: Record<string, { defaultLoginLabel: string; outboundLoginLabel: string }>

  requiredMinimalVersion?: string
  requiredStoreType?: string
  iosStoreURL?: string
  androidStoreURL?: string

  tenantConfigProfileFieldResponseList?: UserProfileCustomField[]
  /** The old name of `topBarBackgroundColor`. */
  topBarColor?: string
}
