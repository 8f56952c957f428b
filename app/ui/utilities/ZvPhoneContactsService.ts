/*
 * Fills one entry of the device's address book from the organisation's title, support address and
 * support phone, then tells the user whether that worked.
 */
import { contacts } from '@/device/contacts'
import { BASE_CONFIG, Config } from '@/shell/config'
import { noticeTexts } from '@/shell/languages/popupTexts'
import { t } from '@/shell/languages/texts'
import { ZvDateFormatService } from '@/shell/languages/ZvDateFormatService'
import { NotificationFactory } from '../modal/NotificationFactory'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { reportFailure } from '../modal/reportFailure'

/** Puts the organisation's support into the device's address book; a browser has none. */
async function saveContact() {
  if (Config.IsBuildTargetBrowser) return
  // Only an undefined title becomes an empty text. With the title "Acme" the note reads "[Acme - "
  // followed by the moment of saving and "]".
  const { title = '', supportEmail, supportPhone } = TenantConfigurationService.getTenantProperties()
  try {
    await contacts.save({
      familyName: title,
      note: `[${title} - ${ZvDateFormatService.formatDateAndTime(new Date(), true)}]`,
      workEmail: supportEmail,
      workPhone: supportPhone,
      webAddress: `https://${BASE_CONFIG.settings.webappHostname}`,
    })
    NotificationFactory.success(t('contacts.notification.save_success_as', { name: title }), undefined, {
      showTime: 3000,
    })
  } catch (error) {
    // A refused permission gets texts of its own and ends here, so that it doesn't go through the
    // general failure report as well.
    if ((error as { code?: string }).code === 'PERMISSION_DENIED') {
      void NotificationFactory.error(...noticeTexts('contacts.notification', 'no_permission'))
      return
    }
    reportFailure(error, 'ZvPhoneContactsService: Error creating contact', { tell: true })
  }
}

export const ZvPhoneContactsService = { saveContact }
