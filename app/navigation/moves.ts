import { isNavigationFailure, NavigationFailureType, type LocationQueryRaw } from 'vue-router'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { SideMenuService } from '@/ui/menu/SideMenuService'
import { closeSoftKeyboard } from '@/ui/keyboard/softKeyboard'
import { appEvents } from '@/shell/events'
import type { Id } from '@/shell/records'
import { UserService } from '@/shell/session/UserService'
import { coverList } from './coveredList'
import { subjects, type GroupAnswers } from '@/shell/subjects'
import { goTo } from './goTo'
import * as navigationHistory from './navigationHistory'
import { areaOf, type AreaType, type NavigationHistoryEntry } from './places'
import { sayNotSignedIn } from './signedOut'
import { reportFailure } from '@/ui/modal/reportFailure'

const ADMIN_CONSOLE = 'app-admin.main.dashboard'
/** After so many milliseconds the console's frame is there. */
const MENU_OPENS = 300

interface Move {
  /** True when the history itself leads there. */
  noHistory?: boolean
  /** Opens again what leads there, for whoever goes back. */
  comeBack?(): unknown
}

const note = ({ noHistory, comeBack }: Move, entry: NavigationHistoryEntry) =>
  void (noHistory || navigationHistory.record(entry, comeBack))

/** At most one group, channel or link is on screen. */
export function setActive(kind?: 'channel' | 'link', id?: Id) {
  for (const other of ['group', 'channel', 'link'] as const) if (other !== kind) subjects[other]?.setActive()
  if (kind) subjects[kind]?.setActive(id)
}

/** As `toArea`, for those who go on when the move is over. */
export function reachArea(type: AreaType, move: Move & { id?: Id; query?: LocationQueryRaw } = {}) {
  const area = areaOf(type)
  const id = area.fixedId ?? move.id
  if (!id) return
  note(move, { type, id })
  closeSoftKeyboard() // it would cover the next screen
  const leaving = goTo(area.state, area.param ? { [area.param]: id } : {}, move.query)
  const arrived = async () => {
    // A group whose screen stays, since the move has failed, stays the active one.
    const failure = await leaving
    if (!failure || isNavigationFailure(failure, NavigationFailureType.duplicated)) setActive()
    if (type === 'formTemplate') ZvUpdateService.setSwitchingVerySoonToAnotherEntity()
  }
  ZvUpdateService.afterStartup(`navigation-service-navigate-${area.key}`, arrived, true)
  return leaving
}

export const toArea = (...target: Parameters<typeof reachArea>): void => void reachArea(...target)

/** The switch to the tab makes the group the active one. */
function leaveForGroup(groupId: Id, move: Move = {}) {
  subjects.link?.setActive()
  subjects.channel?.setActive()
  note(move, { type: 'group', id: groupId })
}

type TabMove =
  | 'toDefaultTab'
  | 'toMessages'
  | 'toEvent'
  | 'toEventWithReload'
  | 'toGallery'
  | 'toDocuments'
  | 'toMembers'

export function toGroup<M extends TabMove>(move: Move, tab: M, ...target: Parameters<GroupAnswers[M]>) {
  leaveForGroup(target[0], move)
  const open = subjects.group![tab] as (...target: Parameters<GroupAnswers[M]>) => Promise<unknown>
  return open(...target).catch((error) =>
    reportFailure(error, 'NavigationService: Error opening a group', { tell: true }),
  )
}

export async function toEventWithoutGroupId(eventId: Id) {
  try {
    const groupId = await subjects.group!.toEventWithoutGroupId(eventId)
    if (groupId) leaveForGroup(groupId)
  } catch {
    toArea('dashboard') // the user has been told
  }
}

export async function toChatWith(userId: Id) {
  SideMenuService.closeSideMenus()
  const chat = await subjects.group!.toRapidGroup(userId).catch(() => undefined) // the user has been told
  if (chat) navigationHistory.record({ type: 'group', id: chat.group.id })
}

export function channelShown(channelId: Id) {
  navigationHistory.recordShown({ type: 'channel', id: channelId })
  setActive('channel', channelId)
}

export async function toChannel(channelId: Id, move: Move = {}) {
  coverList(false)
  note(move, { type: 'channel', id: channelId })
  setActive('channel', channelId)
  if (!UserService.signedIn()) return sayNotSignedIn()
  appEvents.send('close-fullscreen-view')
  await goTo('home.main.content', { channelId })
  ZvUpdateService.setSwitchingVerySoonToAnotherEntity()
}

/** The post opens when its channel is there: the way out of the console closes all dialogs. */
export async function toPost(channelId: Id, articleId?: Id, scrollToLastComment?: boolean) {
  const leaving = toChannel(channelId)
  if (!articleId) return leaving
  const opened = coverList(true)
  await leaving
  void Promise.resolve(subjects.channel?.showArticle(channelId, articleId, scrollToLastComment)).then(opened)
}

export function linkShown(linkId?: Id, move: Move = {}) {
  if (linkId && !move.noHistory) navigationHistory.recordShown({ type: 'external', id: linkId })
  setActive('link', linkId)
}

export function toExternalContent(linkId: Id, move: Move = {}) {
  note(move, { type: 'external', id: linkId })
  setActive('link', linkId)
  return goTo('home.main.externalcontent', { linkId })
}

export async function toAdminState(stateName: string, params: Record<string, string> = {}, move: Move = {}) {
  note(move, { type: 'app-admin-realm', id: stateName, params })
  const failure = await goTo(stateName, params)
  if (!failure) setActive() // the history leads here straight from a group or channel
  return failure
}

export async function toAdminConsole() {
  const leaving = toAdminState(ADMIN_CONSOLE)
  setActive()
  if (!(await leaving)) setTimeout(SideMenuService.openLeftSideMenu, MENU_OPENS)
}
