/*
 * Turns plain calls into root events and hands out the matching subscriptions, so that senders and
 * listeners need to share only the event names. Notices about events first look up the user's
 * display name and go out later, while the caller gets nothing to wait for. Those about members
 * and trashed groups are sent during the call.
 */
import { rootEvents, type EventNotice, type MemberNotice, type RootEvents } from '../events'
import { upperLayers } from '../upperLayers'

/**
 * Gives the names of the root events whose data fits `Data`: the others become `never`, which
 * vanishes from the union. The compiler thus refuses a name whose event carries other data.
 */
type NamesWith<Data> = { [K in keyof RootEvents]: RootEvents[K] extends Data ? K : never }[keyof RootEvents]

/**
 * Doesn't pass a failed lookup on: a 404, for example, gives 'unknown', and the notice is still
 * sent.
 */
async function displayNameOf(userId: string) {
  try {
    // Without `await` a rejection would bypass the `catch` below.
    return await upperLayers.userDisplayName(userId)
  } catch {
    return 'unknown'
  }
}

const notifyAboutEvent = (name: NamesWith<EventNotice>) => (eventId: string, userId: string, groupId: string) => {
  // Each notice waits for its own lookup, so two sent shortly after each other can arrive in the
  // opposite order.
  void displayNameOf(userId).then((userDisplayName) => rootEvents.send(name, { groupId, eventId, userDisplayName }))
}

/**
 * The user comes first here, but second in the notices about events. All ids are strings, so the
 * compiler doesn't notice when they are swapped.
 */
const notifyAboutMember = (name: NamesWith<MemberNotice>) => (userId: string, groupId: string, creationDate: number) =>
  rootEvents.send(name, { userId, groupId, creationDate })

/** The returned function ends the subscription. */
const listenTo =
  <K extends keyof RootEvents>(name: K) =>
  (handler: (data: RootEvents[K]) => void) =>
    rootEvents.on(name, handler)

/** Relays what the chat's system messages tell about events and memberships to the caches that hold them. */
export const BackgroundUpdateService = {
  notifyAboutEventNew: notifyAboutEvent('update:event-new'),
  notifyAboutEventUpdated: notifyAboutEvent('update:event-updated'),
  notifyAboutEventCanceled: notifyAboutEvent('update:event-canceled'),
  notifyAboutEventFinalized: notifyAboutEvent('update:event-finalized'),
  notifyAboutEventDeleted: notifyAboutEvent('update:event-deleted'),
  notifyAboutEventUserHasVoted: notifyAboutEvent('update:event-user-has-voted'),
  notifyAboutEventUserHasChangedParticipation: notifyAboutEvent('update:event-user-has-changed-participation'),
  notifyAboutChangedMembers: notifyAboutMember('update:members-changed'),
  notifyAboutCurrentUserIsOwnerNow: notifyAboutMember('update:current-user-is-owner-now'),
  notifyAboutCurrentUserWasRemovedFromGroup: notifyAboutMember('update:current-user-was-removed-from-group'),
  notifyAboutTrashedGroup: (userId: string, groupId: string) =>
    rootEvents.send('update:group-was-trashed', { userId, groupId }),

  listenToEventNew: listenTo('update:event-new'),
  listenToEventUpdated: listenTo('update:event-updated'),
  listenToEventCanceled: listenTo('update:event-canceled'),
  listenToEventFinalized: listenTo('update:event-finalized'),
  listenToEventDeleted: listenTo('update:event-deleted'),
  listenToEventUserHasVoted: listenTo('update:event-user-has-voted'),
  listenToEventUserHasChangedParticipation: listenTo('update:event-user-has-changed-participation'),
  listenToChangedMembers: listenTo('update:members-changed'),
  listenToCurrentUserIsOwnerNow: listenTo('update:current-user-is-owner-now'),
  listenToCurrentUserWasRemovedFromGroup: listenTo('update:current-user-was-removed-from-group'),
  listenToTrashedGroup: listenTo('update:group-was-trashed'),
}
