import { computed, h, ref } from 'vue'
import { Config } from '@/shell/config'
import { t } from '@/shell/languages/texts'
import { UserService } from '@/shell/session/UserService'
import { deviceCalendar } from '@/ui/date-choice/deviceCalendar'
import type { CloseModal } from '@/ui/modal/ModalPresenterService'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { reportFailure } from '@/ui/modal/reportFailure'
import { withSpinner } from '@/ui/modal/withSpinner'
import { useWorkingCopy } from '@/ui/modal/useWorkingCopy'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { priceOf, showAmount } from '../data/currencies'
import { answerSending, EventChanged, termsOf } from '../data/answerSending'
import type { EventRecord, EventWrapper, UserParticipation } from '../data/Event'
import { unsentAnswers } from '../data/unsentAnswers'
import type { SetParticipationParameters } from '../dialogs'
import EventDate from '../EventDate.vue'
import { saveEventToCalendar } from '../saveToCalendar'
import { findRefusal } from './findRefusal'

const priceText = ({ price }: EventRecord) => {
  if (price?.amount === undefined) return t('events.popup.template.payable_event_without_amount')
  return t('events.popup.template.payable_event_with_amount', {
    amount: showAmount(price.amount),
    currency: price.currency,
  })
}

/** Whoever is to pay is asked before. */
const confirmPrice = (event: EventRecord) =>
  ZvPopupService.confirm(
    t('events.popup.title.confirm_binding_registration'),
    priceText(event),
    t('events.button.confirm_binding_registration'),
    { cssClass: 'book-event-confirm-popup' },
  )

/** Shows when and where the event takes place now, and for how much. */
function tellChange(event: EventRecord) {
  const { selectedDate: start, selectedEnd: end, selectedLocation } = event
  const price = priceOf(event)
  return ZvPopupService.alert(t('events.participation.title.event_changed'), () => [
    h('p', [h(EventDate, { type: 'details', start, end })]),
    selectedLocation && h('p', selectedLocation),
    price && h('p', price),
    h('p', t('events.participation.body.event_changed')),
  ])
}

/** The user's own answer as it is edited. */
export function useSetParticipationController(
  { group, eventWrapper, answer }: SetParticipationParameters,
  closeModal: CloseModal<EventWrapper>,
) {
  const { event } = eventWrapper
  const before = event.userParticipation
  let seen = event
  const record: UserParticipation = {
    userId: UserService.getUserId() ?? '',
    participationState: answer ?? before?.participationState,
    personalNote: before?.personalNote ?? '',
    additionalParticipants: before?.additionalParticipants ?? 0,
  }

  async function save({ participationState, personalNote = '', additionalParticipants }: UserParticipation) {
    const isNew = joinsAnew.value
    if (isNew && seen.options.payable && !(await confirmPrice(seen))) return undefined
    const participation = { participationState, personalNote, additionalParticipants }
    const send = () => answerSending.send(group.id, event.id, { seen: termsOf(seen), participation })
    try {
      const saved = await withSpinner(send, t('common.notification.save_progress'))
      if (saved && termsOf(saved.event) !== termsOf(seen)) await tellChange(saved.event) // changed in this very moment
      if (saved) NotificationFactory.success(t('common.notification.save_success'))
      if (isNew && saveToCalendar.value) void saveEventToCalendar(saved ?? eventWrapper, false)
      return saved ?? eventWrapper
    } catch (error) {
      if (error instanceof EventChanged) {
        seen = error.now
        await tellChange(seen)
        return undefined
      }
      await tell(error)
      return undefined
    }
  }

  /**
   * Tells why the answer wasn't saved. An event that takes no more of them closes the dialog, else the answer stays for
   * another attempt.
   */
  async function tell(error: unknown) {
    const refusal = await findRefusal(group, event.id, error)
    if (refusal) {
      await ZvPopupService.alert(...refusal)
      return void close()
    }
    const text = 'save_participation_error'
    reportFailure(error, 'EventSetParticipationController: Error saving an answer', {
      tell: [`events.participation.body.${text}`, `events.participation.title.${text}`],
    })
  }

  const unsaved = unsentAnswers.find(event.id)?.participation
  const { copy, cancel, close, finish } = useWorkingCopy({
    name: 'EventSetParticipationController',
    record,
    closeModal,
    keep: {
      name: `eventAnswer/${event.id}`,
      fields: ['participationState', 'personalNote', 'additionalParticipants'],
    },
  })
  Object.assign(copy, unsaved, answer && { participationState: answer })
  const joinsAnew = computed(() => copy.participationState === 'JOIN' && before?.participationState !== 'JOIN')
  const hasCalendar = Boolean(deviceCalendar.service)
  const saveToCalendar = ref(hasCalendar && !Config.IsBuildTargetBrowser)
  const offersCalendar = computed(() => hasCalendar && !eventWrapper.calendarEntryId && joinsAnew.value)
  return { copy, offersCalendar, saveToCalendar, cancel, save: () => finish(save) }
}
