/** What administrators begin a template or a question with. */
import { UserService } from '@/shell/session/UserService'
import type { FlowType, FormItem, FormType, NewFormTemplate } from './Form'

/**
 * Shared by all calls and never reset, so two questions made in the same page session can't get
 * the same `notPersistedClientId`.
 */
let lastNumber = 0

/** An empty question. Senders answer forms and campaigns, the recipients surveys; everybody sees the answers. */
function question(type: FormType, flowType: FlowType, item: Partial<FormItem> = {}): FormItem {
  // `item` is spread last, so whatever a caller passes replaces the default as a whole: a given
  // `readable` is not merged with the list here. A LEVEL_TWO flow adds L2 to the readers.
  return {
    notPersistedClientId: ++lastNumber,
    index: 0,
    type: 'MULTIPLE_CHOICE',
    required: false,
    title: {},
    helpText: {},
    readable: ['INIT', 'L1', ...(flowType === 'LEVEL_TWO' ? (['L2'] as const) : []), 'CONFIRM', 'CANCEL'],
    writable: [type === 'survey' ? 'L1' : 'INIT'],
    ...item,
  }
}

/**
 * The attachment of a campaign keeps the default `writable` of INIT, so its sender fills it in.
 * The confirmation overrides that with L1, since the recipients must tick it, and leaves INIT out
 * of `readable`.
 */
function firstQuestions(type: FormType): FormItem[] {
  if (type !== 'campaign') return [question(type, 'LEVEL_ONE')]
  return [
    question(type, 'LEVEL_ONE', { type: 'UPLOAD_DOCUMENT', title: { en: 'Attachment', de: 'Anhang' } }),
    question(type, 'LEVEL_ONE', {
      index: 1,
      type: 'CHECKBOXES',
      required: true,
      title: {
        en: 'I confirm that I have read this message',
        de: 'Ich bestätige, dass ich diese Nachricht gelesen habe',
      },
      readable: ['L1', 'CONFIRM'],
      writable: ['L1'],
      choices: [{ index: 0, notPersistedClientId: Date.now(), title: { en: 'Yes', de: 'Ja' } }],
    }),
  ]
}

export function getDefaultConfigForNewTemplate(type: FormType): NewFormTemplate {
  const multiple = type !== 'form'
  // A function, so that L1 and L2 get an object each: changing one stage's settings must not
  // change the other's.
  const arrival = () => ({ push: true, email: false, badge: true })
  // For a form this gives push and badge at CONFIRM and CANCEL; for a campaign or survey all three
  // are off.
  const end = () => ({ push: !multiple, email: false, badge: !multiple })
  // Only campaigns and surveys get a `startRestriction`, which begins with the current user alone,
  // so a user must be signed in by then.
  return {
    type,
    published: false,
    title: {},
    description: {},
    languagesDocumentEmbeddedGalleryIds: {},
    config: {
      activeInInternalArea: true,
      activeInPublicArea: false,
      anonymous: false,
      oncePerUser: false,
      multiple,
    },
    flowType: 'LEVEL_ONE',
    flowState: 'L1',
    items: firstQuestions(type),
    stateMessages: { L1: {}, L2: {}, CONFIRM: {}, CANCEL: {} },
    anonymous: { INIT: false, L1: false, L2: false },
    notifications: { L1: arrival(), L2: arrival(), CONFIRM: end(), CANCEL: end() },
    recipients: null,
    ...(multiple && { startRestriction: { userIds: [UserService.getUserId()!], userGroupIds: [] } }),
  }
}

export const getDefaultEmptyField = (type: FormType, flowType: FlowType) => question(type, flowType)
