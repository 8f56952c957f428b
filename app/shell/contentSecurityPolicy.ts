import type { BuildTargetName, Settings } from './settings'

/** The style element that the emoji picker adds; changes with its version. */
const emojiPickerStyle = "'sha256-rg2BpwZ4T9EADaas/dlxn0KsISPDXXIabE9pnJ++3UQ='"

const originsOf = (urls: (string | undefined)[]) => urls.filter((url) => url).map((url) => new URL(url!).origin)

/** What the app's page may load: its own files and the hosts that the build settings name. */
export function contentSecurityPolicy({ environment, settings, page }: Settings, target: BuildTargetName) {
  const hosts = page.contentSecurityHosts
  const backEnds = [environment.baseurl, environment.baseurlMessagesWebsocket].filter((url) => url !== 'same-origin')
  // iOS delivers the installed app under a scheme of its own.
  const own = target === 'device' ? ["'self'", 'capacitor://localhost'] : ["'self'"]
  const scripts = [settings.userGuidanceScriptUrl, settings.helpDeskScriptUrl, ...settings.socialEmbedScriptUrls]
  const rules = {
    'default-src': ["'none'"],
    'script-src': [...own, ...originsOf(scripts), ...hosts.script],
    'style-src-elem': [...own, emojiPickerStyle, ...hosts.style],
    'style-src-attr': ["'unsafe-inline'"], // colours and sizes in rich text
    'font-src': [...own, 'data:', ...hosts.font],
    // Posts show outside pictures to readers who ask for them, and links open outside pages inside the app.
    'img-src': [...own, 'data:', 'blob:', 'https:', 'http:', ...backEnds],
    'media-src': [...own, 'blob:', ...backEnds],
    'connect-src': [
      ...own,
      'data:',
      'blob:',
      ...backEnds,
      ...originsOf([settings.errorReportingUrl]),
      ...hosts.connect,
    ],
    'frame-src': [...own, 'blob:', 'https:', 'http:'],
    'worker-src': [...own, 'blob:'],
    'manifest-src': own,
    'base-uri': ["'none'"],
    'form-action': ["'none'"],
  }
  return Object.entries(rules)
    .map(([name, sources]) => `${name} ${sources.join(' ')}`)
    .join('; ')
}
