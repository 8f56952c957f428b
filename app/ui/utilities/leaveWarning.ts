import { Config } from '@/shell/config'
import { appEvents } from '@/shell/events'
import { watchSession } from '@/shell/session/sameSession'

/** Whether something that was typed goes with the page, asked of everything that is open. */
const losses = new Set<() => boolean>()
let isAnswered = false

/**
 * For what isn't saved yet: until the returned function is called, the browser asks before it reloads or leaves the page,
 * provided that `isNeeded` says so then. `isLost` is false of what will be there again. What belongs to a session ends with it.
 */
export function askBeforeReload(isNeeded = () => true, isLost = isNeeded) {
  const isOver = watchSession()
  const ask = (event: Event) => void (!isAnswered && !isOver() && isNeeded() && event.preventDefault())
  const loses = () => !isOver() && isLost()
  losses.add(loses)
  if (Config.IsBuildTargetBrowser) addEventListener('beforeunload', ask)
  return () => {
    losses.delete(loses)
    removeEventListener('beforeunload', ask)
  }
}

/** For whoever offers `reloadPage`, and has to say so. */
export const wouldReloadLose = () => [...losses].some((isLost) => isLost())

/** Reloads the page for a user who has been asked: what can be kept is kept, and the browser doesn't ask once more. */
export function reloadPage() {
  appEvents.send('close-all-modals', { automaticSignOut: true })
  isAnswered = true
  location.reload()
}
