import { Config, zvHelper, type UserAgentRecord } from '@/shell/config'

// In this order: many browsers also name the ones that they are compatible with.
const browsers: [name: string, pattern: RegExp][] = [
  ['IE', /(?:MSIE |Trident.+rv:)([\d.]+)/],
  ['Edge', /Edg(?:e|A|iOS)?\/([\d.]+)/],
  ['Firefox', /(?:Firefox|FxiOS)\/([\d.]+)/],
  ['Opera', /OPR\/([\d.]+)/],
  ['Chrome', /(?:Chrome|CriOS)\/([\d.]+)/],
  ['Safari', /Version\/([\d.]+).*Safari/],
]
const systems: [name: string, pattern: RegExp][] = [
  ['Android', /Android ([\d.]+)/],
  ['iOS', /(?:iPhone|iPad|iPod).*? OS ([\d_]+)/],
  ['Windows', /Windows NT ([\d.]+)/],
  ['macOS', /Mac OS X ([\d_.]+)/],
  ['Linux', /Linux()/],
]

function find(list: [string, RegExp][], text: string) {
  for (const [name, pattern] of list) {
    const version = pattern.exec(text)?.[1]
    if (version !== undefined) return { name, version: version.replaceAll('_', '.') }
  }
  return undefined
}

/** Reads browser, system and kind of device; desktop computers have no device type. */
export function parseUserAgent(text: string, touchPoints = 0): UserAgentRecord {
  // An iPad introduces itself as a Mac; only its touch screen gives it away.
  const isPad = /iPad/.test(text) || (/Macintosh/.test(text) && touchPoints > 1)
  const isAndroid = /Android/.test(text)
  const type = /TV|Tizen|Web0S/i.test(text)
    ? 'smarttv'
    : isPad || (isAndroid && !/Mobile/.test(text))
      ? 'tablet'
      : /Mobi|iPhone|iPod/.test(text)
        ? 'mobile'
        : undefined
  const os = isPad && !/iPad/.test(text) ? { name: 'iOS' } : find(systems, text)
  return { browser: find(browsers, text), os, device: { type } }
}

/** Completes what `Config` says about platform and device. Runs before anything is requested. */
export function detectPlatform() {
  const { OS, IsBuildTargetBrowser } = Config
  const UA = parseUserAgent(navigator.userAgent, navigator.maxTouchPoints)
  const onIOS = UA.os?.name === 'iOS'
  const onAndroid = UA.os?.name === 'Android'
  const inWebView = zvHelper.isNativeShellPresent()

  OS.isIOS = onIOS && inWebView && !IsBuildTargetBrowser
  OS.isAndroid = onAndroid && inWebView && !IsBuildTargetBrowser
  OS.platformName = IsBuildTargetBrowser ? OS.WEB : OS.isIOS ? OS.IOS : OS.isAndroid ? OS.ANDROID : 'LOCAL_DEV'

  const type = UA.device?.type
  OS.isMobile = type === 'mobile'
  OS.isTablet = type === 'tablet'
  OS.isDesktop = type === undefined
  Config.isMobileOrTablet = OS.isMobile || OS.isTablet
  Config.isBuildTargetBrowserAndMobileDevice = IsBuildTargetBrowser && Config.isMobileOrTablet
  OS.isBrowserIOS = onIOS && Config.isBuildTargetBrowserAndMobileDevice
  OS.isBrowserAndroid = onAndroid && Config.isBuildTargetBrowserAndMobileDevice

  const browser = UA.browser?.name
  Config.UA = {
    ...UA,
    isSafariBrowser: IsBuildTargetBrowser && browser === 'Safari',
    isIe: IsBuildTargetBrowser && browser === 'IE',
  }
}
