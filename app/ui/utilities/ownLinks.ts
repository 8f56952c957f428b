import { BASE_CONFIG, Config, ENV } from '@/shell/config'

const webappOrigin = () => `https://${BASE_CONFIG.settings.webappHostname}`

const isDevelopmentHost = (hostname: string) => hostname === 'localhost' || hostname.startsWith('192.168.')

/** True for whole addresses that lead back into this app. Only the host counts: any address can carry our name in its text. */
export function isInternalAppLink(url: string) {
  if (!URL.canParse(url)) return false
  const { protocol, host, hostname } = new URL(url)
  if (!/^https?:$/.test(protocol)) return false
  if (host === BASE_CONFIG.settings.webappHostname) return true
  if (Config.IsBuildTargetBrowser && host === location.host) return true
  return ENV.name === 'development' && isDevelopmentHost(hostname)
}

/** Makes links into this app relative; with `inHref` only those that are the target of a link. */
export function removeInternalAppLinkDomain<T extends string | undefined>(html: T, inHref = false): T {
  if (!html) return html
  const prefix = inHref ? 'href="' : ''
  const relative = html.replaceAll(`${prefix}${webappOrigin()}/`, prefix)
  return (Config.IsBuildTargetBrowser ? relative.replaceAll(`${prefix}${location.origin}/`, prefix) : relative) as T
}

/** The start of links that are sent to others; the app's own route follows. */
export const getWebBaseUrl = (noHash = false) => (noHash ? webappOrigin() : `${webappOrigin()}/#`)

/**
 * A link for others to one of the app's own routes, which has a query. In an app for many organisations it names the one
 * to which it belongs: whoever follows it may be in another.
 */
export function getAppLink(route: string) {
  const { features, settings } = BASE_CONFIG
  const organisation = features.tenantKeyRequired ? `&tenantKey=${encodeURIComponent(settings.serverTenantKey)}` : ''
  return getWebBaseUrl() + route + organisation
}

/** The address that this page came from, always with its port. */
export function getWebBaseUrlDynamic() {
  const { protocol, hostname, port } = location
  return `${protocol}//${hostname}:${port || (protocol === 'https:' ? '443' : '80')}`
}
