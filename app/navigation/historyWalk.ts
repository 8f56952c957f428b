import { appEvents } from '@/shell/events'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { router } from '@/shell/router'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { toAdminState, toArea, toChannel, toExternalContent, toGroup } from './moves'
import * as navigationHistory from './navigationHistory'
import { areas, type AreaType, type NavigationHistoryEntry } from './places'

/** After so many milliseconds the frame of the other side is there. */
const FRAME_CHANGES = 100

function open({ type, id, params }: NavigationHistoryEntry) {
  const move = { noHistory: true }
  if (type in areas) toArea(type as AreaType, { ...move, id })
  else if (type === 'group') void toGroup(move, 'toDefaultTab', id)
  else if (type === 'channel') void toChannel(id, move)
  else if (type === 'external') void toExternalContent(id, move)
  else if (type === 'app-admin-realm') void toAdminState(id, params, move)
  else zvRemoteLogger.error(`NavigationService, goBackInHistory: Unknown type ${String(type)}, id: ${String(id)}`)
}

/** Tells the frames that the admin console was entered or left. */
export function tellAdminConsole(opened: boolean) {
  setTimeout(() => {
    appEvents.send('app-admin-console-opened-or-closed', { opened })
    navigationHistory.announce()
  }, FRAME_CHANGES)
}

const isAdmin = (entry?: NavigationHistoryEntry) => entry?.type === 'app-admin-realm'

/** A screen below the current place is open, not the place itself. */
function isBelow(place?: NavigationHistoryEntry) {
  const { below, param } = areas.documentDispatchDefinition
  const { name, params } = router.currentRoute.value
  return place?.type === 'documentDispatchDefinition' && name === below && params[param] === place.id
}

/** Goes one place back or forward; says whether there was one. */
export function walk(by: -1 | 1) {
  const left = navigationHistory.current()
  if (by < 0 && left && isBelow(left)) {
    open(left)
    return true
  }
  const reached = navigationHistory.step(by)
  if (!reached) return false
  if (by < 0) NotificationFactory.back()
  else NotificationFactory.forward()
  open(reached)
  if (by < 0) navigationHistory.comeBackFrom(left)
  navigationHistory.announce(reached)
  if (isAdmin(left) !== isAdmin(reached)) tellAdminConsole(isAdmin(reached))
  return true
}
