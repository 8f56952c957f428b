import type { FormItem, FormType } from '@/form/data/Form'
import type { FoundSending } from '@/search/data/FullTextSearchService'
import type { User } from '@/user/data/User'
import { allForms, asShown, formsOf, hasReceived, isAnonymous, isWith, maySee, type StoredForm } from '../form/forms'
import { sendingsFor } from '../form/sendings'
import { formFor } from '../form/shownForm'
import { templatesOf } from '../form/templates'
import type { Tenant } from '../frame/tenant'
import { namesOfPerson, wordsIn, type FindNewest } from './findNewest'

const lastStep = ({ histories }: Pick<StoredForm, 'histories'>) => histories.at(-1)?.createdAt

/** The words that were typed or chosen as an answer. A question keeps the choices of an earlier type. */
function answerOf({ value, values, otherValue, choices = [] }: FormItem) {
  const isChosen = (id: unknown) => value === id || values?.some((entry) => entry === id)
  const chosen = choices.filter(({ id }) => isChosen(id)).map(({ title }) => title)
  return [otherValue, ...(chosen.length ? chosen : [typeof value === 'string' ? value : undefined])]
}

/** Forms that were sent, by their names and by the answers that are shown. */
export async function findForms(tenant: Tenant, me: User, find: FindNewest) {
  const templateIds = new Set(templatesOf(tenant, me).map(({ id }) => id))
  const forms = allForms(tenant).filter(
    (form) =>
      form.type === 'form' && form.flowState !== 'INIT' && templateIds.has(form.templateId) && maySee(tenant, me, form),
  )
  const senderOf = (form: StoredForm) => (isAnonymous(form, 'INIT') ? undefined : form.startedBy)
  const found = await find(
    forms,
    lastStep,
    (form) => [form.title, ...asShown(form).items.flatMap(answerOf)],
    (form) => namesOfPerson(tenant, senderOf(form)),
  )
  return found.map((form) => formFor(tenant, me, form))
}

/**
 * Finds campaigns and surveys. What waits for the user stands there as the form to be answered, as does what they have answered
 * without seeing its template in the menu; all else as it was sent.
 */
export function findSendings(tenant: Tenant, me: User, find: FindNewest, type: FormType): Promise<FoundSending[]> {
  const { templates } = formsOf(tenant)
  const ofType = templatesOf(tenant, me).filter((template) => template.type === type)
  const templateIds = new Set(ofType.map(({ id }) => id))
  const isAnswered = (form: StoredForm) =>
    templates.get(form.templateId)?.published && hasReceived(tenant, me, form) && maySee(tenant, me, form)
  const isOwn = (form: StoredForm) =>
    isWith(tenant, me, form) || (!templateIds.has(form.templateId) && isAnswered(form))
  const own = allForms(tenant)
    .filter((form) => form.type === type && form.flowState !== 'INIT' && isOwn(form))
    .map((form) => formFor(tenant, me, form))
  const ownIds = new Set(own.map(({ id }) => id))
  const sent = [...templateIds]
    .flatMap((id) => sendingsFor(tenant, me, id))
    .filter(({ formId, statistic }) => statistic ?? !ownIds.has(formId ?? ''))
  return find<FoundSending>(
    [...own, ...sent],
    (entry) => ('histories' in entry ? lastStep(entry) : entry.sentAt),
    ({ title, description, items }) => [
      title,
      ...Object.values(description ?? {}).map((html) => wordsIn(html)),
      ...items.map((item) => item.title),
    ],
  )
}
