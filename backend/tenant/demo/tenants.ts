/*
 * Creates the organisations that the back end can begin with: the Tellimora demo, Hafenwerk, an
 * empty one and one of another environment. newTenant lays an organisation's own properties over
 * the common ones and gives it empty records, after which the two demo organisations also get
 * legal texts and a picture. People, groups and messages are not added here. createTellimora and
 * createOwn use the same tenant key, so a map by key can hold just one of the two.
 */
import { drawnPicture, setPicture } from '../../document/ownPictures'
import type { TenantProperties } from '@/tenant/TenantProperties'
import type { Tenant } from '../../frame/tenant'
import { legalText, legalTextsOf } from '../tenantService'
import { profileField, profileFields } from './profileFields'

/**
 * Later spreads win: the common flags come first, then the key, which also serves as the name,
 * then `own`, which can override all of them. The maps are new on each call, so organisations
 * share no records. The spreads are shallow, however: the arrays in `tellimora` are the same
 * objects in whatever createTellimora and createOwn build, so replace such a list instead of
 * changing it in place.
 */
const newTenant = (tenantKey: string, own: TenantProperties): Tenant => ({
  properties: { ...common, tenantKey, tenantName: tenantKey, ...own },
  users: new Map(),
  userGroups: new Map(),
  groups: new Map(),
  messages: new Map(),
  own: {},
})

/**
 * Turned on for each organisation made here, unless its own properties say otherwise. `appKey` is
 * `tellimora` in all of them, Hafenwerk included, so it cannot tell organisations apart as
 * `tenantKey` does. newTenant reads this constant when it is called: a call at module level above
 * this line would throw.
 */
const common = {
  appKey: 'tellimora',
  appLoginEnabled: true,
  formEnabled: true,
  campaignEnabled: true,
  surveyEnabled: true,
  userDirectoryEnabled: true,
  rapidGroupEnabled: true,
  groupEnabled: true,
  mapEnabled: true,
  calendarEnabled: true,
  documentDispatchEnabled: true,
}

/** What organisations have whose pages lie on this server. */
const servedHere = (tenantKey: string) => ({
  webURL: '/',
  docURL: `/pages/${tenantKey}/help`,
  appInfosUrl: `/pages/${tenantKey}/about`,
  maxDocumentUploadSizeInMb: 50,
  requiredMinimalVersion: '3.0.0',
  requiredStoreType: 'PUBLIC_STORE',
})

/** What the demo and an organisation that begins empty have alike. */
const tellimora = {
  ...servedHere('tellimora'),
  inviteNotRegisteredUsersProtection: ['SUPERIOR'],
  smsSelfRegistrationEnabled: true,
  smsInvitationEnabled: true,
  primaryColor: '#0a6c74',
  secondaryColor: '#e2793b',
  backgroundColorScheme: ['#1f7a8c', '#c75b39', '#5b6fb5', '#7a5195', '#3f8f5f', '#a86f24', '#a8456b'],
} satisfies TenantProperties

export function createTellimora() {
  const tenant = newTenant('tellimora', {
    ...tellimora,
    title: 'Tellimora Demo',
    languageTranslationEnabled: true, // only the demo's own texts say what language they are in
    languageTranslations: ['de', 'en', 'fr'],
    maxMembersInRapidGroup: 8,
    createGroupProtection: [],
    createRapidGroupProtection: [],
    showUserDirectoryProtection: [],
    userChangeNameProtection: [],
    registrationWithEmailAllowed: true,
    strongerPasswordPolicyEnabled: true,
    emailWhitelistRegex: '@(demo|partner)\\.example$',
    outboundAuthenticationLoginEnabled: true,
    outboundAuthenticationUrlAuthorize:
      '/idp/authorize?tenant=tellimora&state={state}&nonce={nonce}&redirect_uri={redirect_uri}',
    outboundAuthenticationUrlLogout: '/idp/logout?post_logout_redirect_uri={post_logout_redirect_uri}',
    outboundAuthenticationCloud: 'global',
    outboundAuthenticationTenantId: 'demo-directory',
    outboundAuthenticationClientId: 'tellimora-demo',
    outboundAuthenticationLanguages: {
      de: { outboundLoginLabel: 'Mit Firmenkonto anmelden', defaultLoginLabel: 'Mit eigenem Passwort anmelden' },
      en: { outboundLoginLabel: 'Use your company account', defaultLoginLabel: 'Use your own password' },
    },
    supportEmail: 'support@demo.example',
    supportPhone: '+49405550100',
    dailyReportAppEnabled: true,
    dailyReportUserEnabled: true,
    dashboardArticleDesktopCount: 4,
    dashboardArticleMobileCount: 3,
    tenantConfigProfileFieldResponseList: profileFields(),
    titleColorDashboardArticle: '#192324',
  })
  // Object.assign adds these three texts to the object that legalTextsOf hands out and leaves
  // others, such as `defaultPrivacy`, as they are. Replacing the object would lose them.
  Object.assign(legalTextsOf(tenant), {
    notices: legalText({
      de: '<h2>Impressum</h2><p>Tellimora Demo<br>Hafenstraße 12<br>20457 Hamburg</p>',
      en: '<h2>Legal notice</h2><p>Tellimora Demo<br>Hafenstraße 12<br>20457 Hamburg, Germany</p>',
    }),
    terms: legalText({
      de: '<h2>Nutzungsbedingungen</h2><p>Gehen Sie freundlich miteinander um. Teilen Sie nur, was Sie teilen dürfen.</p>',
      en: '<h2>Terms of use</h2><p>Be kind to each other. Share only what you are allowed to share.</p>',
    }),
    extraPrivacy: legalText({
      de: '<h2>Bei Tellimora Demo</h2><p>Alles in dieser Vorführung bleibt auf dem Rechner, auf dem sie läuft.</p>',
      en: '<h2>At Tellimora Demo</h2><p>Everything in this demo stays on the machine that runs it.</p>',
    }),
  })
  // Belongs to the option "Contact person" in profileFields, whose image address ends in
  // `app/picture/contact`. Rename one and the other has to follow.
  setPicture(tenant, 'app contact', drawnPicture({ shows: 'portrait', seed: 1 }))
  return tenant
}

/** A crane's hook. */
const harbourIcon = `<svg xmlns="http://www.w3.org/2000/svg" width="512" height="512" viewBox="0 0 64 64">
  <rect width="64" height="64" rx="14" fill="#fff"/>
  <path d="M32 8v14" stroke="#d9a441" stroke-width="5" stroke-linecap="round"/>
  <circle cx="32" cy="24" r="5" fill="#d9a441"/>
  <path d="M32 29v5c10 2 12 8 10 14a10.5 10.5 0 0 1-20-3" fill="none" stroke="#8a2f5c" stroke-width="6.5"
    stroke-linecap="round" stroke-linejoin="round"/>
</svg>`

/**
 * The counterpart to the demo: formal address, a dark theme, and no registration by email or text
 * message. It takes servedHere but not the `tellimora` values, so a setting added there does not
 * reach it.
 */
export function createHafenwerk() {
  // The single profile field shows how profileField's defaults are overridden: number 1 becomes
  // mandatory and is marked for multi-factor authentication, while it keeps the type `text` and
  // position 1.
  const tenant = newTenant('hafenwerk', {
    ...servedHere('hafenwerk'),
    title: 'Hafenwerk',
    addressUserFormally: true,
    explicitConfirmationOfLegalDocuments: true,
    registrationWithEmailAllowed: false,
    smsSelfRegistrationEnabled: false,
    biometricLock: { mandatoryEnabled: false, mandatoryAfter: 900, backupWithCodeEnabled: true },
    supportEmail: 'hilfe@hafenwerk.example',
    iconURL: '/service/image/v1/app/picture/icon?X-TENANT-KEY=hafenwerk',
    tenantConfigProfileFieldResponseList: [
      profileField(1, { de: 'Ausweisnummer', en: 'Badge number' }, { mandatory: true, multiFactorAuth: true }),
    ],
    themeDesktop: 'DARK',
    themeMobile: 'DARK',
    primaryColor: '#8a2f5c',
    secondaryColor: '#d9a441',
    backgroundColorScheme: ['#8a2f5c', '#a5762a', '#4f6d9a', '#2f8a78', '#a0522d', '#6a4c93', '#5f7f3a'],
  })
  // These texts exist in German only, and there is no `extraPrivacy`, so whoever shows them has to
  // cope with a missing language and a missing text.
  Object.assign(legalTextsOf(tenant), {
    notices: legalText({ de: '<h2>Impressum</h2><p>Hafenwerk<br>Kaistraße 8<br>28195 Bremen</p>' }),
    terms: legalText({ de: '<h2>Nutzungsbedingungen</h2><p>Bitte behandeln Sie alles Interne vertraulich.</p>' }),
  })
  // The SVG is encoded to UTF-8 bytes, since the picture's content is binary. The name pairs with
  // `iconURL` above, which ends in `app/picture/icon`.
  setPicture(tenant, 'app icon', { mimeType: 'image/svg+xml', content: new TextEncoder().encode(harbourIcon) })
  return tenant
}

/** An organisation for whoever begins with an empty one. People come by invitation, until an administrator changes that. */
export const createOwn = (): Tenant => ({
  ...newTenant('tellimora', {
    ...tellimora,
    title: 'Tellimora',
    quizDisabled: true, // it asks about the demo's port
    registrationWithEmailAllowed: false,
    tenantConfigProfileFieldResponseList: [],
  }),
  isOwn: true,
})

/**
 * newTenant takes properties only, so the flag, which belongs to the tenant itself, is added
 * around it. Without servedHere this organisation has no page addresses or upload limit of its
 * own.
 */
export const createElsewhere = (): Tenant => ({
  ...newTenant('elsewhere', {
    title: 'Elsewhere',
    primaryColor: '#355c9a',
    secondaryColor: '#6c8f3d',
  }),
  otherEnvironment: true,
})
