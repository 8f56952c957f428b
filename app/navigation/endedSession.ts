import { appEvents, rootEvents } from '@/shell/events'
import { t } from '@/shell/languages/texts'
import type { Id } from '@/shell/records'
import { router } from '@/shell/router'
import { UserService } from '@/shell/session/UserService'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'

interface EndedSession {
  userId: Id
  /** What was on screen. */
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
    // forbidden by the browser: the next sign-in leads to the start page
  }
}

/** Somebody who was in the middle of something finds the start screen. */
function tell() {
  const ended = read()
  if (!ended || ended.isTold) return
  write({ ...ended, isTold: true })
  void ZvPopupService.alert(t('navigation.session_ended.title'), t('navigation.session_ended.body'))
}

/** The address at which the user was when the last session ended by itself; nothing for anybody else. */
function take(): string | undefined {
  const ended = read()
  write()
  return ended?.userId === UserService.getUserId() ? ended?.address : undefined
}

function start() {
  rootEvents.on('user:session-ended', ({ userId }) => write({ userId, address: router.currentRoute.value.fullPath }))
  appEvents.on('user:signout', tell)
}

export const endedSession = { start, take }
