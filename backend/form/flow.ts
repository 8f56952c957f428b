import type { FlowState, FormAction } from '@/form/data/Form'
import type { Id, Restriction } from '@/shell/records'
import type { User } from '@/user/data/User'
import { refuse } from '../frame/call'
import { send } from '../frame/outbox'
import { isHere, isIn, userIdsOf } from '../frame/rights'
import { newId, now, secretId, type Tenant } from '../frame/tenant'
import { onlyDayOf } from '../frame/wallClock'
import { raiseBadge, takeBack } from '../notification/badges'
import { findPresent } from '../user/users'
import { formsOf, isAnonymous, peopleOn, type StoredForm } from './forms'

/** Where a step leads; nothing when the form's state has no such step. */
function nextState({ type, flowType, flowState }: StoredForm, step: FormAction['actionType']) {
  const isProcessed = flowState === 'L1' || flowState === 'L2'
  if (step === 'ABORT') return isProcessed && type !== 'campaign' ? 'CANCEL' : undefined
  const goesOn: Partial<Record<FlowState, FlowState>> = {
    LEVEL_ZERO: {},
    LEVEL_ONE: { INIT: 'L1' as const },
    LEVEL_TWO: { INIT: 'L1' as const, L1: 'L2' as const },
  }[flowType]
  if (goesOn[flowState]) return step === 'FORWARD' ? goesOn[flowState] : undefined
  return step === 'ACCEPT' && (isProcessed || flowState === 'INIT') ? 'CONFIRM' : undefined
}

/**
 * Whether somebody is left who can work on a form, now or once they have registered. It is asked each minute for all that
 * wait: whoever is named is found at once.
 */
export const isReached = (tenant: Tenant, receivers: Restriction | undefined) =>
  receivers !== undefined &&
  (receivers.userIds.some((id) => isHere(tenant.users.get(id))) ||
    findPresent(tenant, (user) => user.enabled && isIn(tenant, receivers, user)) !== undefined)

/** Who gets the form: the author of a preview, one of the template's lists, or where it has none the people picked. */
function receiversOf(tenant: Tenant, me: User | undefined, form: StoredForm, next: FlowState, action: FormAction) {
  if (me && (action.preview || form.preview)) return { userIds: [me.id], userGroupIds: [] }
  const stage = next as 'L1' | 'L2' | 'CONFIRM'
  const lists = form.recipients?.[stage] ?? []
  const chosen = peopleOn(tenant, form, stage, action.recipientIds?.[0])
  const picked = me && !lists.length ? action.restriction : undefined // visitors pick nobody
  const receivers: Restriction = chosen ?? picked ?? refuse(400, 'no recipients')
  const hasPeople = next === 'CONFIRM' ? receivers.emails?.length : isReached(tenant, receivers)
  if (!hasPeople) refuse(400, 'nobody would get it')
  return chosen ? { ...receivers, listId: action.recipientIds?.[0] } : receivers
}

const assignment = 'templateFormAssignment'

/** Tells the people of the new state, by the template's wish; who stays anonymous isn't named. */
export function announce(tenant: Tenant, form: StoredForm, from: FlowState, me: User | undefined) {
  const { flowState, templateId, id, startedBy } = form
  if (flowState === 'INIT' || !form.notifications[flowState].badge) return
  const isWaiting = flowState === 'L1' || flowState === 'L2'
  const people = isWaiting ? [...userIdsOf(tenant, form.receivers[flowState])] : startedBy ? [startedBy] : []
  const key = isWaiting ? assignment : flowState === 'CONFIRM' ? 'templateFormConfirm' : 'templateFormCancel'
  const others = people.filter((userId) => userId !== me?.id)
  const isHidden = isAnonymous(form, from)
  const by = isHidden ? undefined : me?.id
  // As in the form's own history: the minute could tell who it was.
  const at = isHidden && from !== 'INIT' ? onlyDayOf(tenant, new Date(now()).toISOString()) : undefined
  raiseBadge(tenant, others, { topType: 'form', topId: templateId, key, id, by, at })
}

/** Takes the news of a form back from those for whom it no longer waits. */
export const forgetAssignment = (tenant: Tenant, { templateId, id }: StoredForm, people: Set<Id>) =>
  takeBack(tenant, { topType: 'form', topId: templateId, key: assignment, id }, (userId) => people.has(userId))

/**
 * Sends everybody a form of their own; together these are one sending. Of anonymous answers neither the ids nor the
 * order tell whose they are. Who is locked out isn't asked for one: nobody drops out of their figures later.
 */
function sendToEach(tenant: Tenant, original: StoredForm, receivers: Restriction, me: User | undefined) {
  const { forms, sendings } = formsOf(tenant)
  const isHidden = isAnonymous(original, 'L1')
  const asked = [...userIdsOf(tenant, receivers)].filter((userId) => !isHidden || isHere(tenant.users.get(userId)))
  const copies = asked.map((userId: Id): StoredForm => {
    const own = { L1: { userIds: [userId], userGroupIds: [] } }
    return { ...original, id: isHidden ? secretId('f') : newId('f'), sendingId: original.id, receivers: own }
  })
  if (isHidden) copies.sort((a, b) => a.id.localeCompare(b.id))
  forms.delete(original.id)
  sendings.set(original.id, { original, formIds: copies.map(({ id }) => id) })
  for (const copy of copies) {
    forms.set(copy.id, copy)
    announce(tenant, copy, 'INIT', me)
  }
}

/** Takes a form to its next state. The caller has made sure that it is with `me`. */
export function takeStep(tenant: Tenant, me: User | undefined, form: StoredForm, action: FormAction) {
  const from = form.flowState
  const next = nextState(form, action.actionType) ?? refuse(409, 'not in this state')
  const isSent = action.actionType === 'FORWARD' || from === 'INIT'
  const receivers = isSent ? receiversOf(tenant, me, form, next, action) : undefined
  forgetAssignment(tenant, form, userIdsOf(tenant, form.receivers[from]))
  const createdAt = new Date(now()).toISOString()
  const after: StoredForm = {
    ...form,
    flowState: next,
    preview: form.preview || action.preview === true,
    histories: [...form.histories, { from, to: next, userId: me?.id, createdAt }],
    receivers: next === 'CONFIRM' || !receivers ? form.receivers : { ...form.receivers, [next]: receivers },
  }
  if (form.config.multiple && from === 'INIT') sendToEach(tenant, after, receivers!, me)
  else {
    replaceForm(tenant, after)
    announce(tenant, after, from, me)
  }
  const subject = Object.values(form.title)[0] ?? ''
  if (next === 'CONFIRM') for (const address of receivers?.emails ?? []) send(tenant, address, subject)
  return after
}

/** Stores a form's next version. */
export const replaceForm = (tenant: Tenant, form: StoredForm) => void formsOf(tenant).forms.set(form.id, form)
