import { is } from 'quasar'
import { shallowRef } from 'vue'
import type { Id } from '@/shell/records'
import { appBadge } from '@/device/appBadge'
import { appEvents } from '@/shell/events'
import { pageTitle } from '@/shell/pageTitle'
import { UserService } from '@/shell/session/UserService'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import type { BadgeTotals } from '@/shell/Badge'
import { totalsOf } from './badgeRules'
import { subjects } from '@/shell/subjects'

/** In milliseconds: changes come in bursts, which are told together. */
const TELL_AFTER = 600

const told = shallowRef<BadgeTotals>()
/** The new personal documents; nothing until the first load. */
let dispatchEntries: Id[] | undefined
let timer: ReturnType<typeof setTimeout> | undefined

const current = () =>
  totalsOf({
    groups: GroupCacheService.getBadgeCountSum(),
    channels: subjects.channel?.badges.getBadgeCountSum(),
    forms: subjects.form?.badges.getBadgeCountSum(),
    dispatch: dispatchEntries?.length,
  })

function tell() {
  if (!UserService.signedIn()) return
  const totals = current()
  told.value = totals
  appBadge.set(totals.allBadgeCount)
  pageTitle.titleBadgeCount = totals.allBadgeCount
  appEvents.send('badges:new-badges', totals)
}

/** To be called after a change of badges: everybody hears of the new numbers. */
function changed() {
  clearTimeout(timer)
  timer = setTimeout(tell, TELL_AFTER)
}

/** Compares the numbers: some change without a change of badges, as when a group has gone. */
function compare() {
  if (!is.deepEqual(told.value, current())) changed()
}

function setDispatchEntries(ids: Id[]) {
  const known = dispatchEntries
  dispatchEntries = ids
  if (known && ids.some((id) => !known.includes(id))) appEvents.send('badges:new-document-dispatch-entries')
}

function reset() {
  clearTimeout(timer)
  told.value = undefined
  dispatchEntries = undefined
}

/** The numbers in menu, bell, page title and on the app's icon. */
export const badgeTotals = {
  changed,
  compare,
  reset,
  setDispatchEntries,
  dispatchEntries: () => [...(dispatchEntries ?? [])],
  told: () => told.value,
}
