import { Hono } from 'hono'
import { bodyOf, refuse, textOf, type Call, type CallEnv } from '../frame/call'
import { isHere } from '../frame/rights'
import { ownRecords } from '../frame/tenant'
import { answerSignedIn, issueToken, signOut } from '../frame/tokens'
import { isTooOften } from '../frame/tries'
import { canSignIn, findByAddress, findByPhone } from '../user/users'
import { completeRegistration } from './completeRegistration'
import { userOfAccessToken } from './idp'
import { checkPassword } from './passwords'

export const authenticationService = new Hono<CallEnv>()

/** The people who have signed in with a company account before. */
const companySignIns = ownRecords('companySignIns', () => new Set<string>())

authenticationService.post('/login', async (call) => {
  const tenant = call.get('tenant')
  if (tenant.otherEnvironment) refuse(403, 'message: [ZAMVEL_API_3100] Unsupported context')
  const body = await bodyOf(call)
  const [username, phone] = [textOf(body.username), textOf(body.mobilePhoneNumber)]
  const user = findByAddress(tenant, username) ?? findByPhone(tenant, phone)
  if (!user) return refuseUnknown(call, username || phone)
  await checkPassword(call, user.id, textOf(body.password))
  if (!canSignIn(user)) refuse(401)
  return answerSignedIn(call, tenant, user)
})

/** Answers as if there were an account with a wrong password, or the tries would tell who has one. */
async function refuseUnknown(call: Call, address: string) {
  if (!isTooOften(call, 'signIn'))
    await checkPassword(call, `unknown ${address.trim().toLowerCase().slice(0, 100)}`, '')
  return refuse(401, 'wrong name or password')
}

authenticationService.post('/login/outbound/authentication', async (call) => {
  const tenant = call.get('tenant')
  const user = userOfAccessToken(tenant, textOf((await bodyOf(call)).token))
  if (!isHere(user)) refuse(400, 'sign-in with the company account failed')
  user.outboundAuthenticationEnabled = true // signing out ends the session there as well
  if (user.state === 'INVITED') completeRegistration(tenant, user)
  const signIns = companySignIns(tenant)
  const firstLogin = !signIns.has(user.id)
  signIns.add(user.id)
  return call.json({ token: issueToken(tenant, user), firstLogin })
})

authenticationService.post('/logout', (call) => {
  signOut(call.get('tenant'), call.req.header('X-AUTH-TOKEN'))
  // Browsers still hold what they got from earlier versions, tokens too, which said nothing of "no-store".
  return call.body(null, 204, { 'Clear-Site-Data': '"cache"' })
})
