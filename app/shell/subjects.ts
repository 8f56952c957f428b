import { shallowReactive } from 'vue'
import type { BadgedChannel, BadgedFormTemplate, FormBadgeSums } from './Badge'
import type { Id, Ms } from './records'

/** Something whose things the app's frame follows: one group, channel or link at most is on screen. */
interface Shown {
  /** Tells which one is on screen; none without an id. */
  setActive(id?: Id): unknown
}
/** Something in which news wait. */
interface WithNews {
  isUnread(id: Id): boolean
}
/** A cache whose records carry badges. */
interface Badged<Wrapper> {
  wrappers(): Wrapper[]
  /** The badges of some wrappers are different: they are to be stored. */
  wrappersChanged(): void
}

export interface GroupAnswers extends Shown, WithNews {
  toDefaultTab(groupId: Id): Promise<unknown>
  toEvent(groupId: Id, eventId?: Id): Promise<unknown>
  toEventWithReload(groupId: Id, eventId: Id): Promise<unknown>
  /** Gives the event's group; nothing when no event was opened. Fails when there is no such event. */
  toEventWithoutGroupId(eventId: Id): Promise<Id | void>
  toMessages(groupId: Id): Promise<unknown>
  toGallery(groupId: Id): Promise<unknown>
  toDocuments(groupId: Id): Promise<unknown>
  toMembers(groupId: Id): Promise<unknown>
  /** Opens the chat with one person; gives nothing when that isn't possible for somebody signed out. */
  toRapidGroup(userId: Id): Promise<{ group: { id: Id } } | void>
  /** Gives the group that the user has joined. */
  confirmInvitation(code: string): Promise<Id>
  /** The code with which an invited member signs up, for owners of the group. */
  getInvitationCode(userId: Id, groupId: Id): Promise<{ code: string }>
  /** Fails with a 409 when the member may not be reminded again. */
  sendInvitationReminder(groupId: Id, userId: Id): Promise<unknown>
  /** A group that is held. */
  find(groupId: Id): { displayName: string; group: { rapid?: boolean }; isCurrentUserGroupOwner?: boolean } | undefined
  /** Loads the group when it isn't held yet; gives nothing when the user doesn't belong to it. */
  load(groupId: Id): Promise<unknown>
  /** Whether the group is of a kind that the organisation has switched off. */
  isOff(groupId: Id): boolean
  /** Everybody who can see the group's documents. */
  membersOf(groupId: Id): { userIds: Id[]; userGroupIds: Id[] }
  /** Everybody whom the user's groups and chats name. */
  peopleWithUser(): Set<Id>
}

interface EventAnswers {
  /** Nothing when the event is gone. */
  nameOf(groupId: Id, eventId: Id): string | undefined
  /** The group of an event that is still to come, when the event is held. */
  findGroupOfEvent(eventId: Id): Id | undefined
  /** Gives the error, if there is one. */
  refreshEvents(): Promise<unknown>
  /** Loads one event of a group. */
  load(groupId: Id, eventId: Id): Promise<unknown>
  /** What the group's events ask of the user. */
  getEventInfos(groupId: Id): { userHasToVote?: boolean; userHasToRSVP?: boolean }
  removeFromCachedList(groupId: Id, eventId: Id): unknown
  /** Opens the details of an event; gives nothing when the event isn't held. */
  showDetails(groupId: Id, eventId: Id): Promise<unknown> | undefined
  /** Shows the details over whatever is on screen, also of an event that has to be loaded; tells the user when it can't. */
  loadAndShow(groupId: Id, eventId: Id): Promise<void>
}

interface ChannelAnswers extends Shown, WithNews {
  /** The subject's own record of a channel. */
  find(channelId: Id): unknown
  /** Nothing when the user no longer has the channel. */
  nameOf(channelId: Id): string | undefined
  showArticle(channelId: Id, articleId: Id, scrollToLastComment?: boolean): unknown
  badges: Badged<BadgedChannel> & { getBadgeCountSum(): number }
}

interface LoadedForm {
  formTemplateId: Id
  /** The user sees its template, which has a page then. */
  isListed: boolean
  /** The organisation has switched off what it is. */
  isOff: boolean
  /** The subject's own record. */
  wrapper?: unknown
}

interface FormAnswers extends WithNews {
  /** Knows the templates that the user sees or has to fill in, and those of which the list of news tells. */
  templateOf(templateId: Id, formId?: Id): { name: string; type: 'form' | 'campaign' | 'survey' } | undefined
  /** Loads a form that somebody has filled in or is to fill in. */
  loadForm(formId: Id): Promise<LoadedForm>
  showAnswerInput(form: LoadedForm): unknown
  badges: Badged<BadgedFormTemplate> & {
    getBadgeCountSum(): FormBadgeSums
  }
}

interface Subjects {
  group?: GroupAnswers
  /** When the newest message of a group was written that is here. */
  chat?: { newestDate(groupId: Id): Ms | undefined }
  event?: EventAnswers
  channel?: ChannelAnswers
  form?: FormAnswers
  link?: Shown
  /** Personal documents. */
  dispatch?: { hasNews(): boolean }
}

/**
 * What subjects answer to the folders below them, which cannot import them. Each gives its part when it starts
 * (`subjects.link = { setActive }`); until then there is nothing of it: `subjects.channel?.nameOf(id)`.
 */
export const subjects = shallowReactive<Subjects>({})

/** What only users need loads after the first screen: whoever may ask for it earlier, as links do, waits for this. */
export const userServices = { started: Promise.resolve() as Promise<unknown> }
