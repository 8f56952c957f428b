import { createMiddleware } from 'hono/factory'
import { onMessage } from '../chat/messages'
import { noteAct, onAct } from '../frame/acts'
import type { CallEnv } from '../frame/call'
import { everyMinute } from '../frame/duties'
import { onForgotten } from '../frame/forgotten'
import { isPresent } from '../frame/rights'
import { secretId, type Tenant } from '../frame/tenant'
import { count, endDays, historyOf } from './history'
import { countMessage, recallPast } from './past'

/** Begins to count what people do, and fills in what was before. */
export function startReport(tenant: Tenant) {
  if (!historyOf(tenant).lastDay) recallPast(tenant)
  endDays(tenant)
  everyMinute(tenant, () => endDays(tenant))
  // The days still count how many people were active.
  onForgotten(tenant, (gone) => {
    const { activeDays } = historyOf(tenant)
    for (const id of gone.keys()) if (activeDays.has(id)) activeDays.set(secretId(), activeDays.get(id)!)
  })
  // Posts can come out by themselves in the first minute of a day.
  onAct(tenant, (by, act) => {
    endDays(tenant)
    count(tenant, by, act)
  })
  onMessage(tenant, (_groupId, message) => {
    endDays(tenant)
    countMessage(tenant, message)
  })
}

/** Calls that only ask, and those that open apps also make while nobody is there. */
const byItself = /^(GET|HEAD|OPTIONS) |\/(search|visibility|metadata|lastdisplay|devicetoken|timezone)$/

/** Whoever changes, writes or reads something new has used the app that day. */
export const countUse = createMiddleware<CallEnv>(async (call, next) => {
  const tenant = call.get('tenant')
  if (tenant) endDays(tenant)
  await next()
  const me = call.get('me')
  const isHere = me && isPresent(tenant, me.id) // nothing is kept of those who have just left
  if (isHere && call.res.ok && !byItself.test(`${call.req.method} ${call.req.path}`)) noteAct(tenant, me.id)
})
