/** The numbers in menu, bell, page title and on the app's icon. */
import { is } from 'quasar'
import { shallowRef } from 'vue'
import type { Id } from '@/shell/records'
import { appBadge } from '@/device/appBadge'
import { appEvents } from '@/shell/events'
import { pageTitle } from '@/shell/pageTitle'
import { UserService } from '@/shell/session/UserService'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import { otherNews, type BadgeTotals, type OtherBadgeKey, type OtherTop, type OtherTotals } from '@/shell/Badge'
import { totalsOf } from './badgeRules'
import { subjects } from '@/shell/subjects'

/** In milliseconds: changes come in bursts, which are told together. */
const TELL_AFTER = 600

interface OtherEntry {
  key: OtherBadgeKey
  id: Id
}

const lastTold = shallowRef<BadgeTotals>()
/** The news of the subjects in `otherNews`; empty until the first load. */
let others: Partial<Record<OtherTop, OtherEntry[]>> = {}
let timer: ReturnType<typeof setTimeout> | undefined

const countOthers = (): OtherTotals =>
  Object.fromEntries(Object.entries(others).map(([top, entries]) => [otherNews[top as OtherTop].total, entries.length]))

const current = () =>
  totalsOf({
    groups: GroupCacheService.getBadgeCountSum(),
    channels: subjects.channel?.badges.getBadgeCountSum(),
    forms: subjects.form?.badges.getBadgeCountSum(),
    others: countOthers(),
  })

function tell() {
  if (!UserService.signedIn()) return
  const totals = current()
  lastTold.value = totals
  appBadge.set(totals.allBadgeCount)
  pageTitle.titleBadgeCount = totals.allBadgeCount
  appEvents.send('badges:new-badges', totals)
}

/** To be called after a change of badges: everybody hears of the new numbers. */
export function changed() {
  clearTimeout(timer)
  timer = setTimeout(tell, TELL_AFTER)
}

/** Compares the numbers: some change without a change of badges, as when a group has gone. */
export function compare() {
  if (!is.deepEqual(lastTold.value, current())) changed()
}

export function setOthers(top: OtherTop, entries: OtherEntry[]) {
  const known = others[top]
  others[top] = entries
  if (!entries.length) appEvents.send('badges:none', `${top}-entry`)
  const news = entries.filter(({ id }) => known?.every((other) => other.id !== id))
  if (!news.length) return
  const keys = [...new Set(news.map(({ key }) => key))]
  appEvents.send('badges:news', { topId: `${top}-entry`, keys, sum: entries.length })
  if (top === 'dispatch') appEvents.send('badges:new-document-dispatch-entries')
}

export function reset() {
  clearTimeout(timer)
  lastTold.value = undefined
  others = {}
}

export const dispatchEntries = () => others.dispatch?.map(({ id }) => id) ?? []
export const told = () => lastTold.value
