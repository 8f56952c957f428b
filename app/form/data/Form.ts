import type { BadgedFormTemplate, FormBadgeSummary } from '@/shell/Badge'
import type { Dated, Id, Iso, Multilingual, Restriction } from '@/shell/records'
import type { SmallProfile, UserWrapper } from '@/user/data/User'

/** A form that somebody fills in, a message whose readers confirm it, or questions sent to many. */
export type FormType = 'form' | 'campaign' | 'survey'

/** By e-mail, or with one or two stages of processing. Campaigns and surveys have one. */
export type FlowType = 'LEVEL_ZERO' | 'LEVEL_ONE' | 'LEVEL_TWO'

/** The state of a form: with its author, with the recipients of the first or second stage, completed, rejected. */
export type FlowState = 'INIT' | 'L1' | 'L2' | 'CONFIRM' | 'CANCEL'

export type FormItemType =
  | 'TEXT'
  | 'PARAGRAPH_TEXT'
  | 'MULTIPLE_CHOICE'
  | 'CHECKBOXES'
  | 'DROP_DOWN'
  | 'UPLOAD_DOCUMENT'
  | 'UPLOAD_IMAGE'
  | 'SCALE'
  | 'GRID'
  | 'DATE'
  | 'TIME'

/** What an editor has just added has no id yet, but a number of its own. */
interface Identified {
  id?: Id
  notPersistedClientId?: number
}

/** A choice, or a row or column of a grid. */
export interface FormOption extends Identified {
  index: number
  title: Multilingual
}

export interface GridAnswer {
  rowId: Id
  columnId: Id
}

/** Which fields hold the answer depends on the question's type. 0 is an answer. */
export interface FormAnswer {
  /** The typed text, the id of the choice, or the number on a scale. */
  value?: string | number | null
  /**
   * Check boxes: a place for each choice, with its id or null. Grid: a place for each row, or null. Uploads: gallery ids.
   */
  values?: (Id | GridAnswer | null)[] | null
  /** What stands beside "other". */
  otherValue?: string | null
  /** Grid: `{"rowId":"…","columnId":"…"}` for each row, from which a save makes `values`. */
  valuesAsString?: (string | null)[] | null
  year?: number | null
  /** 0 to 11. */
  month?: number | null
  day?: number | null
  hour?: number | null
  minute?: number | null
}

/** A question, in a form together with its answer. */
export interface FormItem extends Identified, FormAnswer {
  index: number
  type: FormItemType
  title: Multilingual
  helpText: Multilingual
  /** Only asked for where the question can be answered. */
  required: boolean
  /** In which states it is shown, and in which it can be answered. */
  readable: FlowState[]
  writable: FlowState[]
  choices?: FormOption[]
  hasOtherOption?: boolean
  rows?: FormOption[]
  columns?: FormOption[]
  lowerBound?: number
  upperBound?: number
  leftLabel?: Multilingual
  rightLabel?: Multilingual
}

/** People among whom the sender of a form chooses. */
export interface FormRecipientList extends Identified {
  title?: Multilingual
  restriction: Restriction
  /** How many people a campaign or survey reaches besides its sender. Only some servers tell. */
  reachedCount?: number
}

interface FormConfig {
  activeInInternalArea: boolean
  activeInPublicArea: boolean
  anonymous: boolean
  oncePerUser: boolean
  /** The template is a campaign or survey: each recipient gets a form. */
  multiple: boolean
  waitSecondsBeforeNextRunPerUser?: number
}

/** Whose name a stage hides. */
export type Anonymity = Record<'INIT' | 'L1' | 'L2', boolean>

interface FormNotification {
  push: boolean
  email: boolean
  badge: boolean
}

/** What a form takes over from its template. */
export interface FormContent {
  type: FormType
  title: Multilingual
  /** Rich text with marks in place of its pictures. */
  description: Multilingual
  /** The pictures of the description, by language. */
  languagesDocumentEmbeddedGalleryIds: Record<string, Id[]>
  config: FormConfig
  flowType: FlowType
  items: FormItem[]
  /** What is told when a state is reached; an empty text stands for the app's own. */
  stateMessages: Record<Exclude<FlowState, 'INIT'>, Multilingual>
  anonymous: Anonymity
  notifications: Record<Exclude<FlowState, 'INIT'>, FormNotification>
  /**
   * A stage without lists lets the sender pick people. CONFIRM: who gets the e-mail, else those who see all answers, in its
   * first entry.
   */
  recipients: Partial<Record<'L1' | 'L2' | 'CONFIRM', FormRecipientList[]>> | null
}

export interface FormTemplate extends Dated, FormContent {
  id: Id
  version: number
  /** Among all templates: campaigns, surveys, forms. */
  position: number
  published: boolean
  favorite: boolean
  flowState: 'L1'
  /** Who sees the template, and who may start it. Null: everybody, and all who see it. */
  selectRestriction?: Restriction | null
  startRestriction?: Restriction | null
  /** The user has sent the form already, or has to wait until they may send another one. */
  disabledForUser: boolean
  currentUserHasPermissionToStartProcess: boolean
  currentUserHasPermissionToStartPreview: boolean
}
/** What only the server gives a template. */
export const GIVEN_TO_TEMPLATE = [
  'id',
  'version',
  'position',
  'favorite',
  'disabledForUser',
  'currentUserHasPermissionToStartProcess',
  'currentUserHasPermissionToStartPreview',
] as const satisfies (keyof FormTemplate)[]
/** A template that the server doesn't have yet. */
export type NewFormTemplate = Omit<FormTemplate, (typeof GIVEN_TO_TEMPLATE)[number]>

interface FormHistoryEntry {
  from: FlowState
  to: FlowState
  /** Absent when the stage is anonymous, or nobody was signed in. */
  userId?: Id
  createdAt: Iso
}

/** One form on its way from its author to its recipients. */
export interface FormInstance extends FormContent {
  /** Empty until the server has it. */
  id: Id
  templateId: Id
  templateVersion: number
  flowState: FlowState
  histories: FormHistoryEntry[]
  /** The form waits for the user. */
  assignedToMe: boolean
  createdByMe: boolean
  /** Only some servers tell. */
  currentUserHasPermissionToDelete?: boolean
  /** The form was sent to its author only. */
  preview: boolean
  /** Among how many people whoever answers an anonymous survey is hidden. Only some servers tell. */
  reachedCount?: number
}

/** Recipients by the state of their form; each stands in one list. */
export type SendingStatistic = Record<'unread' | 'read' | 'inWork' | 'confirm' | 'cancel', { userId: Id }[]> & {
  /** Who gets the form with their registration. Only some servers tell. */
  unregistered?: { userId: Id }[]
}

/** A campaign or survey that was sent to many. */
export interface MultipleIdValue {
  refId: { id: Id }
  /** The id of the user's own form. */
  formId?: Id
  templateId: Id
  title: Multilingual
  description: Multilingual
  items: FormItem[]
  sentBy?: Id
  sentAt: Iso
  /** Given only to the sender and to those who see all answers. */
  statistic?: SendingStatistic
  anonymous: Anonymity
  /** As in its forms. */
  reachedCount?: number
  preview: boolean
  currentUserHasPermissionToExport: boolean
}

/** A step of a form to its next state. */
export interface FormAction {
  formId: Id
  /** The state that the user has seen. In any other one the step isn't taken. */
  flowState: FlowState
  actionType: 'FORWARD' | 'ACCEPT' | 'ABORT'
  /** The id of the one chosen list. */
  recipientIds?: Id[]
  /** People picked at the time of sending. */
  restriction?: Pick<Restriction, 'userIds' | 'userGroupIds'>
  preview?: boolean
}

type Person = 'USERID' | 'LOGIN' | 'USERNAME'
export type ExportColumnType =
  | Person
  | `${Person}_${'SUBMITTER' | 'PROCESSOR_1' | 'PROCESSOR_2'}`
  | 'SUBMISSION_DATE_SUBMITTER'
  | 'PROCESS_DATE_PROCESSOR_1'
  | 'PROCESS_DATE_PROCESSOR_2'
  | 'STATE'
  | 'STATE_UNREAD'
  | 'STATE_READ'
  | 'STATE_INWORK'
  | 'STATE_CONFIRM'
  | 'STATE_CANCEL'
  | FormItemType

export interface ExportCell {
  column: number
  value?: string | number | null
  values?: (string | null)[] | null
  otherValue?: string | null
}
/** All answers as a table: a record for each form. */
export interface FormExportData {
  definitions: { column: number; type: ExportColumnType; itemId?: Id; rowId?: Id }[]
  records: { data: ExportCell[] }[]
}

export interface FormTemplateWrapper extends BadgedFormTemplate {
  formTemplate: FormTemplate
  formDisplayName: string
  /** How many of its forms wait for the user. */
  assignedForms?: number
  badges?: FormBadgeSummary
}

/** When a form reached a stage, and who brought it there. */
type Stage<Name extends string> = {
  [field in `${Name}At`]?: Iso
} & { [field in `${Name}Anonymous`]?: boolean } & { [field in `${Name}UserId`]?: Id } & {
  /** The user's record, when it is there. */
  [field in `${Name}UserWrapper`]?: UserWrapper
}

export interface FormWrapper extends Stage<'formStart'>, Stage<'formL1'>, Stage<'formDone'>, Stage<'formCancel'> {
  form: FormInstance
  formDisplayName: string
  formWasReportedAsNew?: boolean
  formWasReportedAsNewlyCompleted?: boolean
}

export type SendingCounts = Record<
  | 'allCount'
  | 'unopenedCount'
  | 'openedCount'
  | 'inWorkCount'
  | 'notConfirmedCount'
  | 'confirmedCount'
  | 'canceledCount'
  | 'unregisteredCount',
  number
>

export interface MultipleIdValueWrapper {
  multipleIdValue: MultipleIdValue
  /** The sender's profile, when their record is there. */
  sentBySmallProfile?: SmallProfile
  statistic?: SendingCounts
}
