import { computed, onScopeDispose, ref, shallowRef } from 'vue'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import type { Group } from '@/group/Group'
import { t, type PopupUnder } from '@/shell/languages/texts'
import { rolesOf, type Id } from '@/shell/records'
import { UserService } from '@/shell/session/UserService'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import type { CloseModal } from '@/ui/modal/ModalPresenterService'
import { reportFailure } from '@/ui/modal/reportFailure'
import { NOTHING_WRITTEN, tellIfImpossible } from '@/ui/modal/tellIfImpossible'
import { withProgress } from '@/ui/modal/withSpinner'
import { ZvActionSheetService } from '@/ui/modal/ZvActionSheetService'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { UserCacheService } from '@/user/data/UserCacheService'
import { canSignIn } from '@/user/data/smallProfile'
import type { VisibleUser } from '@/user/data/userDirectory'
import { openProfile } from '@/user/openProfile'
import { answerSending, choicesIn, EventChanged } from '../data/answerSending'
import type { Event, EventWrapper } from '../data/Event'
import { EventCacheService } from '../data/EventCacheService'
import { EventService } from '../data/EventService'
import { unsentAnswers } from '../data/unsentAnswers'
import { askAndNotify } from '../edit/askAndNotify'
import { confirmPast } from '../edit/confirmPast'
import { useNotice } from '../edit/useNotice'
import { keepVotes } from './keepVotes'
import { askForNews, findMovedDates, hasOtherOptions, type PollNews } from './pollNews'
import { useBallot } from './useBallot'
import { useVoteCalendar } from './useVoteCalendar'
import { nameOf, optionsOf, type VoteOption } from './votes'

export interface VoteParameters {
  group: Group
  eventWrapper: EventWrapper
  /** The dialog closes the poll in place of voting. */
  isFinalizeEventMode: boolean
}
export type Tab = 'DATES' | 'LOCATIONS'

/** In milliseconds: nobody waits longer for the others. */
const PATIENCE = 3000

const sortedBy = ({ smallProfile }: VisibleUser) => (smallProfile.userDisplayName ?? '').toLowerCase()

export function useEventVoteAndFinalizeController(
  { group, eventWrapper, isFinalizeEventMode }: VoteParameters,
  closeModal: CloseModal<EventWrapper>,
) {
  /** The poll as it was when the dialog opened: options that come and go would move away under the finger. */
  const event = shallowRef(eventWrapper.event)
  const myId = UserService.getUserId() ?? ''
  const tab = ref<Tab>('DATES')
  /** Everybody in the group, once that is known: the poll can still have votes of people who have left it. */
  const present = shallowRef<Set<Id>>()
  const counts = (userId: Id) => userId === myId || (present.value?.has(userId) ?? true)
  const dates = useBallot(() => optionsOf(event.value.possibleEventDates, counts), myId)
  const locations = useBallot(() => optionsOf(event.value.possibleLocations, counts), myId)
  const calendar = useVoteCalendar(() => dates.options)
  /** When the time ends later, what was chosen stays until its user closes the dialog: they can ask for more. */
  const isOver = !isFinalizeEventMode && EventService.isVoteOver(eventWrapper.event)
  const mode = computed(() => {
    if (event.value.archived || isOver) return 'read'
    return isFinalizeEventMode ? 'select' : 'vote'
  })

  const onlyLocation = locations.options.length === 1 ? locations.options[0]!.id : undefined
  if (onlyLocation && mode.value !== 'read') {
    locations.choices[onlyLocation] ??= true
    if (isFinalizeEventMode) locations.selectedId = onlyLocation
  }
  if (mode.value === 'vote') {
    keepVotes(event.value.id, { dates, locations })
    for (const ballot of [dates, locations]) ballot.change(unsentAnswers.find(event.value.id)?.votes)
  }

  const members = shallowRef<{ me: VisibleUser; others: VisibleUser[] }>()

  async function loadMembers() {
    try {
      const [{ smallProfile }, users] = await Promise.all([
        UserCacheService.getCurrentUser(),
        UserCacheService.loadUserVisibility(...rolesOf(group)),
      ])
      const { options, usersAlreadyVoted } = event.value
      const isShown = ({ userId }: VisibleUser) =>
        userId !== myId && (!options.hideParticipationStateNotHavingReplied || usersAlreadyVoted.includes(userId))
      /** Whoever can't sign in to vote stands behind those for whose votes a poll waits. */
      const cannotVote = ({ userId, smallProfile }: VisibleUser) =>
        Number(!canSignIn(smallProfile) && !usersAlreadyVoted.includes(userId))
      const others = users
        .filter(isShown)
        .toSorted((a, b) => cannotVote(a) - cannotVote(b) || sortedBy(a).localeCompare(sortedBy(b)))
      for (const ballot of [dates, locations]) ballot.showOthersIfFew(users.length)
      present.value = new Set(users.map(({ userId }) => userId))
      members.value = { me: { userId: myId, smallProfile }, others }
    } catch (error) {
      const isNeeded = mode.value !== 'vote'
      reportFailure(error, 'EventVoteAndFinalizeController: Error loading user visibility', { tell: isNeeded })
      if (isNeeded) closeModal()
      else void showAlone()
    }
  }

  /** People vote also where the line doesn't bring the others, who follow. */
  const showAlone = () =>
    UserCacheService.getCurrentUser().then(
      ({ smallProfile }) => void (members.value ??= { me: { userId: myId, smallProfile }, others: [] }),
      () => undefined, // has been logged
    )
  const timer = setTimeout(() => mode.value === 'vote' && void showAlone(), PATIENCE)
  const onReturn = `vote/${event.value.id}`
  ZvUpdateService.onResumeOrOnline(onReturn, () => present.value || loadMembers(), true)
  onScopeDispose(() => {
    clearTimeout(timer)
    ZvUpdateService.removeResumeOrOnline(onReturn)
  })
  void loadMembers()

  function voteFor(option: VoteOption) {
    if (option.date) calendar?.show(option)
    if (mode.value === 'vote') (option.date ? dates : locations).toggle(option.id)
  }

  /** Says that a vote is missing, and leads there. */
  async function ask(key: PopupUnder<'events.vote.popup'>, missing: Tab) {
    await ZvPopupService.alert(t(`events.vote.popup.title.${key}`), t(`events.vote.popup.body.${key}`))
    tab.value = missing
  }

  /** Tells what others have done to the poll. What the user has chosen stays, as long as there is a choice. */
  async function tell(news: PollNews, now?: Event) {
    await ZvPopupService.alert(t(`events.vote.popup.title.${news}`), t(`events.vote.popup.body.${news}`))
    if (now && (news === 'options_changed' || news === 'time_is_over')) {
      dates.forget(findMovedDates(event.value, now))
      event.value = now
    } else closeModal(now && EventCacheService.getEventWrapper(group.id, now.id))
  }

  const mayStillClose = async () =>
    (await GroupCacheService.getOrLoadGroupWrapper(group.id, true))?.isCurrentUserGroupOwner

  async function save(what: 'save_vote' | 'close_poll', request: () => Promise<EventWrapper | undefined>) {
    try {
      closeModal(await withProgress('save', request))
    } catch (error) {
      // An option that the user hasn't seen would get a no, and a moved date a yes.
      if (error instanceof EventChanged) return tell('options_changed', error.now)
      const found = await askForNews(group, event.value, error)
      if (found && !(isFinalizeEventMode && found.news === 'time_is_over')) return tell(found.news, found.now)
      if (isFinalizeEventMode && (await tellIfImpossible(error, mayStillClose, NOTHING_WRITTEN))) return
      reportFailure(error, `EventVoteAndFinalizeController: Error at "${what}"`, {
        tell: [`events.vote.popup.body.${what}_error`, `events.vote.popup.title.${what}_error`],
      })
    }
  }

  let isAdvised = false
  async function vote() {
    if (!dates.hasChoices && !locations.hasChoices) return closeModal()
    const needsLocations = locations.options.length > 0 && !locations.hasChoices
    if (!isAdvised && (!dates.hasChoices || needsLocations)) {
      isAdvised = true
      return dates.hasChoices ? ask('vote_also_for_locations', 'LOCATIONS') : ask('vote_also_for_dates', 'DATES')
    }
    const votes = { ...dates.getChanges(), ...locations.getChanges() }
    await save('save_vote', () => answerSending.send(group.id, event.value.id, { seen: choicesIn(event.value), votes }))
  }

  /** A tick looks like a vote already: whoever leaves it unsaved is asked. */
  function leave() {
    if (dates.isTapped() || locations.isTapped()) ZvActionSheetService.showConfirmCancelActionSheet(() => closeModal())
    else closeModal()
  }

  const written = useNotice(() => `${event.value.id}/choice`)
  async function finalize() {
    const [dateId, locationId] = [dates.selectedId, locations.selectedId]
    if (!dateId) return ask('select_dates_also', 'DATES')
    if (!locationId && locations.options.length) return ask('select_locations_also', 'LOCATIONS')
    const chosen = event.value.possibleEventDates.filter(({ id }) => id === dateId)
    if (!(await confirmPast({ ...event.value, possibleEventDates: chosen }))) return
    // A slip on the other tab is out of sight, and everybody would hear of it.
    const chosenOptions = [dates, locations].flatMap(({ options, selectedId }) =>
      options.filter(({ id }) => id === selectedId),
    )
    const notice = await askAndNotify(
      t('events.vote.popup.title.confirm_close_poll'),
      t('events.vote.popup.body.confirm_close_poll', { choice: chosenOptions.map(nameOf).join(', ') }),
      t('events.button.finalize_event_poll'),
      written,
    )
    if (!notice) return
    await save('close_poll', async () => {
      const now = await EventCacheService.load(group, event.value.id)
      if (now && hasOtherOptions(event.value, now)) throw new EventChanged(now)
      return EventCacheService.finalize(group, event.value.id, dateId, locationId, { message: '', ...notice })
    })
  }

  return {
    event,
    tab,
    dates,
    locations,
    calendar,
    mode,
    members,
    voteFor,
    vote,
    finalize,
    leave,
    openUserProfileModal: (userId: Id) => void openProfile(userId),
  }
}
