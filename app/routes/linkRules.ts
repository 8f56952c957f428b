import type { LocationQuery, RouteLocationNormalized, RouteLocationRaw } from 'vue-router'
import { ActiveDirectoryService } from '../common/navigation/ActiveDirectoryService'
import { ExternalLinkService } from '../common/navigation/ExternalLinkService'
import { NavigationService } from '../common/navigation/NavigationService'
import { appEvents } from '../shell/events'
import { router } from '../shell/router'
import { UserService } from '../shell/session/UserService'
import { ZvUpdateService } from '../shell/update/ZvUpdateService'
import { startRule } from './startRule'

type Values = Record<string, string | undefined>

/** What a link into the app does. It may answer with the place to show instead of the screen that is open. */
type Action = (values: Values) => RouteLocationRaw | void

/** Links to features that are still to come. */
const later: Action = () => ExternalLinkService.gotoUnknown()

/** For what may lead to another screen: that must not meet the change to the one below. */
function afterNavigation(work: () => unknown) {
  const stop = router.afterEach(() => {
    stop()
    void work()
  })
}

const register: Action = ({ c, code }) => afterNavigation(() => ExternalLinkService.confirmRegistration(c ?? code))

const resetPassword: Action = ({ c, code }) =>
  afterNavigation(() => ExternalLinkService.gotoStateForgotpassword(c ?? code))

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
  '/c': register,
  '/external/register': register,
  '/external/invitation': register,
  '/external/target': later,
  '/external/calendar': later,
  '/external/calendar/organisation': ({ calendarId, entryId }) =>
    ExternalLinkService.gotoOrganisationCalendarEntry(calendarId, entryId),
  '/external/form': later,
  '/external/document-dispatch-inbox': () => ExternalLinkService.gotoDocumentMyDocuments(),
  '/external/forgotpassword': resetPassword,
  '/p': resetPassword,
}

/**
 * Carries out a link. The screen that is open stays below what the link opens; in a fresh tab the first screen is
 * entered before, so that nothing ever stands over an empty page.
 */
export async function linkRules(
  to: RouteLocationNormalized,
  from: RouteLocationNormalized,
): Promise<RouteLocationRaw | undefined> {
  const action = isCompanySignIn(to) ? takeCompanySignIn(to) : links[to.path.replace(/(.)\/$/, '$1')]
  if (!action) return undefined
  // The link itself doesn't stay in the history: "back" would carry it out again.
  const screen = from.matched.length ? { path: from.path, query: from.query, replace: true } : await startRule()
  return action(singleValues(to.query)) ?? screen
}

/** The organisation's own sign-in page puts its answer where the path would be. */
const isCompanySignIn = ({ path }: RouteLocationNormalized) => path.includes('access_token=')
const takeCompanySignIn =
  ({ fullPath }: RouteLocationNormalized) =>
  () =>
    afterNavigation(() => ActiveDirectoryService.handleOauth2Callback(`${location.origin}/#${fullPath}`))

function singleValues(query: LocationQuery): Values {
  return Object.fromEntries(
    Object.entries(query).map(([name, value]) => [name, (Array.isArray(value) ? value[0] : value) || undefined]),
  )
}
