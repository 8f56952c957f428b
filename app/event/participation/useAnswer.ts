/*
 * Lets users edit their own answer to an event in a working copy and sends it to the server. A new
 * "JOIN" has to be confirmed first, and the confirmation also carries the choice about the device
 * calendar. Saving gives the changed event wrapper on success and undefined after a "no" or an
 * error. After an error the server's refusal decides whether the dialog closes or the copy stays
 * for another attempt.
 */
import { h, reactive } from 'vue'
import { Config } from '@/shell/config'
import { t } from '@/shell/languages/texts'
import { UserService } from '@/shell/session/UserService'
import { deviceCalendar } from '@/ui/date-choice/deviceCalendar'
import type { Editor } from '@/ui/modal/editor'
import type { CloseModal } from '@/ui/modal/ModalPresenterService'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { reportFailure } from '@/ui/modal/reportFailure'
import { withSpinner } from '@/ui/modal/withSpinner'
import { useWorkingCopy } from '@/ui/modal/workingCopy'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import type { EventWrapper, UserParticipation } from '../data/Event'
import { EventCacheService } from '../data/EventCacheService'
import type { ParticipationParameters } from '../dialogs'
import { saveEventToCalendar } from '../saveToCalendar'
import { findRefusal } from './findRefusal'

/**
 * Only an undefined amount picks the text without one: a price of 0 is still shown as an amount.
 * An event that isn't payable gives an empty paragraph.
 */
const priceText = ({ options, price }: EventWrapper['event']) => {
  if (!options.payable) return ''
  const key = `events.popup.template.payable_event_with${price?.amount === undefined ? 'out' : ''}_amount`
  return t(key, { amount: price?.amount, currency: price?.currency })
}

/** Coming is binding: asks for it, and on devices whether the event shall stand in the calendar. Nothing after a "no". */
async function confirmJoining({ event, calendarEntryId }: EventWrapper) {
  // Ticked beforehand where a device calendar exists outside of the browser build. For an event
  // with a calendarEntryId the box isn't shown and this value stands, so the entry is written
  // again after saving.
  const choice = reactive({ saveToCalendar: Boolean(deviceCalendar.service) && !Config.IsBuildTargetBrowser })
  const body = () => [
    h('p', priceText(event)),
    deviceCalendar.service &&
      !calendarEntryId &&
      h('label', { class: 'zv-popup__tick' }, [
        h('input', {
          type: 'checkbox',
          checked: choice.saveToCalendar,
          onChange: ({ target }: Event) => void (choice.saveToCalendar = (target as HTMLInputElement).checked),
        }),
        t('events.popup.template.save_to_calendar'),
      ]),
  ]
  const isSure = await ZvPopupService.confirm(
    t('events.popup.title.confirm_binding_registration'),
    body,
    t('events.button.confirm_binding_registration'),
    { cssClass: 'book-event-confirm-popup' },
  )
  // The object is returned even when the box isn't ticked, so that the caller can tell a "yes"
  // without the calendar from a "no".
  return isSure ? choice : undefined
}

/** The user's own answer as it is edited. */
export function useAnswer({ group, eventWrapper }: ParticipationParameters, closeModal: CloseModal<EventWrapper>) {
  const { event } = eventWrapper
  // Read once when the dialog opens: the edited answer is compared with this state, not with one
  // that arrives later.
  const before = event.userParticipation
  const record: UserParticipation = {
    userId: UserService.getUserId() ?? '',
    participationState: before?.participationState,
    personalNote: before?.personalNote ?? '',
    additionalParticipants: before?.additionalParticipants ?? 0,
  }

  async function save({ participationState, personalNote = '', additionalParticipants }: UserParticipation) {
    // Going from DECLINE or no answer to JOIN asks for confirmation. Whoever had joined already
    // and just changes the note or the guests isn't asked again.
    const isNew = participationState === 'JOIN' && participationState !== before?.participationState
    const choice = isNew ? await confirmJoining(eventWrapper) : { saveToCalendar: false }
    if (!choice) return undefined
    const request = () =>
      EventCacheService.saveUserParticipation(group, event.id, participationState, personalNote, additionalParticipants)
    try {
      const saved = await withSpinner(request, t('common.notification.save_progress'))
      NotificationFactory.success(t('common.notification.save_success'))
      // Not awaited, since the answer is saved by now and the dialog needn't wait for the
      // calendar. The false is mayAsk.
      if (choice.saveToCalendar) void saveEventToCalendar(saved, false)
      return saved
    } catch (error) {
      await tell(error)
      return undefined
    }
  }

  /** An event that takes no more answers closes the dialog, else the answer stays for another attempt. */
  async function tell(error: unknown) {
    const refusal = await findRefusal(group, event.id, error)
    if (refusal) {
      // The reason is read before the dialog goes away, hence the await. The close function is
      // declared further down, which works because this runs only after the setup is done.
      await ZvPopupService.alert(...refusal)
      return void close()
    }
    const text = 'save_participation_error'
    reportFailure(error, 'EventSetParticipationController: Error saving an answer', {
      tell: [`events.participation.body.${text}`, `events.participation.title.${text}`],
    })
  }

  // The name holds the id of the event, so that answers kept for two events don't mix. The userId
  // isn't among the kept fields, as it comes from the session each time.
  const { copy, cancel, close, finish } = useWorkingCopy({
    name: 'EventSetParticipationController',
    record,
    closeModal,
    keep: {
      name: `eventAnswer/${event.id}`,
      fields: ['participationState', 'personalNote', 'additionalParticipants'],
    },
  })
  return { copy, cancel, save: () => finish(save) } satisfies Editor & { copy: UserParticipation }
}
