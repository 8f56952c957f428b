import type { FlowState, FormAnswer, FormInstance, FormTemplate } from '@/form/data/Form'
import type { Id, Iso, Restriction, Whole } from '@/shell/records'
import type { User } from '@/user/data/User'
import { isIn } from '../frame/rights'
import { LargeMap } from '../frame/store/large'
import { isFormInUse } from '../frame/switches'
import { ownParts, ownRecords, type Tenant } from '../frame/tenant'
import { freeRoom, isForgotten } from '../frame/unsent'
import { openForms, type KeptForm } from './formRecords'

export type StoredTemplate = Omit<
  FormTemplate,
  'favorite' | 'disabledForUser' | 'currentUserHasPermissionToStartProcess' | 'currentUserHasPermissionToStartPreview'
>

/** A form as everybody gets it, with what only the back end knows. Its parts are replaced, never changed in place. */
export interface StoredForm extends Omit<FormInstance, 'assignedToMe' | 'createdByMe'> {
  /** The user who has begun the form; visitors have no name. */
  startedBy?: Id
  /** When a visitor has begun it. */
  begunAt?: Iso
  /** The people to whom the form was sent, by stage, and by which of the template's lists. */
  receivers: Partial<Record<FlowState, Restriction & { listId?: Id }>>
  /** The id of the campaign or survey with which the form was sent. */
  sendingId?: Id
  openedAt?: Iso
  workedAt?: Iso
}

/** A campaign or survey on its way: what the sender wrote, and a form for each recipient. Both have the sending's id. */
export interface Sending {
  original: StoredForm
  formIds: Id[]
}

const recordsOf = ownRecords('forms', () => ({
  templates: new Map<Id, StoredTemplate>(),
  /** Favourites as "t1 u4". */
  favorites: new Set<string>(),
  forms: new LargeMap<KeptForm>(),
  sendings: new Map<Id, Sending>(),
  /** The forms and sendings that hold a file, by its gallery id. */
  holders: new Map<Id, Set<Id>>(),
}))
const openedOf = ownParts((tenant) => openForms(() => recordsOf(tenant)))
export const formsOf = (tenant: Tenant) => ({ ...recordsOf(tenant), forms: openedOf(tenant) })
export const allForms = (tenant: Tenant) => [...openedOf(tenant).values()]

const isPublished = (tenant: Tenant, template: StoredTemplate) => template.published && isFormInUse(tenant, template)

/** Users see at least what visitors see. */
export const seesTemplate = (tenant: Tenant, user: User, template: StoredTemplate) =>
  isPublished(tenant, template) &&
  template.config.activeInInternalArea &&
  (template.config.activeInPublicArea || !template.selectRestriction || isIn(tenant, template.selectRestriction, user))

export const isPublicTemplate = (tenant: Tenant, template: StoredTemplate) =>
  isPublished(tenant, template) && template.config.activeInPublicArea

/** An empty form. Who may see and start the template isn't the business of those who get it. */
export function draftOf(template: StoredTemplate, id: Id, startedBy: Id | undefined): StoredForm {
  const { version, position: _p, published: _, selectRestriction: _s, startRestriction: _t, ...others } = template
  const { lastModified: _l, ...content } = others
  return {
    ...content,
    id,
    templateId: template.id,
    templateVersion: version,
    flowState: 'INIT',
    histories: [],
    preview: false,
    startedBy,
    receivers: {},
  }
}

/** What visitors have begun and never sent goes. */
export function dropForgottenForms(tenant: Tenant) {
  const { forms } = formsOf(tenant)
  for (const { id, flowState, begunAt } of forms.values())
    if (flowState === 'INIT' && begunAt && isForgotten(begunAt)) {
      forms.delete(id)
      freeRoom(tenant, id)
    }
}

export const isFinished = ({ flowState }: StoredForm) => flowState === 'CONFIRM' || flowState === 'CANCEL'

/** Whether a form waits for the user, who has started or received it. */
export function isWith(tenant: Tenant, user: User, form: StoredForm) {
  if (!isFormInUse(tenant, form)) return false
  if (form.flowState === 'INIT') return form.startedBy === user.id
  return !isFinished(form) && isIn(tenant, form.receivers[form.flowState], user)
}

export const hasReceived = (tenant: Tenant, user: User, form: StoredForm) =>
  Object.values(form.receivers).some((receivers) => isIn(tenant, receivers, user))

/** Whether the template lets the user see the answers of everybody. */
const seesAll = (tenant: Tenant, user: User, templateId: Id) =>
  isIn(tenant, formsOf(tenant).templates.get(templateId)?.recipients?.CONFIRM?.[0]?.restriction, user)

/**
 * Whether the user sees a form. The sender of a campaign or survey only sees what was answered: who declines or still
 * writes has told nothing.
 */
export function maySee(tenant: Tenant, user: User, form: StoredForm) {
  if (!isFormInUse(tenant, form)) return false
  if (hasReceived(tenant, user, form)) return true
  if (form.flowState === 'INIT') return form.startedBy === user.id
  if (form.sendingId && form.flowState !== 'CONFIRM') return false
  return form.startedBy === user.id || (!form.preview && seesAll(tenant, user, form.templateId))
}

/**
 * Whether the user may delete a form. Drafts and previews are their author's; what was sent is a record, which only goes by
 * whoever has ended it, or sees the answers of everybody, and not while it counts for how often somebody may send one.
 */
export function mayDelete(tenant: Tenant, user: User, form: StoredForm) {
  if (form.flowState === 'INIT' || form.preview) return form.startedBy === user.id
  const { oncePerUser, waitSecondsBeforeNextRunPerUser } = form.config
  if (form.sendingId || oncePerUser || waitSecondsBeforeNextRunPerUser) return false
  const isEnd = ({ to }: StoredForm['histories'][number]) => to === 'CONFIRM' || to === 'CANCEL'
  const hasEnded = form.histories.some((entry) => isEnd(entry) && entry.userId === user.id)
  return hasEnded || seesAll(tenant, user, form.templateId)
}

/** Whether the user oversees a sending, as its sender does, and those who see all answers. */
export const oversees = (tenant: Tenant, user: User, { original }: Sending) =>
  original.startedBy === user.id || (!original.preview && seesAll(tenant, user, original.templateId))

export const formsIn = (tenant: Tenant, { formIds }: Sending) =>
  formIds.flatMap((id) => formsOf(tenant).forms.get(id) ?? [])

export const ownCopy = (tenant: Tenant, user: User, sending: Sending) =>
  formsIn(tenant, sending).find((form) => hasReceived(tenant, user, form))

const noAnswer: Whole<FormAnswer> = {
  value: undefined,
  values: undefined,
  valuesAsString: undefined,
  otherValue: undefined,
  year: undefined,
  month: undefined,
  day: undefined,
  hour: undefined,
  minute: undefined,
}
/** The form without the answers to questions that its state hides. */
export const asShown = (form: StoredForm): StoredForm => ({
  ...form,
  items: form.items.map((item) => (item.readable.includes(form.flowState) ? item : { ...item, ...noAnswer })),
})

export const isAnonymous = ({ anonymous }: Pick<FormInstance, 'anonymous'>, stage: FlowState) =>
  anonymous[stage as keyof typeof anonymous] ?? false

type ListedStage = 'L1' | 'L2' | 'CONFIRM'
type WithLists = Pick<StoredForm, 'recipients'>

/** One of a form's lists as a template has it. A stage's only list is still the same when it was made anew. */
export function listNow(template: WithLists, form: WithLists, stage: ListedStage, listId: Id | undefined) {
  const lists = template.recipients?.[stage] ?? []
  const isOnly = lists.length === 1 && form.recipients?.[stage]?.length === 1
  return lists.find(({ id }) => id === listId) ?? (isOnly ? lists[0] : undefined)
}

/** Who is on one of the form's lists by now: people come and go while it is written or on its way. */
export function peopleOn(tenant: Tenant, form: StoredForm, stage: ListedStage, listId: Id | undefined) {
  const own = form.recipients?.[stage]?.find(({ id }) => id === listId)
  const template = formsOf(tenant).templates.get(form.templateId)
  const newest = own && template?.flowType === form.flowType ? listNow(template, form, stage, listId) : undefined
  return (newest ?? own)?.restriction
}

/** The lists of recipients without the people and addresses on them: who fills in a form chooses among their names. */
export function withoutPeople(recipients: FormTemplate['recipients']): FormTemplate['recipients'] {
  const lists = Object.entries(recipients ?? {}).map(([stage, entries]) => [
    stage,
    entries.map((entry) => ({ ...entry, restriction: { userIds: [], userGroupIds: [] } })),
  ])
  return recipients && Object.fromEntries(lists)
}
