import { Hono } from 'hono'
import { plainCode } from '@/account/registration/records'
import type { Id } from '@/shell/records'
import { bodyOf, refuse, textOf, type CallEnv } from '../frame/call'
import { send } from '../frame/outbox'
import { ownRecords, type Tenant } from '../frame/tenant'
import { answerSignedIn } from '../frame/tokens'
import { findByAddress, findByPhone, newCode, secretId } from '../user/users'
import { setPassword } from './passwords'

/** Requested resets by code. The code leads to the confirmation id, and that one to the new password. */
const resetsOf = ownRecords(
  'passwordResets',
  () => new Map<string, { userId: Id; sentTo?: string; confirmationId: string }>(),
)

export const addReset = (tenant: Tenant, userId: Id, sentTo?: string, code = newCode()) => {
  resetsOf(tenant).set(code, { userId, sentTo, confirmationId: secretId() })
  return code
}

/**
 * The resets that still hold, but for those of people whose address has been corrected since: the code may lie in the
 * mail of somebody else.
 */
const openResets = (tenant: Tenant) =>
  [...resetsOf(tenant)].filter(([, { userId, sentTo }]) => {
    const user = tenant.users.get(userId)
    return sentTo === user?.username || sentTo === user?.mobilePhoneNumber
  })

export const passwordReset = new Hono<CallEnv>()

passwordReset.post('/newpassword', async (call) => {
  const tenant = call.get('tenant')
  const { username, mobilePhoneNumber } = await bodyOf(call)
  const user = findByAddress(tenant, textOf(username)) ?? findByPhone(tenant, textOf(mobilePhoneNumber))
  if (!user?.enabled || user.state !== 'CONFIRMED') refuse(404, 'not registered')
  const to = (textOf(username) && user.username) || user.mobilePhoneNumber || ''
  send(
    tenant,
    to,
    `${tenant.properties.title}: choose a new password`,
    addReset(tenant, user.id, to),
    '/external/forgotpassword',
  )
  return call.body(null, 204)
})

passwordReset.put('/changepassword/check', async (call) => {
  const sent = plainCode(textOf((await bodyOf(call)).code))
  const [, reset] = openResets(call.get('tenant')).find(([code]) => code === sent) ?? refuse(409, 'wrong or used code')
  return call.json({ confirmationId: reset.confirmationId })
})

passwordReset.post('/changepassword/confirmation', async (call) => {
  const tenant = call.get('tenant')
  const { password, confirmationId } = await bodyOf(call)
  const found = openResets(tenant).find(([, entry]) => entry.confirmationId === confirmationId)
  const [code, reset] = found ?? refuse(409, 'used')
  const user = tenant.users.get(reset.userId)
  if (!user?.enabled || user.state !== 'CONFIRMED') refuse(404, 'not registered')
  setPassword(tenant, user, textOf(password))
  resetsOf(tenant).delete(code)
  return answerSignedIn(call, tenant, user)
})
