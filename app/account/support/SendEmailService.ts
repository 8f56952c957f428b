/*
 * Composes mails to the organisation's support and passes them to ZvOpenUrlService. Each body is
 * followed by facts about the app, the user and the device, once as HTML and once as plain text.
 * Feedback looks up the signed-in user for these facts; the other two ways of sending take the
 * sender from their caller. The recipient comes from the tenant's properties, which hasRecipient
 * checks beforehand.
 */
import { BASE_CONFIG, Config } from '@/shell/config'
import { t } from '@/shell/languages/texts'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { UserService } from '@/shell/session/UserService'
import { ZvOpenUrlService } from '@/ui/open-url/ZvOpenUrlService'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { UserCacheService } from '@/user/data/UserCacheService'

/**
 * The order counts: the tuple is spread as the last arguments through sendEmail and
 * sendEmailWithFiles and unpacked by position in facts.
 */
type Sender = [userName?: string, email?: string, phone?: string, userId?: string]

/** What support staff need to place a request. */
function facts([userName, email, phone, userId]: Sender, browserHeading: string) {
  const { appName, serverAppKey, serverTenantKey } = BASE_CONFIG.settings
  const { os, browser } = Config.UA
  // The trim covers a missing half: a name without a version leaves no space at the end, and with
  // neither the result is empty.
  const nameAndVersion = (system?: { name?: string; version?: string }) =>
    `${system?.name ?? ''} ${system?.version ?? ''}`.trim()
  return [
    '-- USER INFO --',
    `App name: ${appName}`,
    `App key: ${serverAppKey}`,
    `Tenant key: ${serverTenantKey}`,
    `Tenant name: ${TenantConfigurationService.getTenantProperties().tenantName ?? ''}`,
    `User: ${userName || '-'}`,
    `Email: ${email || '-'}`,
    `Phone: ${phone || '-'}`,
    `User id: ${userId || '-'}`,
    '',
    browserHeading,
    `App version: ${Config.AppVersion} (build ${Config.AppVersionCode ?? '-'})`,
    `Device model: ${Config.deviceModel || '-'}`,
    `OS: ${nameAndVersion(os)}`,
    `Browser: ${nameAndVersion(browser)}`,
    `App Language: ${ZvLanguageService.getLanguage()}`,
  ]
}

const ESCAPED: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' }
/**
 * Escaping has to come before the line breaks, or the inserted <br> would be escaped too. "\r\n"
 * counts as one break: "a\r\n<b>" becomes "a<br>&lt;b&gt;".
 */
const toHtml = (text: string) => text.replace(/[&<>"']/g, (sign) => ESCAPED[sign]!).replace(/\r\n?|\n/g, '<br>')

/** Hands a mail to the organisation's support over to the mail app. Subject and body are plain text. */
function sendEmailWithFiles(subject = '', body = '', files: string[] = [], ...sender: Sender) {
  // The three empty strings keep the facts apart from the body, even when that is empty.
  const plain = [body, '', '', '', ...facts(sender, '-- BROWSER INFO --')].join('\n')
  // The headings become bold only after the escaping, which would otherwise turn these tags into
  // visible text. `$&` stands for the heading that was matched.
  const html = toHtml([body, '', '', '', ...facts(sender, '-- DEVICE INFO --')].join('\n')).replace(
    /-- (USER|DEVICE) INFO --/g,
    '<b>$&</b>',
  )
  const { appName } = BASE_CONFIG.settings
  // The subject always ends with the app's name: "R&D" becomes "R&D - " and the name, an empty
  // subject the name alone. It isn't escaped, unlike the HTML body.
  return ZvOpenUrlService.sendEmailTo(
    TenantConfigurationService.getTenantProperties().supportEmail,
    subject ? `${subject} - ${appName}` : appName,
    html,
    files,
    plain,
  )
}

const sendEmail = (subject?: string, body?: string, ...sender: Sender) =>
  sendEmailWithFiles(subject, body, [], ...sender)

async function sendFeedback() {
  // The browser is asked about first, so the web app on an iPhone counts as 'Web'. Whatever is
  // neither that nor iOS is taken for Android.
  const os = Config.IsBuildTargetBrowser ? 'Web' : Config.OS.isIOS ? 'iOS' : 'Android'
  await sendEmail(t('mysettings.send_feedback.email_subject', { os }), '', ...(await currentSender()))
}

/** Only what is known to be the user's own; nothing for visitors. */
async function currentSender(): Promise<Sender> {
  // An empty tuple spreads to no arguments, and facts then writes a dash for each of the four.
  if (!UserService.signedIn()) return []
  try {
    const { user, smallProfile } = await UserCacheService.getCurrentUser()
    return [
      smallProfile.userDisplayName,
      smallProfile.userEmailAddressIsKnown ? user.email : undefined,
      smallProfile.userPhoneNumberIsKnown ? user.mobilePhoneNumber : undefined,
      user.id,
    ]
  } catch {
    // Feedback is still sent when the user can't be loaded, just without a name.
    return []
  }
}

/** Whether the organisation has an address for such mails: without one nobody is offered to write any. */
const hasRecipient = () => Boolean(TenantConfigurationService.getTenantProperties().supportEmail)

export const SendEmailService = { hasRecipient, sendEmail, sendEmailWithFiles, sendFeedback }
