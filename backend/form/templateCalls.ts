/*
 * Answers the calls that list, create, order, edit, delete and mark the form templates of an
 * organisation. Reading calls pick records from the tenant's map and shape them with
 * `templateFor`, which leaves out what the caller may not learn. Creating and editing are for
 * administrators: they read the body with `templateOf` and end in `store`. An edit changes the
 * stored record in place, so its former state is copied first; the version and the passing on of
 * waiting forms both depend on comparing the two.
 */
import { Hono } from 'hono'
import { bodyOf, refuse, signedIn, signedInAdmin, type Call, type CallEnv } from '../frame/call'
import { edit, orderCall } from '../frame/edits'
import { createdByClients } from '../frame/sentBefore'
import { isFormInUse } from '../frame/switches'
import { choose, newId } from '../frame/tenant'
import { forgetTop } from '../notification/badges'
import { formsOf, isPublicTemplate, seesTemplate, withoutPeople, type StoredTemplate } from './forms'
import { templateOf } from './reading'
import { passOn } from './receivers'
import { allTemplates, dropTemplate, templateFor, templatesOf } from './templates'

export const templateCalls = new Hono<CallEnv>()
const created = createdByClients('templates')

templateCalls.get('/', (call) => {
  const { tenant, me } = signedIn(call)
  return call.json(templatesOf(tenant, me).map((template) => templateFor(tenant, me, template)))
})

// Works without a signed-in user, so `templateFor` gets none: the answer names nobody on the lists
// and gives no right to start.
templateCalls.get('/public', (call) => {
  const tenant = call.get('tenant')
  const templates = allTemplates(tenant).filter((template) => isPublicTemplate(tenant, template))
  return call.json(templates.map((template) => templateFor(tenant, undefined, template)))
})

templateCalls.get('/admin', (call) => {
  const { tenant, me } = signedInAdmin(call)
  const templates = allTemplates(tenant).filter((template) => isFormInUse(tenant, template))
  return call.json(templates.map((template) => templateFor(tenant, me, template)))
})

const store = (call: Call, template: StoredTemplate) => {
  const { tenant, me } = signedInAdmin(call)
  formsOf(tenant).templates.set(template.id, template)
  return call.json(templateFor(tenant, me, template))
}

templateCalls.post('/', async (call) => {
  const { tenant, me } = signedInAdmin(call)
  const body = await bodyOf(call)
  const { templates } = formsOf(tenant)
  const sentBefore = templates.get(created.find(tenant, me, body.cmId) ?? '')
  // A draft that was sent before is the same one, unless somebody has found and edited it meanwhile.
  const id = sentBefore?.version === 1 ? sentBefore.id : newId('t')
  // A repeated draft keeps its place; with four templates stored, a new one gets position 5.
  const position = sentBefore?.position ?? templates.size + 1
  const template: StoredTemplate = { ...templateOf(body), id, version: 1, position }
  // Refusing throws, so this must come before the draft is noted or stored.
  if (!isFormInUse(tenant, template)) refuse(400, 'not in use')
  created.note(tenant, me, body.cmId, id, template)
  return store(call, template)
})

// Has to stay above `/:templateId`, which would otherwise take "order" for an id and answer 404.
templateCalls.put(
  '/order',
  orderCall('templateOrders', 'templateId', (tenant, id) => formsOf(tenant).templates.get(id)),
)

const templateOfCall = (call: Call) =>
  formsOf(call.get('tenant')).templates.get(call.req.param('templateId') ?? '') ?? refuse(404, 'no such template')

/** Only other content makes the drafts of forms old, not other people who see, send and get them. */
const contentOf = (template: StoredTemplate) => {
  // These fixed values stand on both sides of a comparison, so a change of them alone leaves the
  // version as it is.
  const recipients = withoutPeople(template.recipients)
  const forAll = { published: true, selectRestriction: null, startRestriction: null, recipients }
  return JSON.stringify(templateOf({ ...template, ...forAll }))
}

templateCalls.put('/:templateId', async (call) => {
  const { tenant, me } = signedInAdmin(call)
  const sent = await bodyOf(call)
  const template = templateOfCall(call)
  // A shallow copy is enough, as `Object.assign` replaces whole fields. From the lookup on nothing
  // is awaited, so no other call can come between.
  const before = { ...template }
  edit(template, sent, () => Object.assign(template, templateOf(sent)))
  if (contentOf(template) !== contentOf(before)) template.version++
  passOn(tenant, me, before, template)
  return store(call, template)
})

templateCalls.delete('/:templateId', (call) => {
  const { tenant } = signedInAdmin(call)
  const { id } = templateOfCall(call)
  dropTemplate(tenant, id)
  forgetTop(tenant, 'form', id)
  return call.body(null, 204)
})

templateCalls.put('/:templateId/favorite', async (call) => {
  const { tenant, me } = signedIn(call)
  const { favorite } = await bodyOf(call)
  const template = templateOfCall(call)
  // The same answer as for a missing template, so that it doesn't tell that there is one.
  if (!me.admin && !seesTemplate(tenant, me, template)) refuse(404, 'no such template')
  // `templateFor` looks the favourite up by this same key of template and user.
  choose(formsOf(tenant).favorites, `${template.id} ${me.id}`, favorite === true)
  return call.json(templateFor(tenant, me, template))
})
