import type { Id } from '@/shell/records'
import { subjects } from '@/shell/subjects'
import { watchSession } from '@/shell/session/sameSession'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import type { GroupWrapper } from '@/group/GroupWrapper'
import { resetTypeOf, type BadgedWrapper, type BadgeKey } from '@/shell/Badge'
import { BadgeDataService } from './BadgeDataService'
import { groupKind, type BadgeKind } from './badgeKinds'
import * as badgeLoading from './badgeLoading'
import { withEmptied, withReset } from './badgeRules'

/** True while a tapped notification is about to open something else: what is on screen now isn't being looked at. */
function isLeaving(id: Id) {
  const next = ZvUpdateService.getSwitchingVerySoonToAnotherEntity()
  return Boolean(next) && next !== id
}

/**
 * The user has seen what these lists hold. They are emptied here at once, then on the server. `force` tells the server
 * also when nothing is listed: it can know of something new that we haven't loaded yet.
 */
export async function resetLists<Wrapper extends BadgedWrapper>(
  kind: BadgeKind<Wrapper>,
  wrapper: Wrapper | undefined,
  keys: readonly BadgeKey[],
  force = false,
) {
  if (!wrapper || ZvUpdateService.isPaused() || isLeaving(kind.idOf(wrapper))) return
  const hasLeft = watchSession()
  const isOver = () => hasLeft() || isLeaving(kind.idOf(wrapper))
  await new Promise((resolve) => setTimeout(resolve)) // whoever calls can still read the lists
  if (isOver()) return
  const known = keys.filter((key) => force || kind.held(wrapper)?.[key])
  await resetOnServer(kind, wrapper, known)

  await badgeLoading.settled()
  if (isOver()) return
  const late = keys.filter((key) => !known.includes(key) && kind.held(wrapper)?.[key])
  await resetOnServer(kind, wrapper, late)
}

async function resetOnServer<Wrapper extends BadgedWrapper>(
  kind: BadgeKind<Wrapper>,
  wrapper: Wrapper,
  keys: BadgeKey[],
) {
  if (!keys.length) return
  const held = kind.held(wrapper)
  if (held) kind.update(wrapper, withEmptied(held, keys), true)
  await Promise.all(keys.map((key) => resetList(kind, wrapper, key)))
  badgeLoading.replaceRunning()
}

async function resetList<Wrapper extends BadgedWrapper>(kind: BadgeKind<Wrapper>, wrapper: Wrapper, key: BadgeKey) {
  const id = kind.idOf(wrapper)
  const isOver = watchSession()
  const endReset = kind.beginReset(id, key)
  try {
    const until = key === 'messageNew' ? subjects.chat?.newestDate(id) : undefined // what comes meanwhile stays new
    await BadgeDataService.reset([kind.path, id, 'type', resetTypeOf(key)], until)
  } catch (error) {
    return badgeLoading.report(`Error reset badge type '${key}' for ${kind.name} with id ${id}`, error)
  } finally {
    endReset()
  }
  if (isOver()) return
  const held = kind.held(wrapper)
  if (held) kind.update(wrapper, withReset(held, key), true)
}

/** The user has opened a group; the server calls that a reset of the new members. */
export async function resetNewGroup(groupWrapper?: GroupWrapper) {
  if (!groupWrapper || ZvUpdateService.isPaused()) return
  const isOver = watchSession()
  await badgeLoading.settled()
  if (isOver() || groupKind.held(groupWrapper)?.groupSeen !== false) return
  await resetOnServer(groupKind, groupWrapper, ['memberNew'])
}
