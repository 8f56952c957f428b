import { appEvents, rootEvents } from '@/shell/events'
import { t } from '@/shell/languages/texts'
import type { Id } from '@/shell/records'
import { router } from '@/shell/router'
import { UserService } from '@/shell/session/UserService'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'

interface EndedSession {
  userId: Id
  /** What was on screen, with the post that was open over it. */
  address: string
  isTold?: boolean
}

/** Of this tab: some sign-ins lead over another page. */
const KEY = 'zv.endedSession'

function read(): EndedSession | undefined {
  try {
    return JSON.parse(sessionStorage.getItem(KEY) ?? 'null') ?? undefined
  } catch {
    return undefined // forbidden by the browser
  }
}

function write(ended?: EndedSession) {
  try {
    if (ended) sessionStorage.setItem(KEY, JSON.stringify(ended))
    else sessionStorage.removeItem(KEY)
  } catch {
    // forbidden by the browser: the next sign-in leads home
  }
}

/** Somebody who was in the middle of something finds the start screen. */
function tell() {
  const ended = read()
  if (!ended || ended.isTold) return
  write({ ...ended, isTold: true })
  void ZvPopupService.alert(t('navigation.session_ended.title'), t('navigation.session_ended.body'))
}

/** Leads the same user from home to where the last session has ended. */
function goOn() {
  const ended = read()
  write()
  if (ended?.userId === UserService.getUserId()) void router.replace(ended!.address)
}

function start() {
  rootEvents.on('user:session-ended', ({ userId }) => write({ userId, address: router.options.history.location }))
  appEvents.on('user:signout', tell)
  // After a sign-in in another tab this one has started anew.
  if (UserService.signedIn()) ZvUpdateService.afterStartup('ended-session', goOn)
}

/** A session that has ended by itself: says so, and brings its user back after the next sign-in. */
export const endedSession = { start, goOn }
