/*
 * Turns what clients send, whose shape is unknown, into templates and answers with known fields.
 * Both templateOf and writtenIn build their results field by field, so anything they don't name is
 * dropped. Most readers fall back to an empty value, while a wrong type or flow type is refused
 * with 400. The table answerReaders ties the two halves together: its keys are the question types
 * that a template may use, and its functions read their answers.
 */
import type {
  FlowState,
  FormAnswer,
  FormItem,
  FormItemType,
  FormOption,
  FormRecipientList,
  GridAnswer,
} from '@/form/data/Form'
import type { Id, Whole } from '@/shell/records'
import { visibleText } from '@/ui/utilities/visibleText'
import {
  flagsOf,
  idListsOf,
  recordOf,
  recordsIn,
  refuse,
  restrictionOf,
  textOf,
  textsByLanguage,
  textsOf,
  type Sent,
} from '../frame/call'
import { newId } from '../frame/tenant'
import type { StoredForm, StoredTemplate } from './forms'

const flowStates = ['INIT', 'L1', 'L2', 'CONFIRM', 'CANCEL'] as const
const laterStates = ['L1', 'L2', 'CONFIRM', 'CANCEL'] as const

/**
 * Digits sent as text aren't converted: "5" gives undefined, and 5 gives 5.
 */
const numberOf = (value: unknown) => (typeof value === 'number' && Number.isFinite(value) ? value : undefined)
const oneOf = <T>(value: unknown, known: readonly T[]) =>
  known.find((entry) => entry === value) ?? refuse(400, `unknown value ${String(value)}`)
/**
 * The result has all four later states, even those that weren't sent, so whoever reads it needn't
 * check for a missing one. INIT has no entry.
 */
const byState = <T>(value: unknown, read: (entry: unknown) => T) =>
  Object.fromEntries(laterStates.map((state) => [state, read(recordOf(value)[state])])) as Record<
    (typeof laterStates)[number],
    T
  >
/**
 * Filtering the known states, not the sent ones, drops unknown names and duplicates and puts the
 * rest in the order of the flow: L1, INIT, L1 becomes INIT, L1.
 */
const statesOf = (value: unknown): FlowState[] => flowStates.filter((state) => textsOf(value).includes(state))

/** Whatever a template is made of, without answers and the numbers that editors give to new parts. */
type Part<T> = Whole<Omit<T, 'notPersistedClientId' | 'reachedCount' | keyof FormAnswer>>

/**
 * Undefined means that the question came without such a list, which differs from an empty one. The
 * index is the position in the list, whatever index was sent.
 */
const optionsOf = (value: unknown): Part<FormOption>[] | undefined =>
  Array.isArray(value)
    ? recordsIn(value).map(({ id, title }, index) => ({
        id: textOf(id) || newId('o'),
        index,
        title: textsByLanguage(title),
      }))
    : undefined

/**
 * The known types are the keys of answerReaders, so a new type needs a reader before a template
 * can use it. That table is declared further down, which works because this runs only once the
 * module has loaded.
 */
function itemOf(sent: Sent, index: number): Part<FormItem> {
  return {
    id: textOf(sent.id) || newId('i'),
    index,
    type: oneOf(sent.type, Object.keys(answerReaders) as FormItemType[]),
    title: textsByLanguage(sent.title),
    helpText: textsByLanguage(sent.helpText),
    required: sent.required === true,
    readable: statesOf(sent.readable),
    writable: statesOf(sent.writable),
    choices: optionsOf(sent.choices),
    rows: optionsOf(sent.rows),
    columns: optionsOf(sent.columns),
    hasOtherOption: sent.hasOtherOption === true,
    lowerBound: numberOf(sent.lowerBound),
    upperBound: numberOf(sent.upperBound),
    leftLabel: textsByLanguage(sent.leftLabel),
    rightLabel: textsByLanguage(sent.rightLabel),
  }
}

/**
 * Sorts a copy by the sent indexes, after which itemOf numbers the items anew: 10, 30, 20 are put
 * in the order 10, 20, 30 and become 0, 1, 2.
 */
const byIndex = (list: Sent[]) => list.toSorted((a, b) => Number(a.index) - Number(b.index))

const listsOf = (value: unknown): Part<FormRecipientList>[] =>
  recordsIn(value).map(({ id, title, restriction }) => ({
    id: textOf(id) || newId('l'),
    title: textsByLanguage(title),
    restriction: restrictionOf(restriction),
  }))

/** A template as an administrator has written it. New parts get their ids here. */
export function templateOf(sent: Sent): Whole<Omit<StoredTemplate, 'id' | 'version' | 'position' | 'lastModified'>> {
  const config = recordOf(sent.config)
  // Without recipients the template gets null. Otherwise a stage that wasn't sent has no key at
  // all, rather than an empty list.
  const recipients = recordOf(sent.recipients)
  // The flowState is the same for all templates; draftOf replaces it with INIT in the forms made
  // from them.
  return {
    type: oneOf(sent.type, ['form', 'campaign', 'survey'] as const),
    published: sent.published === true,
    ...writtenText(sent),
    config: {
      ...flagsOf(config, ['activeInInternalArea', 'activeInPublicArea', 'anonymous', 'oncePerUser', 'multiple']),
      waitSecondsBeforeNextRunPerUser: numberOf(config.waitSecondsBeforeNextRunPerUser),
    } satisfies Whole<StoredTemplate['config']>,
    flowType: oneOf(sent.flowType, ['LEVEL_ZERO', 'LEVEL_ONE', 'LEVEL_TWO'] as const),
    flowState: 'L1',
    items: byIndex(recordsIn(sent.items)).map(itemOf),
    stateMessages: byState(sent.stateMessages, textsByLanguage),
    anonymous: flagsOf(sent.anonymous, ['INIT', 'L1', 'L2']),
    notifications: byState(sent.notifications, (entry) => flagsOf(entry, ['push', 'email', 'badge'])),
    selectRestriction: sent.selectRestriction ? restrictionOf(sent.selectRestriction) : null,
    startRestriction: sent.startRestriction ? restrictionOf(sent.startRestriction) : null,
    recipients: sent.recipients
      ? Object.fromEntries(
          (['L1', 'L2', 'CONFIRM'] as const).flatMap((stage) =>
            recipients[stage] ? [[stage, listsOf(recipients[stage])]] : [],
          ),
        )
      : null,
  }
}

/** Reads the text that the senders of campaigns and surveys write themselves. */
const writtenText = (sent: Sent) => ({
  title: textsByLanguage(sent.title),
  description: textsByLanguage(sent.description),
  languagesDocumentEmbeddedGalleryIds: idListsOf(sent.languagesDocumentEmbeddedGalleryIds) ?? {},
})

/**
 * Entries that can't be read become null instead of being left out, so the others keep their
 * positions.
 */
const placesOf = <T>(value: unknown, read: (entry: unknown) => T | null) =>
  Array.isArray(value) ? value.map(read) : undefined
const idOrNull = (entry: unknown): Id | null => textOf(entry) || null
/**
 * A cell needs both its row and its column; with only one of them, its place holds null.
 */
const gridAnswerOf = (entry: unknown): GridAnswer | null => {
  const { rowId, columnId } = recordOf(entry)
  return rowId && columnId ? { rowId: textOf(rowId), columnId: textOf(columnId) } : null
}

/**
 * The check looks at the visible text, but what is kept is the text as sent, with its markup and
 * spaces.
 */
const typedText = ({ value }: Sent) => ({ value: visibleText(textOf(value)) ? textOf(value) : undefined })
// "Other" counts without a text too.
const otherOf = ({ otherValue }: Sent) => (typeof otherValue === 'string' ? otherValue : undefined)
const chosen = (sent: Sent) => ({ value: textOf(sent.value) || undefined, otherValue: otherOf(sent) })
const files = ({ values }: Sent) => ({ values: textsOf(values) })

/** Every type of question, with the fields that its answer has. */
const answerReaders: Record<FormItemType, (sent: Sent) => FormAnswer> = {
  TEXT: typedText,
  PARAGRAPH_TEXT: typedText,
  MULTIPLE_CHOICE: chosen,
  CHECKBOXES: (sent) => ({ values: placesOf(sent.values, idOrNull), otherValue: otherOf(sent) }),
  DROP_DOWN: chosen,
  UPLOAD_DOCUMENT: files,
  UPLOAD_IMAGE: files,
  SCALE: ({ value }) => ({ value: numberOf(value) }),
  GRID: ({ values }) => ({ values: placesOf(values, gridAnswerOf) }),
  // Each part is read on its own, so a year and month without a day are kept, with day undefined.
  DATE: ({ year, month, day }) => ({ year: numberOf(year), month: numberOf(month), day: numberOf(day) }),
  TIME: ({ hour, minute }) => ({ hour: numberOf(hour), minute: numberOf(minute) }),
}

/** Reads an answer into the fields that its type has; all others are empty. */
const answerOf = ({ type }: FormItem, sent: Sent): FormAnswer => ({
  value: undefined,
  values: undefined,
  otherValue: undefined,
  ...answerReaders[type](sent),
})

/** Takes over what may be written in the form's state: answers, and of a campaign or survey its text. */
export function writtenIn(form: StoredForm, sent: Sent): StoredForm {
  // If an item is sent twice, the last one counts. Ids that the form doesn't have are never looked
  // up, so nobody can add questions this way.
  const answers = new Map(recordsIn(sent.items).map((item) => [item.id, item]))
  const items = form.items.map((item) => {
    // An answer counts only if the question is both shown and writable in the present state. If it
    // is readable in INIT and L1 but writable in INIT alone, whatever is sent for it in L1 is
    // ignored.
    const isAsked = [item.readable, item.writable].every((states) => states.includes(form.flowState))
    const answer = isAsked ? answers.get(item.id) : undefined
    // A question that wasn't sent keeps its old answer; one that was sent has it replaced as a
    // whole.
    return answer ? { ...item, ...answerOf(item, answer) } : item
  })
  // The form passed in stays as it is, and the caller stores the new one. Title, description and
  // documents are taken over only in the draft of a campaign or survey; recipients can't change
  // them later.
  return { ...form, ...(form.config.multiple && form.flowState === 'INIT' && writtenText(sent)), items }
}
