import { UserService } from '../../shell/session/UserService'
import { ZvUpdateService } from '../../shell/update/ZvUpdateService'
import { t } from '../../shell/languages/texts'
import { NotificationFactory } from '../modal/NotificationFactory'
import { NavigationService } from './NavigationService'

/** Carries out what links from mails and messages ask for. */
export const ExternalLinkService = { gotoOrganisationCalendarEntry, gotoDocumentMyDocuments, gotoUnknown }

function gotoOrganisationCalendarEntry(calendarId?: string, entryId?: string) {
  if (calendarId && entryId) NavigationService.navigateToCalendar(calendarId, entryId)
}

function gotoDocumentMyDocuments() {
  if (!UserService.signedIn()) return sayNotSignedIn()
  ZvUpdateService.afterStartup('goto-my-documents', NavigationService.navigateToMyDocuments, true)
}

/** For links to what this version doesn't have. */
function gotoUnknown() {
  NotificationFactory.error(
    t('appconfig.notification.body.url_not_found'),
    t('appconfig.notification.title.url_not_found'),
  )
}

export function sayNotSignedIn() {
  NotificationFactory.error(
    t('navigation.notification.error.body.not_signed_in'),
    t('navigation.notification.error.title.not_signed_in'),
  )
}
