import { Hono } from 'hono'
import { plainCode } from '@/account/registration/records'
import type { Id, Ms } from '@/shell/records'
import { bodyOf, refuse, textOf, type CallEnv } from '../frame/call'
import { send } from '../frame/outbox'
import { now, ownRecords, secretId, type Tenant } from '../frame/tenant'
import { answerSignedIn } from '../frame/tokens'
import { admitTry, isTooOften } from '../frame/tries'
import { canSignIn, findByAddress, findByPhone, isAddressOf, newCode } from '../user/users'
import { setPassword } from './passwords'

const LIFETIME = 3600 * 1000
/** Who asks again so soon gets the same code: the first message may be on its way, or it was somebody else who asked. */
const RECENT = 10 * 60_000

interface Reset {
  userId: Id
  sentTo: string
  confirmationId: string
  madeAt: Ms
}

/** Requested resets by code, one for each user. The code leads to the confirmation id, and that one to the new password. */
const resetsOf = ownRecords('passwordResets', () => new Map<string, Reset>())

function addReset(tenant: Tenant, userId: Id, sentTo: string) {
  const resets = resetsOf(tenant)
  for (const [former, reset] of resets) if (reset.userId === userId) resets.delete(former)
  const code = newCode()
  resets.set(code, { userId, sentTo, confirmationId: secretId(), madeAt: now() })
  return code
}

/**
 * The resets that still hold, but for those of people whose address has been corrected since: the code may lie in the
 * mail of somebody else.
 */
const openResets = (tenant: Tenant) =>
  [...resetsOf(tenant)].filter(([, { userId, sentTo, madeAt }]) => {
    const user = tenant.users.get(userId)
    return now() < madeAt + LIFETIME && user !== undefined && isAddressOf(user, sentTo)
  })

export const passwordReset = new Hono<CallEnv>()

passwordReset.post('/newpassword', async (call) => {
  const tenant = call.get('tenant')
  const { username, mobilePhoneNumber } = await bodyOf(call)
  const countUnknown = admitTry(call, 'lookup')
  const user = findByAddress(tenant, textOf(username)) ?? findByPhone(tenant, textOf(mobilePhoneNumber))
  if (!user || !canSignIn(user)) {
    countUnknown()
    return refuse(404, 'not registered')
  }
  const to = (textOf(username) && user.username) || user.mobilePhoneNumber || ''
  const sent = openResets(tenant).find(([, { userId, sentTo }]) => userId === user.id && sentTo === to)
  // Others may have asked all the time: what the last message says holds for the account's owner, too.
  if (sent && isTooOften(call, 'message', user.id)) return call.body(null, 204)
  admitTry(call, 'message', user.id)()
  const code = sent && now() < sent[1].madeAt + RECENT ? sent[0] : addReset(tenant, user.id, to)
  send(tenant, to, `${tenant.properties.title}: choose a new password`, code, '/external/forgotpassword')
  return call.body(null, 204)
})

passwordReset.put('/changepassword/check', async (call) => {
  const sent = plainCode(textOf((await bodyOf(call)).code)).toUpperCase()
  const countWrong = admitTry(call, 'code')
  const found = openResets(call.get('tenant')).find(([code]) => code === sent)
  if (found) return call.json({ confirmationId: found[1].confirmationId })
  countWrong()
  return refuse(409, 'wrong or used code')
})

passwordReset.post('/changepassword/confirmation', async (call) => {
  const tenant = call.get('tenant')
  const { password, confirmationId } = await bodyOf(call)
  const found = openResets(tenant).find(([, entry]) => entry.confirmationId === confirmationId)
  const [code, reset] = found ?? refuse(409, 'used')
  const user = tenant.users.get(reset.userId)
  if (!user || !canSignIn(user)) refuse(404, 'not registered')
  setPassword(call, user, textOf(password))
  resetsOf(tenant).delete(code)
  return answerSignedIn(call, tenant, user)
})
