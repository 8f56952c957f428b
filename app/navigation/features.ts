import type { Id } from '@/shell/records'
import type { EntryType } from './places'

/** Things of which one at most is on screen. */
export type ActiveKind = 'group' | 'channel' | 'external'

export interface GroupMoves {
  toDefaultTab(groupId: Id): Promise<unknown>
  toEvent(groupId: Id, eventId?: Id): Promise<unknown>
  toEventWithReload(groupId: Id, eventId: Id): Promise<unknown>
  /** Gives the event's group; nothing when no event was opened. Fails when there is no such event. */
  toEventWithoutGroupId(eventId: Id): Promise<Id | void>
  toDocuments(groupId: Id): Promise<unknown>
  toMembers(groupId: Id): Promise<unknown>
  /** Opens the chat with one person; gives nothing when that isn't possible for somebody signed out. */
  toRapidGroup(userId: Id): Promise<{ group: { id: Id } } | void>
  /** Gives the group that the user has joined. */
  confirmInvitation(code: string): Promise<Id>
}

interface Features {
  /** Tells a feature which of its things is on screen; none without an id. */
  setActive: Record<ActiveKind, (id?: Id) => unknown>
  /** Whether something new waits at a place. */
  isUnread: Partial<Record<EntryType, (id: Id) => boolean>>
  groups: GroupMoves
  showArticle(channelId: Id, articleId: Id, scrollToLastComment?: boolean): unknown
  /** Loads a form that somebody has filled in or is to fill in. */
  loadForm(formId: Id): Promise<{ formTemplateId: Id }>
  showAnswerInput(form: { formTemplateId: Id }): unknown
  /** Opens the details of an event; gives nothing when the event isn't held. */
  showEventDetails(groupId: Id, eventId: Id): Promise<unknown> | undefined
  closeFullscreenView(): void
  /** Opens the left menu until the user closes it. */
  openLeftSideMenu(): void
  closeLeftSideMenu(): void
}

const nothing = () => undefined

const absent: Omit<Features, 'groups'> = {
  setActive: { group: nothing, channel: nothing, external: nothing },
  isUnread: {},
  showArticle: nothing,
  // The screen of the templates is the only one that there is for forms so far.
  loadForm: async (formId) => ({ formTemplateId: formId }),
  showAnswerInput: nothing,
  showEventDetails: nothing,
  closeFullscreenView: nothing,
  openLeftSideMenu: nothing,
  closeLeftSideMenu: nothing,
}

/**
 * What the navigation asks of the features, which lie above it. Each puts its part in when it starts; one that isn't
 * there has nothing on screen and nothing new.
 */
export const features = absent as Features
