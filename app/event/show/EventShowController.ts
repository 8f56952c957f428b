import { computed, ref, shallowRef, watch } from 'vue'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import type { GroupWrapper } from '@/group/GroupWrapper'
import { BadgeCacheService } from '@/notification/badge/BadgeCacheService'
import { appEvents } from '@/shell/events'
import { serverClock } from '@/shell/http/serverClock'
import { newestOnly } from '@/shell/newestOnly'
import { UserService } from '@/shell/session/UserService'
import { useResumeWhileShown } from '@/shell/update/refreshWhileShown'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import type { CloseModal } from '@/ui/modal/ModalPresenterService'
import { openDialog } from '@/ui/modal/openDialog'
import { reportFailure } from '@/ui/modal/reportFailure'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import { isCounted } from '@/user/data/smallProfile'
import type { VisibleUser } from '@/user/data/userDirectory'
import type { EventWrapper, ParticipationState } from '../data/Event'
import { EventCacheService } from '../data/EventCacheService'
import { EventService } from '../data/EventService'
import { mayMakeEvents } from '../data/mayMakeEvents'
import { loadLeavers } from '../data/participation'
import { unsentAnswers } from '../data/unsentAnswers'
import type { SetParticipationParameters } from '../dialogs'
import { answerSaver } from '../participation/answerSaver'
import { isNewsOf } from '../tab/eventMarks'
import { TicketService } from '../ticket/TicketService'

export interface EventShowParameters {
  groupWrapper: GroupWrapper
  eventWrapper: EventWrapper
}

const DOCUMENTS_AFTER = 3000
const isOver = ({ event }: EventWrapper) => event.archived || event.markedAsTrash

/** The event on screen: it follows what others change, and leads to everything that can be done with it. */
export function useEventShowController(
  { groupWrapper, eventWrapper }: EventShowParameters,
  closeModal: CloseModal<undefined>,
) {
  const { group } = groupWrapper
  const wrapper = shallowRef(eventWrapper)
  const event = computed(() => wrapper.value.event)
  /** The members of the group; absent until they have loaded. */
  const members = shallowRef<VisibleUser[]>()
  const areMembersMissing = ref(false)
  /** Also when the cache has it from before its end, as when a notification is opened some days later. */
  const wasOver = isOver(eventWrapper) || Date.parse(eventWrapper.event.latestDate!) < serverClock.now()

  const findHeld = () => EventCacheService.getEventWrapper(group.id, event.value.id)
  /** Whether the cache holds the event: no list holds past ones that were found by a search. */
  let isHeld = Boolean(findHeld())

  /** Shows the event as it is now. Whoever reads about a past one goes on reading; one that ends now is closed. */
  function show(newest: EventWrapper) {
    if (!wasOver && isOver(newest)) closeModal()
    else wrapper.value = newest
  }

  /** Asks the server: false when the event is gone. */
  async function refresh() {
    try {
      const newest = await EventCacheService.load(group, event.value.id)
      if (newest) show(findHeld() ?? EventCacheService.initEventComplete(newest))
      else closeModal()
      return Boolean(newest)
    } catch (error) {
      reportFailure(error, 'EventShowController: Error refreshing the event')
      return true
    }
  }

  appEvents.use('events:refreshed', () => {
    const held = findHeld()
    if (held) return show(held)
    if (isHeld) void refresh()
    isHeld = false // each answer sends this event again
  })
  // The event is loaded once more, since a list can be older than what others have done to it.
  void refresh().then((isThere) => isThere || EventCacheService.tellEventIsGone())

  const askForMembers = newestOnly(async () => {
    const present = await GroupCacheService.loadAllGroupMembers(groupWrapper)
    return event.value.archived ? [...present, ...(await loadLeavers(event.value, present))] : present
  })
  async function loadMembers() {
    areMembersMissing.value = false
    try {
      members.value = (await askForMembers()) ?? members.value
    } catch (error) {
      areMembersMissing.value = true
      reportFailure(error, 'GroupCacheService: Error loading user visibility')
    }
  }
  watch([() => groupWrapper.group.lastModified, () => event.value.archived], loadMembers, { immediate: true })
  // Loads the group as well: only members count, and outside of a group nothing tells that somebody has left it.
  void GroupCacheService.getOrLoadGroupWrapper(group.id, true).catch(() => undefined) // it has logged that
  // The documents are loaded at once: whoever looks for one doesn't wait until the delayed refresh finds it.
  watch(wrapper, (shown) => void EventCacheService.refreshDocumentInfos(shown), { immediate: true })
  const seen = () => BadgeCacheService.resetBadgeGroupEventBadgeForOneEvent(group.id, event.value.id)
  // The event counts as seen, unless a tapped notification has opened it behind the screen lock.
  if (!ZvUpdateService.isPaused()) seen()
  // What others change while it is open is seen as well: at once, or when its user is back.
  const hasNews = () => isNewsOf(event.value.id, groupWrapper.badges)
  const seeNews = () => void (hasNews() && !ZvUpdateService.isPaused() && seen())
  watch(hasNews, seeNews)
  useResumeWhileShown(`event/${event.value.id}`, () => {
    seeNews()
    if (!members.value) void loadMembers() // there was no line when the event was opened
  })
  void ZvUpdateService.callWithDelayAndLowPrio('event_show_refresh_documents', DOCUMENTS_AFTER, () =>
    EventCacheService.refreshDocumentInfos(wrapper.value),
  )

  const isPoll = computed(() => event.value.state === 'VOTE')
  const isOwner = computed(() => Boolean(groupWrapper.isCurrentUserGroupOwner))
  const voterIds = computed(() => new Set(event.value.usersAlreadyVoted))
  const hasVoted = ({ userId }: VisibleUser) => voterIds.value.has(userId)
  /** Whether others can still answer the event. */
  const isOpen = computed(() => event.value.published && !event.value.canceled && !event.value.archived)

  async function follow(dialog: Promise<EventWrapper | null>) {
    const changed = await openDialog(dialog)
    if (changed) wrapper.value = changed
  }
  const shown = () => ({ group: groupWrapper.group, eventWrapper: wrapper.value })
  const showVoteEvent = (isFinalizeEventMode: boolean) =>
    follow(ZvModalService.showVoteEvent({ ...shown(), isFinalizeEventMode }))

  const hasJustAnswered = ref(false)

  return {
    wrapper,
    event,
    members,
    areMembersMissing,
    isPoll,
    isOwner,
    isOpen,
    mayEdit: computed(() => !event.value.archived && mayMakeEvents(groupWrapper)),
    participants: computed(() => members.value && EventService.getParticipants(wrapper.value, members.value)),
    voters: computed(() => members.value?.filter(hasVoted) ?? []),
    /** How many people can vote, now or once they have registered, or have done so. */
    electorateCount: computed(
      () => members.value?.filter((member) => isCounted(member.smallProfile) || hasVoted(member)).length,
    ),
    ticket: computed(() => {
      const { id, options, canceled, userParticipation } = event.value
      return options?.generateTicket && !canceled && userParticipation?.participationState === 'JOIN'
        ? TicketService.codeOf(id, UserService.getUserId() ?? '')
        : undefined
    }),
    mayScan: computed(
      () =>
        TicketService.canScan() &&
        event.value.options?.generateTicket &&
        isOwner.value &&
        !isPoll.value &&
        isOpen.value,
    ),
    scanQrCode: () => TicketService.scanQrCodeAndCheckIn(group, event.value.id),
    reloadDocument: () => EventCacheService.refreshDocumentInfos(wrapper.value),

    showEditEvent() {
      const parameters = { groupWrapper, eventWrapper: wrapper.value }
      const dialog = isPoll.value
        ? ZvModalService.showEditEventPoll(parameters)
        : ZvModalService.showEditEventFinalized(parameters)
      return openDialog(dialog)
    },
    showEventParticipantsModal() {
      const parameters = { ...shown(), members: members.value ?? [] }
      return openDialog(ZvModalService.showEventParticipants(parameters))
    },
    hasJustAnswered,
    /** Guests and a comment can follow. */
    answer(participationState: ParticipationState) {
      hasJustAnswered.value = true
      const { id, userParticipation } = event.value
      const refused = unsentAnswers.find(id)?.participation
      return answerSaver(shown())({ additionalParticipants: 0, ...userParticipation, ...refused, participationState })
    },
    showEventSetParticipationModal(adds?: SetParticipationParameters['adds']) {
      hasJustAnswered.value = false
      return follow(ZvModalService.showEventSetParticipation({ ...shown(), adds }))
    },
    showVoteEvent: () => showVoteEvent(false),
    showFinalizeEvent: () => showVoteEvent(true),
  }
}
export type EventShow = ReturnType<typeof useEventShowController>
