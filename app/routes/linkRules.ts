import type { LocationQuery, RouteLocationNormalized, RouteLocationRaw } from 'vue-router'
import { ExternalLinkService } from '../common/navigation/ExternalLinkService'
import { NavigationService } from '../common/navigation/NavigationService'
import { appEvents } from '../shell/events'
import { UserService } from '../shell/session/UserService'
import { ZvUpdateService } from '../shell/update/ZvUpdateService'
import { startRule } from './startRule'

type Values = Record<string, string | undefined>

/** What a link into the app does. It may answer with the place to show instead of the screen that is open. */
type Action = (values: Values) => RouteLocationRaw | void

/** Links to features that are still to come. */
const later: Action = () => ExternalLinkService.gotoUnknown()

/** Links into the app by path. They come from mails, messages and other apps, and aren't screens themselves. */
const links: Record<string, Action> = {
  '/publiclink'({ channelId = '' }) {
    if (!UserService.signedIn()) return { name: 'public.main.overview', params: { channelId } }
    ZvUpdateService.afterStartup('app-config-handle-public-link', () => {
      appEvents.send('close-all-modals')
      NavigationService.navigateToChannel(channelId)
    })
  },
  '/user-profile': later,
  '/start_chat': later,
  '/edit_location'({ mapId, entryId }) {
    if (mapId && entryId) appEvents.send('app-config:edit-location', { mapId, entryId })
  },
  '/c': later,
  '/external/register': later,
  '/external/invitation': later,
  '/external/target': later,
  '/external/calendar': later,
  '/external/calendar/organisation': ({ calendarId, entryId }) =>
    ExternalLinkService.gotoOrganisationCalendarEntry(calendarId, entryId),
  '/external/form': later,
  '/external/document-dispatch-inbox': () => ExternalLinkService.gotoDocumentMyDocuments(),
  '/external/forgotpassword': later,
  '/p': later,
}

/**
 * Carries out a link. The screen that is open stays below what the link opens; in a fresh tab the first screen is
 * entered before, so that nothing ever stands over an empty page.
 */
export async function linkRules(
  to: RouteLocationNormalized,
  from: RouteLocationNormalized,
): Promise<RouteLocationRaw | undefined> {
  const action = links[to.path.replace(/(.)\/$/, '$1')]
  if (!action) return undefined
  const screen = from.matched.length ? { path: from.path, query: from.query } : await startRule()
  return action(singleValues(to.query)) ?? screen
}

function singleValues(query: LocationQuery): Values {
  return Object.fromEntries(
    Object.entries(query).map(([name, value]) => [name, (Array.isArray(value) ? value[0] : value) || undefined]),
  )
}
