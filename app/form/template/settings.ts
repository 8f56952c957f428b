import { t } from '@/shell/languages/texts'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import type { Restriction } from '@/shell/records'
import type { FieldErrors } from '@/ui/blocks/form'
import type { FlowType, FormRecipientList } from '../data/Form'
import type { EditedTemplate } from './editedTemplate'
import { newNumber } from './questions'

/** The stages whose recipients a template can name. */
type Stage = 'L1' | 'L2' | 'CONFIRM'

/** While its settings are edited, a template has a list wherever one can be filled. */
export interface EditedSettings extends EditedTemplate {
  selectRestriction: Restriction
  startRestriction: Restriction
  recipients: Partial<Record<Stage, FormRecipientList[]>>
}

export const newList = (...emails: string[]): FormRecipientList => ({
  notPersistedClientId: newNumber(),
  title: {},
  restriction: { userIds: [], userGroupIds: [], emails },
})

/** The first list also says who sees all answers: they go on seeing them when the next one takes its place. */
export function removeMailList(lists: FormRecipientList[], index: number) {
  const [{ restriction }] = lists.splice(index, 1) as [FormRecipientList]
  const { userIds, userGroupIds } = restriction
  if (index === 0 && lists[0]) Object.assign(lists[0].restriction, { userIds, userGroupIds })
}

const stagesOf: Record<FlowType, Stage[]> = {
  LEVEL_ZERO: ['CONFIRM'],
  LEVEL_ONE: ['L1', 'CONFIRM'],
  LEVEL_TWO: ['L1', 'L2', 'CONFIRM'],
}

/** To be called when the flow is another one. */
export function prepareFlow({ flowType, recipients, items }: EditedSettings) {
  for (const stage of stagesOf[flowType]) if (!recipients[stage]?.length) recipients[stage] = [newList()]
  if (flowType === 'LEVEL_ZERO')
    for (const { restriction } of recipients.CONFIRM!) if (!restriction.emails?.length) restriction.emails = ['']
  if (flowType === 'LEVEL_TWO')
    for (const { readable } of items) if (!readable.includes('L2')) readable.splice(readable.indexOf('L1') + 1, 0, 'L2')
}

/** A restriction with both lists: the server and others can leave out what is empty. */
const complete = (restriction?: Partial<Restriction> | null): Restriction => ({
  userIds: [],
  userGroupIds: [],
  ...Object.fromEntries(Object.entries(restriction ?? {}).filter(([, list]) => list)),
})

/** The settings of a template, as they are edited. The template is a copy that the caller owns. */
export function openSettings(template: EditedTemplate): EditedSettings {
  const { selectRestriction, startRestriction, recipients, stateMessages } = template
  // The first language stays when another one is added.
  if (!Object.keys(stateMessages.L1).length)
    for (const texts of Object.values(stateMessages)) texts[ZvLanguageService.getLanguage()] ??= ''
  const settings = {
    ...template,
    selectRestriction: complete(selectRestriction),
    startRestriction: complete(startRestriction),
    recipients: Object.fromEntries(
      Object.entries(recipients ?? {}).map(([stage, lists]) => [
        stage,
        lists.map((list) => ({ ...list, title: list.title ?? {}, restriction: complete(list.restriction) })),
      ]),
    ),
  }
  prepareFlow(settings)
  return settings
}

export const isNobody = ({ userIds, userGroupIds }: Restriction) => !userIds.length && !userGroupIds.length

const isFilled = ({ restriction }: FormRecipientList) =>
  !isNobody(restriction) || Boolean(restriction.emails?.some(Boolean))

/** Whoever sends a form chooses one of several lists by its name, and sees nothing else of it. */
export const nameErrors = ({ title }: FormRecipientList, lists: FormRecipientList[]): FieldErrors =>
  lists.filter(isFilled).length > 1
    ? { required: !Object.values(title ?? {}).some((name) => name.trim()) && t('common.error.required') }
    : {}

/** Whether some of them aren't chosen among those who see the template. */
export const mayBeHidden = (doing: Restriction, seeing: Restriction) =>
  !isNobody(seeing) &&
  (['userIds', 'userGroupIds'] as const).some((kind) => doing[kind].some((id) => !seeing[kind].includes(id)))

/**
 * Whether people who are to do something with the template don't see it: at first only its maker does. Who is in the user
 * groups that see it isn't known here.
 */
export const isHiddenFrom = (doing: Restriction, seeing: Restriction) =>
  !seeing.userGroupIds.length && mayBeHidden(doing, seeing)

/** Whether some recipients don't find again what they have completed: only the page of a form in the menu has that. */
export const mayLoseForms = ({ config, recipients, selectRestriction }: EditedSettings) =>
  !config.activeInInternalArea ||
  [recipients.L1, recipients.L2]
    .flatMap((lists) => lists ?? [])
    .some(({ restriction }) => mayBeHidden(restriction, selectRestriction))

const orNull = (restriction: Restriction) => (isNobody(restriction) ? null : restriction)

/** The template without the lists that nobody has filled, and without those of other flows. */
export function closeSettings(settings: EditedSettings): EditedTemplate {
  const { flowType, recipients } = settings
  const isByMail = flowType === 'LEVEL_ZERO'
  // What only the second recipients could fill in is left to the first ones, or nobody could.
  for (const { readable, writable } of flowType === 'LEVEL_ONE' ? settings.items : [])
    if (writable.join() === 'L2')
      for (const stages of [readable, writable]) if (!stages.includes('L1')) stages.unshift('L1')
  const withoutMail = ({ title: _title, ...list }: FormRecipientList) => ({
    ...list,
    restriction: { ...list.restriction, emails: [] },
  })
  const trimmed = ({ restriction, ...list }: FormRecipientList) => ({
    ...list,
    restriction: { ...restriction, emails: restriction.emails?.map((address) => address.trim()) },
  })
  const kept = stagesOf[flowType].flatMap((stage) => {
    const lists = recipients[stage]?.filter(isFilled) ?? []
    return lists.length
      ? [[stage, stage === 'CONFIRM' && !isByMail ? lists.map(withoutMail) : lists.map(trimmed)] as const]
      : []
  })
  return {
    ...settings,
    selectRestriction: orNull(settings.selectRestriction),
    startRestriction: orNull(settings.startRestriction),
    recipients: kept.length ? Object.fromEntries(kept) : null,
  }
}
