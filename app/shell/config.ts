import { version } from '../../package.json'
import { settingsFor, type BuildTargetName } from './settings'

declare const __PROFILE__: string
declare const __TARGET__: BuildTargetName
declare const __BACKEND__: string | undefined
declare const __DEVELOPMENT__: boolean

const build = settingsFor(__PROFILE__, __TARGET__, __BACKEND__)

/** Where the back end and the chat broker are, and the debug switches. */
export const ENV = {
  ...build.environment,
  ...(__DEVELOPMENT__ ? { name: 'development' as const } : {}),
  baseurl: resolveOrigin(build.environment.baseurl),
  baseurlMessagesWebsocket: resolveOrigin(build.environment.baseurlMessagesWebsocket).replace(/^http/, 'ws'),
}

function resolveOrigin(setting: string) {
  return setting === 'same-origin' ? location.origin : setting.replace(/\/$/, '')
}

/** The customer's build. Only the tenant in use (`serverTenantKey`, `serverTenantName`) changes while the app runs. */
export const BASE_CONFIG = {
  settings: { ...build.settings },
  features: build.features,
  switches: build.switches,
  page: build.page,
}

const serviceUrl = (service: string) => `${ENV.baseurl}/service/${service}/v1/`

/** The address prefix of each back-end service. */
export const BaseUrl = {
  authentication: serviceUrl('authentication'),
  badge: serviceUrl('badge'),
  content: serviceUrl('content'),
  document: serviceUrl('document'),
  event: serviceUrl('event'),
  flow: serviceUrl('flow'),
  group: serviceUrl('group'),
  image: serviceUrl('image'),
  message: serviceUrl('message'),
  registration: serviceUrl('registration'),
  report: serviceUrl('report'),
  tenant: serviceUrl('tenant'),
  user: serviceUrl('user'),
  messageWebsocket: `${ENV.baseurlMessagesWebsocket}/`,
}

/**
 * True for addresses of our own back end. Only they get the sign-in token and the app's headers, and only their answers
 * may change who is signed in.
 */
export function isBackendUrl(url: string) {
  if (!URL.canParse(url, location.href) || !URL.canParse(ENV.baseurl)) return false
  const { origin, pathname } = new URL(url, location.href)
  const own = new URL(ENV.baseurl).origin
  return origin === own && (own !== location.origin || pathname.startsWith('/service/'))
}

const Devices = {
  DEVICE_XSMALL: 'isXSmall',
  DEVICE_SMALL: 'isSmall',
  DEVICE_MEDIUM: 'isMedium',
  DEVICE_LARGE: 'isLarge',
  DEVICE_XLARGE: 'isXLarge',
  DEVICE_XXLARGE: 'isXXLarge',
} as const

interface PlatformRecord {
  IOS: 'IOS'
  ANDROID: 'ANDROID'
  WEB: 'WEB'
  isIOS: boolean
  isAndroid: boolean
  platformName: string
  isMobile?: boolean
  isTablet?: boolean
  isDesktop?: boolean
  isBrowserIOS?: boolean
  isBrowserAndroid?: boolean
}
export interface UserAgentRecord {
  browser?: { name?: string; version?: string }
  os?: { name?: string; version?: string }
  device?: { type?: string }
  isSafariBrowser?: boolean
  isIe?: boolean
}
export interface ConfigRecord {
  Devices: typeof Devices
  /** Fixed at build time; many decisions branch on it. */
  IsBuildTargetBrowser: boolean
  imagePath: string
  /** On devices the installed app's version, once it is known. */
  AppVersion: string
  AppVersionCode?: string
  CurrentDevice: (typeof Devices)[keyof typeof Devices]
  OS: PlatformRecord
  UA: UserAgentRecord
  isMobileOrTablet?: boolean
  isBuildTargetBrowserAndMobileDevice?: boolean
  platformVersion?: string
  deviceModel?: string
  ScreenDimensions?: { width: number; height: number; isPhone: boolean; isTablet: boolean; isDesktop: boolean }
  errorReportingInitialized?: boolean
  /** Settles when start-up is over: fails when the platform was not ready in time. */
  successfullyCompleted?: Promise<true>
  startupCompleted?: boolean
}

/** What this build is, and what start-up has found out about the device. A field that isn't set counts as false. */
export const Config: ConfigRecord = {
  Devices,
  IsBuildTargetBrowser: __TARGET__ === 'browser',
  imagePath: 'images/',
  AppVersion: version,
  CurrentDevice: 'isSmall',
  OS: { IOS: 'IOS', ANDROID: 'ANDROID', WEB: 'WEB', isIOS: false, isAndroid: false, platformName: 'UNKNOWN_OS' },
  UA: {},
}

/** One address and nothing else: mail programs copy "jo@example.com;", which no mail reaches. */
export const REGEXP_EMAIL = /^(?!.*([,:;<>]|\.$))[^@\s]+@[^@\s][^@\s.]*\.[^@\s]+$/i

/** Layout versions of what is stored: a start that finds another one empties the caches. */
export const NECESSARY_CACHE_VERSION = '3.0'
export const NECESSARY_BROWSER_CACHE_VERSION = '1.0'
export const NECESSARY_UPLOAD_DEVICETOKEN_VERSION = '1.1'

export const zvHelper = {
  /** True inside the native app. */
  isNativeShellPresent: () =>
    Boolean((globalThis as { Capacitor?: { isNativePlatform?(): boolean } }).Capacitor?.isNativePlatform?.()),
  isNativeShellPresentOrMocked: () => zvHelper.isNativeShellPresent() || ENV.mockNativeShellInBrowser,
}

/** The first screen of somebody who isn't signed in. */
export function startState() {
  if (BASE_CONFIG.features.tenantKeyRequired) return 'start'
  return BASE_CONFIG.switches.enablePublicArea ? 'public.main.start' : 'switch'
}
