import type { LocationQuery, RouteLocationNormalized, RouteLocationRaw } from 'vue-router'
import { ActiveDirectoryService } from '@/account/company/ActiveDirectoryService'
import { DeeplinkService } from '@/entrance/DeeplinkService'
import * as ExternalLinkService from '@/entrance/ExternalLinkService'
import * as afterSignIn from '@/navigation/afterSignIn'
import { router } from '@/shell/router'
import { UserService } from '@/shell/session/UserService'
import { isInUse } from '@/tenant/inUse'
import { startRule } from './startRule'

type Values = Record<string, string | undefined>

/** Links into the app by path. They come from mails, messages and other apps, and aren't screens themselves. */
const links: Record<string, (values: Values) => unknown> = {
  '/publiclink': ({ channelId, articleId }) =>
    channelId ? ExternalLinkService.gotoPublicLink(channelId, articleId) : ExternalLinkService.gotoUnknown(),
  '/user-profile': ({ userId }) => ExternalLinkService.gotoUserProfile(userId),
  '/start_chat': ({ userId }) => ExternalLinkService.gotoChat(userId),
  '/edit_location': ({ mapId, entryId }) => ExternalLinkService.editLocation(mapId, entryId),
  '/c': ({ code }) => ExternalLinkService.confirmRegistration(code),
  '/external/register': ({ code }) => ExternalLinkService.confirmRegistration(code),
  '/external/invitation': ({ code }) => ExternalLinkService.confirmRegistration(code),
  '/external/target': DeeplinkService.handleTarget,
  '/external/calendar': ({ eventId }) => ExternalLinkService.gotoGroupEvent(eventId),
  '/external/calendar/organisation': ({ calendarId, entryId }) =>
    ExternalLinkService.gotoOrganisationCalendarEntry(calendarId, entryId),
  '/external/form': ({ formId }) => ExternalLinkService.gotoForm(formId),
  '/external/document-dispatch-inbox': ExternalLinkService.gotoDocumentMyDocuments,
  '/external/notification': ExternalLinkService.gotoNotification,
  '/external/forgotpassword': ({ code }) => ExternalLinkService.gotoStateForgotpassword(code),
  '/p': ({ code }) => ExternalLinkService.gotoStateForgotpassword(code),
}

/** These are for everybody; the others wait for a sign-in. */
const forEverybody = /^\/(publiclink|c|p|external\/(register|invitation|forgotpassword))$/

const withoutSlash = (path: string) => path.replace(/(.)\/$/, '$1')
export const isLinkForUsers = (path: string) =>
  Object.hasOwn(links, withoutSlash(path)) && !forEverybody.test(withoutSlash(path))

/**
 * Carries out a link. The screen that is open stays below what the link opens; in a fresh tab the first screen is
 * entered before, so that nothing ever stands over an empty page.
 */
export async function linkRules(
  to: RouteLocationNormalized,
  from: RouteLocationNormalized,
): Promise<RouteLocationRaw | undefined> {
  const values = singleValues(to.query)
  // The organisation's own sign-in page puts its answer where the path would be.
  const isCompanySignIn = /[/&](access_token|error)=/.test(to.path)
  const path = withoutSlash(to.path)
  const open = isCompanySignIn ? () => takeCompanySignIn(to) : links[path]
  if (!open) return undefined
  // The link itself doesn't stay in the history: "back" would carry it out again.
  const screen = await screenBelow(from)
  const isPost = path === '/publiclink' && values.channelId
  if (!UserService.signedIn() && (isPost || isLinkForUsers(path))) afterSignIn.keep(to.fullPath)
  if (!UserService.signedIn() && isPost && isInUse('publicArea')) {
    const { channelId, articleId } = values
    return { name: 'public.main.overview', params: { channelId }, query: { articleId }, replace: true }
  }
  afterNavigation(() => open(values))
  return screen
}

const takeCompanySignIn = ({ fullPath }: RouteLocationNormalized) =>
  ActiveDirectoryService.handleOauth2Callback(`${location.origin}/#${fullPath}`)

/** What was on screen when a link came; in a fresh tab the first screen. */
export const screenBelow = async (from: RouteLocationNormalized): Promise<RouteLocationRaw> =>
  from.matched.length ? { path: from.path, query: from.query, replace: true } : startRule()

/** What leads to another screen must not meet the change to the one below. */
export function afterNavigation(work: () => unknown) {
  const stop = router.afterEach(() => {
    stop()
    void work()
  })
}

/** Short links call their code "c". */
function singleValues(query: LocationQuery): Values {
  const values: Values = Object.fromEntries(
    Object.entries(query).map(([name, value]) => [name, (Array.isArray(value) ? value[0] : value) || undefined]),
  )
  return { ...values, code: values.c ?? values.code }
}
