import { isWebAddress } from '@/ui/open-url/isWebAddress'
import { Config } from '@/shell/config'
import { networkOf } from '../data/networks'

/**
 * How the page of a link shows inside the app: in a frame, as a file, as a network's own page, or only as a link, since a
 * secure page may not hold an insecure one. Nothing for what isn't an address in the web.
 */
export function displayOf(address: string, ownOrigin = location.origin) {
  const url = address.trim()
  if (!isWebAddress(url)) return undefined
  const { protocol, origin, pathname } = new URL(url)
  const network = networkOf(url)
  if (network === 'facebook' || network === 'twitter') return { kind: network, url }
  if (protocol === 'http:' && ownOrigin.startsWith('https:')) return { kind: 'link' as const, url }
  if (pathname.endsWith('.pdf')) {
    // Browsers show files only in a frame without limits, which what users have uploaded to our own server doesn't get. The
    // frames of Android's apps show no files at all.
    return { kind: Config.OS.isAndroid || origin === ownOrigin ? ('link' as const) : ('page' as const), url }
  }
  const limits = 'allow-scripts allow-forms allow-popups'
  // Without the last two, links to files do nothing. A page of our own server could act for the user in a free window.
  const foreign = `allow-same-origin ${limits} allow-downloads allow-popups-to-escape-sandbox`
  return { kind: 'page' as const, url, sandbox: origin === ownOrigin ? limits : foreign }
}
