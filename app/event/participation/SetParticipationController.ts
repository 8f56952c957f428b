/*
 * Prepares the user's answer for editing and saves it through answerSaver. The stored answer
 * becomes a record, useWorkingCopy makes the editable copy from it, and an unsent answer that has
 * failed is laid over that copy. On save, finish runs the inner save function, which yields
 * nothing when the answer wasn't saved and the user has to decide again.
 */
import { computed, ref, watch } from 'vue'
import { t } from '@/shell/languages/texts'
import { UserService } from '@/shell/session/UserService'
import { deviceCalendar } from '@/ui/date-choice/deviceCalendar'
import type { CloseModal } from '@/ui/modal/ModalPresenterService'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { withSpinner } from '@/ui/modal/withSpinner'
import { useWorkingCopy } from '@/ui/modal/useWorkingCopy'
import type { EventWrapper, UserParticipation } from '../data/Event'
import { unsentAnswers } from '../data/unsentAnswers'
import type { SetParticipationParameters } from '../dialogs'
import { answerSaver, savesToCalendar } from './answerSaver'

/** The user's own answer as it is edited. */
export function useSetParticipationController(
  { group, eventWrapper, adds }: SetParticipationParameters,
  closeModal: CloseModal<EventWrapper>,
) {
  const { event } = eventWrapper
  const before = event.userParticipation
  // A guest is added only where none is counted yet: with adds as 'guest', 0 or a missing number
  // becomes 1, while 2 stays 2.
  const record: UserParticipation = {
    userId: UserService.getUserId() ?? '',
    participationState: before?.participationState,
    personalNote: before?.personalNote ?? '',
    additionalParticipants: before?.additionalParticipants || Number(adds === 'guest'),
  }

  const saveAnswer = answerSaver({
    group,
    eventWrapper,
    waiting: (work) => withSpinner(work, t('common.notification.save_progress')),
    // The arrow function matters: close is declared further down and can't be read yet at this
    // point.
    refused: () => close(),
  })
  async function save(answer: UserParticipation) {
    const saved = await saveAnswer(answer, saveToCalendar.value)
    // An answer that is still listed as unsent gets no success message, although saved has a
    // value.
    if (saved && !unsentAnswers.find(event.id)) NotificationFactory.success(t('common.notification.save_success'))
    return saved
  }

  const { copy, cancel, close, finish } = useWorkingCopy({
    name: 'EventSetParticipationController',
    record,
    closeModal,
    keep: {
      name: `eventAnswer/${event.id}`,
      fields: ['participationState', 'personalNote', 'additionalParticipants'],
    },
  })
  const unsent = unsentAnswers.find(event.id)
  // Without a failed answer this assigns undefined or false, which changes nothing.
  Object.assign(copy, unsent?.hasFailed && unsent.participation)
  const declines = (answer = copy) => answer.participationState === 'DECLINE'
  /** What was said about coming is no reason to stay away, nor the other way round. */
  watch(
    () => declines() === declines(record),
    (isAsBefore) => {
      // The note is swapped only if it is still what the last switch left; anything typed since
      // stays.
      if (copy.personalNote === (isAsBefore ? '' : record.personalNote))
        copy.personalNote = isAsBefore ? record.personalNote : ''
    },
  )
  const saveToCalendar = ref(savesToCalendar())
  const offersCalendar = computed(
    () =>
      Boolean(deviceCalendar.service) &&
      !eventWrapper.calendarEntryId &&
      copy.participationState === 'JOIN' &&
      before?.participationState !== 'JOIN',
  )
  return { copy, offersCalendar, saveToCalendar, cancel, save: () => finish(save) }
}
