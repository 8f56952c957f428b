import type { FormTemplate } from '@/form/data/Form'
import type { Id, Iso } from '@/shell/records'
import type { User } from '@/user/data/User'
import { NEVER } from '../frame/edits'
import { isIn } from '../frame/rights'
import { now, type Tenant } from '../frame/tenant'
import { onlyDayOf } from '../frame/wallClock'
import { listTops } from '../notification/badges'
import { formsOf, isWith, maySee, seesTemplate, withoutPeople, type StoredForm, type StoredTemplate } from './forms'

const DAY = 24 * 3600

/**
 * Whether the user has to wait before the next form; sent ones count, drafts and previews don't. Whole days are those of the
 * calendar: who sends a daily form at seven may do so a little earlier on the next day.
 */
function mustWait(tenant: Tenant, user: User, { id, config }: StoredTemplate) {
  const { oncePerUser, waitSecondsBeforeNextRunPerUser: wait = 0 } = config
  if (!oncePerUser && !wait) return false
  const { forms, sendings } = formsOf(tenant)
  const started = [...forms.values(), ...[...sendings.values()].map(({ original }) => original)]
  const sentAt = started
    .filter((form) => form.templateId === id && form.startedBy === user.id && !form.sendingId && !form.preview)
    .flatMap(({ histories }) => histories.filter(({ from }) => from === 'INIT').map(({ createdAt }) => createdAt))
  const beginOf = (moment: Iso) => Date.parse(wait % DAY ? moment : onlyDayOf(tenant, moment))
  return sentAt.some((moment) => oncePerUser || beginOf(moment) + wait * 1000 > now())
}

export function mayStart(tenant: Tenant, user: User, template: StoredTemplate) {
  return (
    seesTemplate(tenant, user, template) &&
    (!template.startRestriction || isIn(tenant, template.startRestriction, user))
  )
}

/** Whether somebody chooses who gets a form next, as the template has no list for that. */
export function picksReceivers(tenant: Tenant, user: User) {
  const { templates, forms } = formsOf(tenant)
  const starts = [...templates.values()].some(
    (template) =>
      template.flowType !== 'LEVEL_ZERO' && !template.recipients?.L1?.length && mayStart(tenant, user, template),
  )
  const passesOn = ({ flowType, flowState, recipients }: StoredForm) =>
    flowType === 'LEVEL_TWO' && flowState === 'L1' && !recipients?.L2?.length
  return starts || [...forms.values()].some((form) => passesOn(form) && isWith(tenant, user, form))
}

/** The record as the user gets it; only administrators learn who is on its lists. */
export function templateFor(tenant: Tenant, user: User | undefined, template: StoredTemplate): FormTemplate {
  const starts = Boolean(user && mayStart(tenant, user, template))
  const people = !user?.admin && {
    selectRestriction: undefined,
    startRestriction: undefined,
    recipients: withoutPeople(template.recipients),
  }
  return {
    lastModified: NEVER,
    ...template,
    ...people,
    favorite: formsOf(tenant).favorites.has(`${template.id} ${user?.id}`),
    disabledForUser: Boolean(user && mustWait(tenant, user, template)),
    currentUserHasPermissionToStartProcess: starts,
    currentUserHasPermissionToStartPreview: starts && template.flowType !== 'LEVEL_ZERO',
  }
}

export const allTemplates = (tenant: Tenant) =>
  [...formsOf(tenant).templates.values()].sort((a, b) => a.position - b.position)
export const templatesOf = (tenant: Tenant, user: User) =>
  allTemplates(tenant).filter((template) => seesTemplate(tenant, user, template))

/**
 * Gives every template of a user its badges, also while nothing is new: the app takes the first ones that it sees for old.
 * Whoever was sent a form has those of its template without seeing that, until a user group no longer gives them the form.
 */
export const listTemplates = (tenant: Tenant) =>
  listTops(
    tenant,
    'form',
    (user, toldOf) => {
      const seen = templatesOf(tenant, user).map(({ id }) => id)
      return [...new Set([...seen, ...toldOf])].map((id) => [id, ''])
    },
    (user, formId) => {
      const form = formsOf(tenant).forms.get(formId)
      return !form || maySee(tenant, user, form)
    },
  )

/** Deletes a template with its forms. */
export function dropTemplate(tenant: Tenant, templateId: Id) {
  const { templates, forms, sendings } = formsOf(tenant)
  templates.delete(templateId)
  for (const form of forms.values()) if (form.templateId === templateId) forms.delete(form.id)
  for (const [id, { original }] of sendings) if (original.templateId === templateId) sendings.delete(id)
}
