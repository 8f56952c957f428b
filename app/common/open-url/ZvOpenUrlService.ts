import { zvRemoteLogger } from '../../shell/remoteLogger'

/** Only addresses of these kinds open; others could run as a script in the app's own name. */
const OPENABLE = new Set(['http:', 'https:', 'mailto:', 'tel:', 'sms:', 'geo:', 'itms-apps:', 'market:'])

/** Opens an outside address in a new tab, on devices in the system's browser. */
function openUrl(url: string) {
  if (!URL.canParse(url) || !OPENABLE.has(new URL(url).protocol)) {
    zvRemoteLogger.error('ZvOpenUrlService: Refused to open an address of a kind that is not allowed')
    return
  }
  window.open(url, '_blank', 'noopener')
}

export const ZvOpenUrlService = { openUrl }
