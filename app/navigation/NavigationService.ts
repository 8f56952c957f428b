import { BASE_CONFIG } from '@/shell/config'
import { appEvents } from '@/shell/events'
import { router } from '@/shell/router'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import type { Id } from '@/shell/records'
import { subjects } from '@/shell/subjects'
import * as afterSignIn from './afterSignIn'
import { followBrowserBack, followBrowserForward } from './goTo'
import { tellAdminConsole, walk } from './historyWalk'
import {
  channelShown,
  linkShown,
  reachArea,
  toAdminConsole,
  toAdminState,
  toArea,
  toChannel,
  toChatWith,
  toEventWithoutGroupId,
  toExternalContent,
  toGroup,
  toPost,
} from './moves'
import * as navigationHistory from './navigationHistory'
import { noteTypedPlaces } from './typedPlaces'
import { openDialog } from '@/ui/modal/openDialog'

declare module '@/shell/events' {
  interface AppEvents {
    /** Nothing of the channel is stored any more. */
    'channel:clearcache': { channelId: Id }
    'close-article-modal': undefined
  }
}

const ARTICLE_CLOSES = 600

/** Goes to a state that isn't part of the app's own history. */
const navigate = (stateName: string, params: Record<string, string> = {}) => router.replace({ name: stateName, params })

/** Visitors have no history of the app's own: the browser's back button leads back. */
const toPublicState = (name: string, params: Record<string, string> = {}) =>
  router.push({ name, params, query: { tenantKey: BASE_CONFIG.settings.serverTenantKey } })

function showEventDetailsModal(groupId: Id, eventId: Id) {
  const dialog = subjects.event?.showDetails(groupId, eventId)
  if (dialog) return void openDialog(dialog)
  void toGroup({}, 'toEvent', groupId, eventId)
  appEvents.send('close-all-modals')
}

function closeTheWronglyOpenedArticleDialog(keepLink = false) {
  subjects.group?.setActive()
  subjects.channel?.setActive()
  if (!keepLink) subjects.link?.setActive()
  setTimeout(() => appEvents.send('close-article-modal'), ARTICLE_CLOSES)
}

/** Leads home from a place that has gone. Left in the history, it would lead everybody who goes back home again, for ever. */
function leaveLostPlace(id: Id) {
  navigationHistory.dropCurrent(id)
  NavigationService.navigateToHome()
}

/** For a dialog that has signed somebody in: until this is done it covers the way in, which else would show once more. */
async function enterHome() {
  // Who was in the app already, as for a new password, sees no way in, and gets no other frame with which all dialogs go.
  if (String(router.currentRoute.value.name).startsWith('home.')) appEvents.send('close-all-modals')
  await reachArea('dashboard')?.catch(() => undefined) // the router has told of it
}

function signedIn() {
  navigationHistory.startOver()
  afterSignIn.begin()
}

/** Needs the storage; the router's other rules come later. */
function start() {
  navigationHistory.start()
  noteTypedPlaces() // before a sign-in leads on from there
  afterSignIn.start()
  followBrowserBack(() => walk(-1))
  followBrowserForward(() => void walk(1))
  appEvents.on('navigate-request:home', (from) => {
    appEvents.send('close-all-modals', { asks: true }) // what they are about has gone
    if (from) leaveLostPlace(from.lostId)
    else NavigationService.navigateToHome()
  })
  appEvents.on('group:clearcache', ({ groupId }) => navigationHistory.remove(groupId))
  appEvents.on('channel:clearcache', ({ channelId }) => navigationHistory.remove(channelId))
  ZvUpdateService.afterStartup('navigation-activate', () => setTimeout(navigationHistory.announce))
  ZvUpdateService.onSignInAndSignOut('navigation', signedIn, navigationHistory.clear)
  // Only phones have push notifications.
  ZvUpdateService.onPushNotification('navigation', undefined, async (push) => {
    void import('./tappedPush').then(({ openTappedPush }) => openTappedPush(push))
  })
}

/**
 * The one way between the main places of the app. Each move tells the caches what is on screen now and is noted in the
 * app's own history.
 */
export const NavigationService = {
  start,
  navigate,
  toPublicState,

  navigateToHome: () => toArea('dashboard'),
  enterHome,
  leaveLostPlace,
  navigateToDashboard: () => toArea('dashboard'),
  navigateToUserdirectory: () => toArea('userdirectory'),
  navigateToMyArticles: () => toArea('myArticles'),
  navigateToMyDocuments: () => toArea('myDocuments'),
  navigateToMyEvents: () => toArea('myEvents'),
  navigateToFormTemplate: (id: Id) => toArea('formTemplate', { id }),
  /** With a new form, campaign or survey open. */
  navigateToNewForm: (id: Id) => toArea('formTemplate', { id, query: { write: 'new' } }),
  navigateToCalendar: (id: Id, entryId?: Id) => toArea('calendar', { id, query: { entryId } }),
  navigateToMap: (id: Id) => toArea('map', { id }),
  navigateToDocumentDispatchDefinition: (id: Id) => toArea('documentDispatchDefinition', { id }),
  toArea,

  navigateToGroup: (groupId: Id) => void toGroup({}, 'toDefaultTab', groupId),
  navigateToGroupEventTab: (groupId: Id, eventId?: Id) => void toGroup({}, 'toEvent', groupId, eventId),
  navigateToGroupEventTabWithReload: (groupId: Id, eventId: Id) =>
    void toGroup({}, 'toEventWithReload', groupId, eventId),
  navigateToGroupEventTabWithoutGroupId: (eventId: Id) => void toEventWithoutGroupId(eventId),
  /** `comeBack` opens again what leads there, for whoever goes back. */
  navigateToGroupMessagesTab: (groupId: Id, comeBack?: () => unknown) =>
    void toGroup({ comeBack }, 'toMessages', groupId),
  navigateToGroupDocumentsTab: (groupId: Id) => void toGroup({}, 'toDocuments', groupId),
  navigateToGroupMembersTab: (groupId: Id) => void toGroup({}, 'toMembers', groupId),
  navigateToRapidGroupWithUserId: (userId: Id) => void toChatWith(userId),

  navigateToChannel: (channelId: Id) => void toChannel(channelId),
  navigateToPost: (channelId: Id, articleId?: Id) => void toPost(channelId, articleId),
  navigateToExternalContent: (linkId: Id) => void toExternalContent(linkId),
  navigateToExternalContentInPublicArea: (linkId: Id) => void toPublicState('public.main.externalcontent', { linkId }),
  /** For the screens of channels and links, which can also be opened by their address. */
  navigateToChannelInternal: (channelId: Id) => channelShown(channelId),
  navigateToExternalContentInternal: (linkId?: Id, noHistory?: boolean) => linkShown(linkId, { noHistory }),
  pushGroupToHistory: (groupId: Id) => navigationHistory.recordShown({ type: 'group', id: groupId }),

  navigateToAppAdminRealm: () => void toAdminConsole(),
  navigateInAppAdminRealm: (stateName: string, params?: Record<string, string>) => void toAdminState(stateName, params),
  broadcastAppAdminConsoleOpenedOrClosed: () => tellAdminConsole(false),

  goBackInHistory: () => walk(-1),
  goForwardInHistory: () => void walk(1),

  showEventDetailsModal,
  closeTheWronglyOpenedArticleDialog,
}
