/*
 * Answers the calls about an organisation's configuration: its record, its outbound sign-in, its
 * legal texts and its profile fields. Each route that changes something first goes through
 * adminCall, which yields the caller's organisation and the body or ends the call. Record and
 * sign-in settings are then written to the tenant's properties inside edit, while legal texts have
 * their own store with a time for each language. The work on fields is done in profileFields, and
 * those routes answer with the whole new list.
 */
import { isDeepStrictEqual } from 'node:util'
import { Hono } from 'hono'
import type { Iso, Multilingual } from '@/shell/records'
import { bodyOf, isRecord, recordOf, refuse, signedInAdmin, textOf, type Call, type CallEnv } from '../frame/call'
import { edit } from '../frame/edits'
import { originOf } from '../frame/ownAddress'
import { ownRecords, touch } from '../frame/tenant'
import { findTenant } from '../frame/tenantKeys'
import { createField, deleteField, orderFields, updateField } from './profileFields'
import { fieldsFor, recordFor, saveProperties } from './tenantRecord'

type LegalText = Record<string, { value: string; lastModified: Iso }>

/**
 * The routes save by assigning to a property of what this returns, so it has to return the same
 * object for a tenant each time. defaultPrivacy has no route here that changes it.
 */
export const legalTextsOf = ownRecords('legalTexts', () => ({
  notices: {} as LegalText,
  terms: {} as LegalText,
  defaultPrivacy: {} as LegalText,
  extraPrivacy: {} as LegalText,
}))

/** Texts by language with the time of their last change; unchanged ones keep theirs. */
export function legalText(texts: Multilingual, old: LegalText = {}): LegalText {
  // A language with an empty text is dropped. As the result is built from the sent texts alone,
  // one that wasn't sent goes as well.
  const entries = Object.entries(texts).filter(([, value]) => value)
  return Object.fromEntries(
    entries.map(([language, value]) => {
      const text = { lastModified: old[language]?.lastModified, value }
      // A new language has no old value, and empty texts are gone by now, so the comparison always
      // differs for it and it gets its time here. The cast below relies on that.
      if (old[language]?.value !== value) touch(text)
      return [language, text as LegalText[string]]
    }),
  )
}

/** Ends the call of somebody who hasn't seen the newest text: a language can have gone, too. */
function refuseLateText(text: LegalText, seen: unknown) {
  const dates = Object.fromEntries(Object.entries(text).map(([language, { lastModified }]) => [language, lastModified]))
  // Somebody who saw { de, en } is refused once only de is left, even if its time is the same. A
  // call that doesn't say what it has seen isn't checked. The refusal carries the current times.
  if (seen && !isDeepStrictEqual(seen, dates)) refuse(409, 'edited since', { lastModified: JSON.stringify(dates) })
}

export const tenantService = new Hono<CallEnv>()

/** The body of a call by an administrator, which names the organisation that it is for. */
async function adminCall(call: Call) {
  const { tenant } = signedInAdmin(call)
  // Calls that delete are taken to have no body, so what they need comes from the path and the
  // query.
  const body = call.req.method === 'DELETE' ? {} : await bodyOf(call)
  // A body that names no organisation is meant for the caller's own.
  const { tenantKey = tenant.properties.tenantKey } = body
  // Compares the organisation found and not the text of the key, so any key that findTenant
  // resolves to the same one is accepted.
  const isOwn = findTenant(call.get('tenants'), tenantKey as string) === tenant
  return isOwn ? { tenant, body } : refuse(400, 'another organisation')
}

tenantService.get('/config/app/search', (call) => {
  const { tenantKey, tenantName = '' } = call.req.query()
  const name = tenantName.trim().toLowerCase()
  // A key takes precedence, and the name is then ignored. Names are compared in lower case, so "
  // HAFENWERK " finds Hafenwerk.
  const found = tenantKey
    ? findTenant(call.get('tenants'), tenantKey)
    : [...call.get('tenants').values()].find(({ properties }) => properties.tenantName?.toLowerCase() === name)
  return call.json(recordFor(found ?? refuse(404, 'no such organisation'), originOf(call)))
})

tenantService.put('/config/app', async (call) => {
  const { tenant, body } = await adminCall(call)
  edit(tenant.properties, body, () => saveProperties(tenant, body, originOf(call)))
  return call.json(recordFor(tenant, originOf(call)))
})

tenantService.put('/config/outbound/authentication', async (call) => {
  const { tenant, body } = await adminCall(call)
  if (!textOf(body.tenantId) || !textOf(body.clientId)) refuse(400, 'directory and application are needed')
  // Takes just the two labels of each language out of the body; anything else in an entry is
  // dropped.
  const labels = Object.entries(recordOf(body.languages)).map(([language, entry]) => {
    const { defaultLoginLabel, outboundLoginLabel } = recordOf(entry)
    return [language, { defaultLoginLabel: textOf(defaultLoginLabel), outboundLoginLabel: textOf(outboundLoginLabel) }]
  })
  // The client secret is for a real directory. Nothing here uses it, so it isn't kept.
  const settings = {
    outboundAuthenticationCloud: body.cloud === 'german' ? 'german' : 'global',
    outboundAuthenticationTenantId: textOf(body.tenantId),
    outboundAuthenticationClientId: textOf(body.clientId),
    outboundAuthenticationMappingAdmin: textOf(body.mappingAdmin),
    outboundAuthenticationMappingSuperior: textOf(body.mappingSuperior),
    outboundAuthenticationLanguages: Object.fromEntries(labels),
  }
  // Only the keys in settings are replaced, the other properties stay. The answer has no body,
  // unlike that of the record above.
  edit(tenant.properties, body, () => Object.assign(tenant.properties, settings))
  return call.body(null, 204)
})

tenantService.get('/config/legal/notice/public', (call) =>
  call.json({ notices: legalTextsOf(call.get('tenant')).notices }),
)
tenantService.get('/config/legal/term/public', (call) => call.json({ terms: legalTextsOf(call.get('tenant')).terms }))
tenantService.get('/config/legal/privacy/public', (call) => {
  const { defaultPrivacy, extraPrivacy } = legalTextsOf(call.get('tenant'))
  return call.json({ defaultPrivacy, extraPrivacy })
})

/**
 * The part of the path, the key in the body and the name in the store can differ: a PUT to
 * /config/legal/privacy sends extraPrivacies and replaces extraPrivacy.
 */
const editableTexts = [
  { path: 'notice', sentAs: 'notices', text: 'notices' },
  { path: 'term', sentAs: 'terms', text: 'terms' },
  { path: 'privacy', sentAs: 'extraPrivacies', text: 'extraPrivacy' },
] as const
for (const { path, sentAs, text } of editableTexts)
  tenantService.put(`/config/legal/${path}`, async (call) => {
    const { tenant, body } = await adminCall(call)
    const sent = body[sentAs]
    if (!isRecord(sent)) refuse(400, 'texts by language are expected')
    const texts = Object.fromEntries(Object.entries(sent).map(([language, value]) => [language, textOf(value)]))
    // Has to come before the assignment, which replaces the times it compares with. Nothing is
    // awaited between the two, so no other call can change the text in the meantime.
    refuseLateText(legalTextsOf(tenant)[text], body.lastModified)
    legalTextsOf(tenant)[text] = legalText(texts, legalTextsOf(tenant)[text])
    return call.body(null, 204)
  })

tenantService.post('/config/field', async (call) => {
  const { tenant, body } = await adminCall(call)
  createField(tenant, body, originOf(call))
  return call.json(fieldsFor(tenant, originOf(call)))
})
// Must stay above the route with :id. Hono tries routes in the order they were added, so "order"
// would otherwise be taken for an id and become NaN.
tenantService.put('/config/field/order', async (call) => {
  const { tenant, body } = await adminCall(call)
  orderFields(tenant, body.profileFieldOrders)
  return call.json(fieldsFor(tenant, originOf(call)))
})
// The number in the path can belong to a later field than the one the sender saw, so the body goes
// along with its createdAt.
tenantService.put('/config/field/:id', async (call) => {
  const { tenant, body } = await adminCall(call)
  updateField(tenant, Number(call.req.param('id')), body, originOf(call))
  return call.json(fieldsFor(tenant, originOf(call)))
})
tenantService.delete('/config/field/:id', async (call) => {
  const { tenant } = await adminCall(call)
  // createdAt comes from the query and is undefined if it wasn't given. With the time of an
  // earlier field that had this number, the call ends in 404.
  deleteField(tenant, Number(call.req.param('id')), call.req.query('createdAt'))
  return call.json(fieldsFor(tenant, originOf(call)))
})
