import { browserView } from '@/device/browserView'
import { mail } from '@/device/mail'
import { phone } from '@/device/phone'
import { Config } from '@/shell/config'
import { t } from '@/shell/languages/texts'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { cutAtAddresses } from '../html/links'
import { ZvKeyboardMessagesService } from '../keyboard/ZvKeyboardMessagesService'
import { ZvKeyboardService } from '../keyboard/ZvKeyboardService'
import { giveBackText } from '../modal/giveBackText'
import { NotificationFactory } from '../modal/NotificationFactory'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { effectiveColor } from '@/tenant/tenantColors'
import {
  generateGoogleMapsUrl,
  generateGoogleMapsUrlWithLatLng,
  isOpenable,
  mailtoLink,
  normaliseUrl,
  phoneLink,
} from './addresses'

const NAME = 'ZvOpenUrlService'
/** The page settles before the keyboard may move it again, in milliseconds. */
const AFTER_BROWSER_VIEW = 100

/** Opens an address outside the app: in a new tab, on devices in the system's browser. */
function openUrl(url: string) {
  if (!isOpenable(url)) {
    zvRemoteLogger.error('ZvOpenUrlService: Refused to open an address of a kind that is not allowed')
    return
  }
  if (Config.IsBuildTargetBrowser) window.open(url, '_blank', 'noopener')
  else window.open(url, '_system', 'location=yes,noopener')
}

/** Opens a link of a text: in a new tab, on devices over the app where the system can. */
async function openUrlInAppBrowser(link: string) {
  const url = normaliseUrl(link)
  // The view only knows web pages, and on Android no PDF files.
  const suitsView = /^https?:/i.test(url) && !(Config.OS.isAndroid && url.includes('.pdf'))
  if (Config.IsBuildTargetBrowser || !suitsView || !(await browserView.isAvailable())) return openUrl(url)

  const color = effectiveColor(TenantConfigurationService.getTenantProperties(), 'topBarBackgroundColor')
  ZvKeyboardMessagesService.pauseListener(NAME)
  try {
    await browserView.show(url, color || undefined) // none before an organisation is chosen
  } catch (error) {
    zvRemoteLogger.error('ZvOpenUrlService: Error showing the browser view', error)
  }
  setTimeout(() => ZvKeyboardMessagesService.removePauseListener(NAME), AFTER_BROWSER_VIEW)
}

/**
 * Hands a mail to the mail app or the device's composer; the user sends it. Subject and plain body are plain text. Only the
 * composer takes the HTML body, in which the caller has escaped what users wrote, and the attachments (data addresses).
 */
async function sendEmailTo(
  recipient?: string,
  subject?: string,
  htmlBody?: string,
  attachments: string[] = [],
  plainBody?: string,
) {
  const link = mailtoLink(recipient, subject, plainBody)
  if (Config.IsBuildTargetBrowser) return openMailProgram(link, [recipient, subject, plainBody])
  ZvKeyboardService.closeKeyboard()
  const to = recipient ? [recipient] : []
  try {
    if (await mail.canCompose())
      return await mail.compose({ to, subject: subject ?? '', body: htmlBody ?? '', attachments })
  } catch (error) {
    // Android finds out only now that it has no mail app.
    zvRemoteLogger.error('ZvOpenUrlService: Error writing a mail', error)
  }
  await openMailApp(link, recipient)
}

/** Many computers have no mail program, and their browsers then do nothing at all: whoever wrote the mail gets it back. */
async function openMailProgram(link: string, parts: (string | undefined)[]) {
  try {
    await mail.openLinkOrFail(link)
  } catch {
    await giveBackText(t('common.notification.no_mail_app'), parts.filter(Boolean).join('\n\n'))
  }
}

async function openMailApp(link: string, emailAddress = '') {
  try {
    await mail.openLinkOrFail(link)
  } catch {
    const key = 'common.notification.device_not_capable_to_send_feedback_email'
    NotificationFactory.info(t(key, { emailAddress }))
  }
}

export const ZvOpenUrlService = {
  openUrl,
  openUrlInAppBrowser,
  sendEmailTo,
  callPhoneNumber: (number: string) => phone.call(phoneLink(number)),
  generateGoogleMapsUrlWithLatLng,
  /** An online meeting's place is its link, with or without https://. "Dr.med" and a hotel's name have no slash. */
  openGoogleMaps: (place: string) =>
    openUrl(
      cutAtAddresses(place).find(({ text, href }) => href && /\//.test(text))?.href ?? generateGoogleMapsUrl(place),
    ),
  openGoogleMapsWithLatLng: (lat: number | string, lng: number | string) =>
    openUrl(generateGoogleMapsUrlWithLatLng(lat, lng)),
}
