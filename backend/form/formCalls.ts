/*
 * Answers the HTTP calls that list, write, send, export and delete forms, both for signed-in users
 * and for visitors, whose addresses end in /public. A write reads the body, finds the form that
 * the caller may work on, merges in what its state lets them write, and stores the result; a step
 * hands the form to the flow instead. Whatever isn't allowed ends in refuse, which never returns,
 * so the code after it can rely on its values. Hono tries handlers in the order of registration,
 * so fixed addresses have to stand before those that take an id.
 */
import { Hono } from 'hono'
import type { FormAction } from '@/form/data/Form'
import type { Id } from '@/shell/records'
import type { User } from '@/user/data/User'
import { bodyOf, refuse, signedIn, signedInAs, textOf, textsOf, type Call, type CallEnv } from '../frame/call'
import { restrictionFrom } from '../frame/rights'
import { isFormInUse } from '../frame/switches'
import { newId, now, secretId, type Tenant } from '../frame/tenant'
import { checkRoom, takeRoom } from '../frame/unsent'
import { withdrawBadge } from '../notification/badges'
import { exportForms, exportSending } from './exportData'
import { holdFiles, keepSent } from './files'
import { replaceForm, takeStep } from './flow'
import {
  allForms,
  draftOf,
  formsOf,
  hasReceived,
  isPublicTemplate,
  isWith,
  mayDelete,
  maySee,
  oversees,
  formsIn,
  ownCopy,
  type Sending,
  type StoredForm,
  type StoredTemplate,
} from './forms'
import { writtenIn } from './reading'
import { sendingsFor } from './sendings'
import { formFor } from './shownForm'
import { mayStart, templateFor } from './templates'

export const formCalls = new Hono<CallEnv>()

const moment = () => new Date(now()).toISOString()
const param = (call: Call, name: string) => call.req.param(name) ?? ''

/* Lists. These addresses come before those with a form's id. */

formCalls.get('/assignment', (call) => {
  const { tenant, me } = signedIn(call)
  // For a draft, isWith is true for whoever began it. Without the test for INIT, a user's own
  // unsent drafts would show up among the forms that others sent them.
  const waiting = allForms(tenant).filter((form) => form.flowState !== 'INIT' && isWith(tenant, me, form))
  return call.json(waiting.map((form) => formFor(tenant, me, form)))
})

/** Forms of a template that were sent and that the user may see. */
const formsFor = (tenant: Tenant, me: User, templateId: Id) =>
  allForms(tenant).filter(
    (form) => form.templateId === templateId && form.flowState !== 'INIT' && maySee(tenant, me, form),
  )

formCalls.get('/template/:templateId', (call) => {
  const { tenant, me } = signedIn(call)
  return call.json(formsFor(tenant, me, param(call, 'templateId')).map((form) => formFor(tenant, me, form)))
})

formCalls.get('/template/:templateId/export', (call) => {
  const { tenant, me } = signedIn(call)
  const template = formsOf(tenant).templates.get(param(call, 'templateId')) ?? refuse(404, 'no such template')
  // The export starts from the same filtered forms as the list above, so it gets no form that the
  // user couldn't also see there.
  return call.json(exportForms(tenant, me, template, formsFor(tenant, me, template.id)))
})

formCalls.get('/template/:templateId/user/:userId/state/init', (call) => {
  const { tenant, me } = signedInAs(call, param(call, 'userId'))
  // Drafts are matched by who began them. Those of visitors have no startedBy and so can't appear
  // here.
  const drafts = allForms(tenant).filter(
    ({ templateId, flowState, startedBy }) =>
      templateId === param(call, 'templateId') && flowState === 'INIT' && startedBy === me.id,
  )
  return call.json(drafts.map((form) => formFor(tenant, me, form)))
})

formCalls.get('/template/:templateId/multiple', (call) => {
  const { tenant, me } = signedIn(call)
  return call.json(sendingsFor(tenant, me, param(call, 'templateId')))
})

/**
 * Finds the sending but checks no rights: callers sign the user in first, and then decide
 * themselves what that user gets of it.
 */
const sendingOfCall = (call: Call) =>
  formsOf(call.get('tenant')).sendings.get(param(call, 'refId')) ?? refuse(404, 'no such sending')

formCalls.get('/template/:templateId/multiple/:refId', (call) => {
  const { tenant, me } = signedIn(call)
  // For someone who got no copy, maySee lets through only forms in CONFIRM. Of 300 sent forms with
  // 40 answered, such a sender gets at most 40.
  const visible = formsIn(tenant, sendingOfCall(call)).filter((form) => maySee(tenant, me, form))
  return call.json(visible.map((form) => formFor(tenant, me, form)))
})

formCalls.get('/template/:templateId/multiple/:refId/export', (call) => {
  const { tenant, me } = signedIn(call)
  const sending = sendingOfCall(call)
  // The list above is filtered form by form, but an export is all or nothing: a mere recipient is
  // refused.
  if (!oversees(tenant, me, sending)) refuse(400, 'not for you')
  return call.json(exportSending(tenant, me, sending))
})

/* One form. Visitors have no sign-in: their form's id is its key, and nobody can guess it. */

const isForVisitors = (call: Call) => call.req.path.endsWith('/public')
/**
 * Undefined stands for a visitor in all functions below. The address decides, not the session, so
 * a signed-in user who calls a public address is treated as a visitor, too.
 */
const callerOf = (call: Call) => (isForVisitors(call) ? undefined : signedIn(call).me)

/**
 * Asked when a form is created and again when it leaves INIT, since the template can be withdrawn
 * or restricted while somebody is still writing.
 */
function mustBeOpen(tenant: Tenant, me: User | undefined, template: StoredTemplate) {
  if (!(me ? mayStart(tenant, me, template) : isPublicTemplate(tenant, template))) refuse(400, 'not open to you')
}

/** What visitors write takes room until they send it. */
async function store(call: Call, form: StoredForm) {
  const isVisitors = isForVisitors(call)
  // Checked before anything is stored, but booked only after the form is in place.
  if (isVisitors) checkRoom(call)
  holdFiles(call.get('tenant'), callerOf(call), form)
  replaceForm(call.get('tenant'), form)
  // Hono keeps a body that was read through its request, so the text can be had again after
  // bodyOf. Room is booked under the form's id, the same key by which dropForgottenForms frees it.
  if (isVisitors) takeRoom(call, form.id, (await call.req.text()).length)
  return call.json(formFor(call.get('tenant'), callerOf(call), form))
}

async function create(call: Call) {
  const [tenant, me] = [call.get('tenant'), callerOf(call)]
  const sent = await bodyOf(call)
  const template = formsOf(tenant).templates.get(textOf(sent.templateId)) ?? refuse(404, 'no such template')
  mustBeOpen(tenant, me, template)
  const id = me ? newId('f') : secretId('f')
  // The first body can already hold answers, as the new draft is in INIT. Only visitors' drafts
  // get begunAt, and dropForgottenForms skips forms without it, so it leaves the drafts of users
  // alone.
  return store(call, { ...writtenIn(draftOf(template, id, me?.id), sent), ...(!me && { begunAt: moment() }) })
}
formCalls.post('/', create)
formCalls.post('/public', create)

/**
 * The form, if the caller may work on it; 409 when it has gone on since. Callers name the stage that they mean: the next one
 * can be theirs, too.
 */
function formInWork(tenant: Tenant, me: User | undefined, id: Id, stage: unknown) {
  const { forms, sendings } = formsOf(tenant)
  const sending = sendings.get(id)
  // A sending goes by the id of what its sender wrote. A sender who saves or sends once more thus
  // learns that it has gone out, rather than that there is no such form.
  if (sending && sending.original.startedBy === me?.id) refuse(409, 'already sent')
  const form = forms.get(id)
  // To a visitor, a form that a user has begun looks the same as one that doesn't exist.
  if (!form || !isFormInUse(tenant, form) || (!me && form.startedBy)) refuse(404, 'no such form')
  // Suppose a user sends a form to L1 and is on that list, too. A late save that still names INIT
  // would pass isWith, but INIT differs from L1, so it ends in 409 and can't overwrite anything in
  // the new stage. A call that names no stage skips this comparison.
  const isOther = stage !== undefined && stage !== form.flowState
  if (!isOther && (me ? isWith(tenant, me, form) : form.flowState === 'INIT')) return form
  const hadIt = !me || form.startedBy === me.id || hasReceived(tenant, me, form)
  return refuse(hadIt ? 409 : 400, hadIt ? 'already sent' : 'not with you')
}

async function save(call: Call) {
  const [tenant, me] = [call.get('tenant'), callerOf(call)]
  const sent = await bodyOf(call)
  const held = formInWork(tenant, me, param(call, 'formId'), sent.flowState)
  // Stamped by the first save after INIT and kept by later ones. For a draft this is false, and
  // spreading false adds nothing.
  const workedAt = held.flowState !== 'INIT' && { workedAt: held.workedAt ?? moment() }
  return store(call, { ...writtenIn(held, sent), ...workedAt })
}

async function step(call: Call) {
  const [tenant, me] = [call.get('tenant'), callerOf(call)]
  const { formId, flowState, actionType, recipientIds, restriction, preview } = await bodyOf(call)
  const form = formInWork(tenant, me, textOf(formId), flowState)
  const template = formsOf(tenant).templates.get(form.templateId)
  // Only the start needs the template. A form that is already on its way can go on after its
  // template was deleted.
  if (form.flowState === 'INIT') {
    if (!template) refuse(400, 'the template is gone')
    mustBeOpen(tenant, me, template)
    const { disabledForUser, currentUserHasPermissionToStartPreview } = templateFor(tenant, me, template)
    // A preview has a permission of its own, so a user for whom the template is disabled may still
    // be able to try it out.
    if (preview === true ? !currentUserHasPermissionToStartPreview : disabledForUser) refuse(400, 'not now')
  }
  // Id and stage come from the stored form, not from the body. A preview can only be asked for at
  // the start; in later stages the wish is ignored.
  const action: FormAction = {
    formId: form.id,
    flowState: form.flowState,
    actionType: textOf(actionType) as FormAction['actionType'],
    recipientIds: textsOf(recipientIds),
    restriction: restriction ? restrictionFrom(tenant, me, restriction) : undefined,
    preview: preview === true && form.flowState === 'INIT',
  }
  const after = takeStep(tenant, me, form, action)
  if (!me) keepSent(tenant, form)
  return call.json(formFor(tenant, me, after))
}
// Both action addresses must precede those with :formId, or "action" would be taken for the id of
// a form.
formCalls.put('/action', step)
formCalls.put('/action/public', step)
formCalls.put('/:formId', save)
formCalls.put('/:formId/public', save)

/** The form to which the documents of a sending lead: recipients get their own, those who oversee it what was sent. */
function formOfSending(tenant: Tenant, me: User, sending: Sending): StoredForm {
  // The own copy comes first, so a sender who is also a recipient gets the form to fill in. Others
  // who oversee the sending get a copy of the original without its receivers; the stored one keeps
  // them.
  const own = ownCopy(tenant, me, sending)
  return own ?? (oversees(tenant, me, sending) ? { ...sending.original, receivers: {} } : refuse(400, 'no access'))
}

formCalls.get('/:formId', (call) => {
  const { tenant, me } = signedIn(call)
  const sending = formsOf(tenant).sendings.get(param(call, 'formId'))
  if (sending) return call.json(formFor(tenant, me, formOfSending(tenant, me, sending)))
  const form = formsOf(tenant).forms.get(param(call, 'formId')) ?? refuse(404, 'no such form')
  return maySee(tenant, me, form) ? call.json(formFor(tenant, me, form)) : refuse(400, 'no access')
})

formCalls.put('/:formId/read', async (call) => {
  const { tenant, me } = signedInAs(call, textOf((await bodyOf(call)).userId))
  const form = formsOf(tenant).forms.get(param(call, 'formId')) ?? refuse(404, 'no such form')
  // Only the first opening by a recipient is stamped. Later ones, and those by other people,
  // change nothing and still get 204.
  if (!form.openedAt && hasReceived(tenant, me, form)) replaceForm(tenant, { ...form, openedAt: moment() })
  return call.body(null, 204)
})

/**
 * A preview belongs to its author alone. For a real sending it takes both overseeing it and being
 * allowed to start its template, so once the template is deleted nobody can delete the sending.
 */
function mayDeleteSending(tenant: Tenant, me: User, sending: Sending) {
  const { preview, startedBy, templateId } = sending.original
  if (preview) return startedBy === me.id
  const template = formsOf(tenant).templates.get(templateId)
  return oversees(tenant, me, sending) && template !== undefined && mayStart(tenant, me, template)
}

formCalls.delete('/:formId', (call) => {
  const { tenant, me } = signedIn(call)
  const { forms, sendings } = formsOf(tenant)
  const form = forms.get(param(call, 'formId'))
  // Who deletes a preview deletes its whole sending.
  const sendingId = (form?.preview && form.sendingId) || param(call, 'formId')
  const sending = sendings.get(sendingId)
  // If f2 is a preview copy in sending s1, deleting f2 takes s1 and all its copies. If it isn't a
  // preview, f2 stands for itself, and mayDelete refuses because it has a sendingId.
  const gone = sending ? formsIn(tenant, sending) : form ? [form] : refuse(404, 'no such form')
  // Without a sending there must be a form here, as the line above has refused otherwise.
  const isAllowed = sending ? mayDeleteSending(tenant, me, sending) : mayDelete(tenant, me, form!)
  if (!isAllowed) refuse(400, 'not yours to delete')
  sendings.delete(sendingId)
  for (const { id, templateId } of gone) {
    forms.delete(id)
    withdrawBadge(tenant, 'form', templateId, id)
  }
  return call.body(null, 204)
})
