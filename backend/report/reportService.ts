import { Hono } from 'hono'
import { refuse, signedInAdmin, type CallEnv } from '../frame/call'
import { reportOf } from './statistics'

const isDate = (text = '') => /^\d{4}-\d{2}-\d{2}$/.test(text)

/** How the organisation uses the app, for its administrators. */
export const reportService = new Hono<CallEnv>().get('/statistic', (call) => {
  const { tenant } = signedInAdmin(call)
  const { start = '', end = '' } = call.req.query()
  if (!isDate(start) || !isDate(end)) refuse(400, 'two dates are expected')
  return call.json(reportOf(tenant, start, end))
})
