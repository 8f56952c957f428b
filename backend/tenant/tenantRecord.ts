/*
 * Checks and stores the settings that an administrator edits, and builds the record and the
 * profile fields that clients get. The table of checks also decides what can be edited at all:
 * saveProperties goes through its keys, so other keys in a sent record are ignored. It makes all
 * its checks before it writes the first value, so a refused record changes nothing. Addresses go
 * through short when they are stored and through full when they are sent, both with the origin of
 * the call.
 */
import {
  designColors,
  type MultiSelectAttribute,
  type TenantProperties,
  type TenantSettings,
} from '@/tenant/TenantProperties'
import { isRecord, refuse, type Sent } from '../frame/call'
import { NEVER } from '../frame/edits'
import { full, short } from '../frame/ownAddress'
import type { Tenant } from '../frame/tenant'
import { keysOf } from '../frame/tenantKeys'

type Check = (value: unknown) => boolean

const flag: Check = (value) => typeof value === 'boolean'
/**
 * The limit of 1000 characters also holds for patterns and addresses, whose checks start with this
 * one.
 */
const text: Check = (value) => typeof value === 'string' && value.length <= 1000
/**
 * Nothing is converted: 0 passes, while -1, 2.5 and the text "3" fail.
 */
const number: Check = (value) => Number.isInteger(value) && (value as number) >= 0
/**
 * Makes a check from a list of values. They are compared with their type, so the number 1 doesn't
 * pass for '1'.
 */
const oneOf =
  (...values: unknown[]): Check =>
  (value) =>
    values.includes(value)
/**
 * The pattern covers the whole text and wants six digits: #00AAff passes, #fff and "red;}" don't.
 */
const colour: Check = (value) => typeof value === 'string' && /^#[0-9a-f]{6}$/i.test(value)
/**
 * Up to seven entries, and a place may stay unset: ['#112233', null] passes.
 */
const colours: Check = (value) => Array.isArray(value) && value.length <= 7 && value.every((c) => !c || colour(c))
/**
 * An empty list passes, too.
 */
const protection: Check = (value) => Array.isArray(value) && value.every(oneOf('ADMIN', 'SUPERIOR'))
const pattern: Check = (value) => {
  // The constructor throws on a malformed pattern such as "(". Catching that turns it into a
  // refused setting instead of a failed call.
  try {
    return text(value) && Boolean(new RegExp(value as string))
  } catch {
    return false
  }
}
/** An address that clients open, or pages load. */
const address: Check = (value) => text(value) && /^(https?:\/\/|\/)/i.test(value as string)
/** The lock of phones; without a time it is after four hours. */
const screenLock: Check = (value) =>
  isRecord(value) &&
  flag(value.mandatoryEnabled) &&
  flag(value.backupWithCodeEnabled) &&
  (value.mandatoryAfter === undefined || value.mandatoryAfter === null || number(value.mandatoryAfter))

/**
 * Gives several keys the same check. The key names stay in the type, so a setting that is missing
 * from the table below is a type error.
 */
const checked = <Key extends keyof TenantSettings>(check: Check, ...keys: Key[]) =>
  Object.fromEntries(keys.map((key) => [key, check])) as Record<Key, Check>

/** Each setting has its check here. */
export const editable: Record<keyof TenantSettings, Check> = {
  ...checked(
    flag,
    'deactivateUserSuperiorEnabled',
    'deleteUserSuperiorEnabled',
    'editUserProfileSuperiorEnabled',
    'registrationWithEmailAllowed',
    'smsSelfRegistrationEnabled',
    'smsInvitationEnabled',
    'strongerPasswordPolicyEnabled',
    'explicitConfirmationOfLegalDocuments',
    'hideDefaultPrivacy',
    'userNotSearchable',
    'simpleAvatarImageEnabled',
    'supportEmailDisabled',
    'userGuidanceEnabled',
    'profileAsIdCardEnabled',
    'addressUserFormally',
    'dailyReportAppEnabled',
    'dailyReportUserEnabled',
    'sliderDisabled',
  ),
  ...checked(text, 'title', 'supportEmail', 'supportPhone'),
  ...checked(address, 'docURL', 'appInfosUrl'),
  ...checked(pattern, 'emailWhitelistRegex'),
  ...checked(number, 'maxMembersInRapidGroup', 'dashboardArticleDesktopCount', 'dashboardArticleMobileCount'),
  ...checked(
    protection,
    'createGroupProtection',
    'createRapidGroupProtection',
    'showUserDirectoryProtection',
    'userChangeNameProtection',
    'inviteNotRegisteredUsersProtection',
  ),
  ...checked(oneOf('LIGHT', 'DARK'), 'themeDesktop', 'themeMobile'),
  ...checked(screenLock, 'biometricLock'),
  ...checked(colour, 'primaryColor', 'secondaryColor', ...designColors),
  ...checked(oneOf('', '1', '2', '3', '4', '5'), 'colorScheme'),
  ...checked(colours, 'backgroundColorScheme', 'backgroundColorSchemeLight'),
}

/** Without these no client can show the organisation. */
const required = ['title', 'primaryColor', 'secondaryColor']

/** Takes over the record that the admin console sends back whole: a field that it leaves out is no longer set. */
export function saveProperties({ properties }: Tenant, sent: Sent, origin: string) {
  // Decides what counts as set. false and 0 do, so a switch that is turned off is stored as false
  // and not cleared.
  const given = (key: string) => sent[key] !== undefined && sent[key] !== null && sent[key] !== ''
  for (const [key, isValid] of Object.entries(editable))
    if (given(key) && !isValid(sent[key])) refuse(400, `invalid ${key}`)
  for (const key of required) if (!given(key)) refuse(400, `${key} is missing`)
  // Writes each editable key, also those that weren't sent, which become undefined. Properties
  // outside the table keep their values.
  for (const key of Object.keys(editable)) Object.assign(properties, { [key]: given(key) ? sent[key] : undefined })
  // Comes after the loop because it rewrites the addresses just stored. An unset one stays unset.
  for (const key of ['docURL', 'appInfosUrl'] as const)
    properties[key] = properties[key] && short(origin, properties[key])
}

/** The profile fields for the clients. */
export function fieldsFor({ properties }: Tenant, origin: string) {
  // Works on copies, so the stored options keep their short addresses. Of the pictures only the
  // English one is passed on.
  const withPicture = (option: MultiSelectAttribute) =>
    option.imageUrls ? { ...option, imageUrls: { en: full(origin, option.imageUrls.en)! } } : option
  // The two times come before the spread, so they are only defaults for fields without their own.
  // Without a list the result is empty.
  return (properties.tenantConfigProfileFieldResponseList ?? []).map((field) => ({
    createdAt: NEVER,
    lastModified: NEVER,
    ...field,
    multiSelectAttributes: field.multiSelectAttributes?.map(withPicture),
  }))
}

/** The whole record for the clients. */
export function recordFor(tenant: Tenant, origin: string): TenantProperties {
  const { properties } = tenant
  // The order matters: lastModified is a default that the properties can replace, while the keys
  // and the full addresses come later and replace what is stored.
  return {
    lastModified: NEVER,
    ...properties,
    ...keysOf(tenant),
    takesAdditions: true,
    tenantConfigProfileFieldResponseList: fieldsFor(tenant, origin),
    iconURL: full(origin, properties.iconURL),
    webURL: full(origin, properties.webURL),
    docURL: full(origin, properties.docURL),
    appInfosUrl: full(origin, properties.appInfosUrl),
    outboundAuthenticationUrlAuthorize: full(origin, properties.outboundAuthenticationUrlAuthorize),
    outboundAuthenticationUrlLogout: full(origin, properties.outboundAuthenticationUrlLogout),
  }
}
