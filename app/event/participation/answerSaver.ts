import { h } from 'vue'
import type { Group } from '@/group/Group'
import { Config } from '@/shell/config'
import { t } from '@/shell/languages/texts'
import { deviceCalendar } from '@/ui/date-choice/deviceCalendar'
import { reportFailure } from '@/ui/modal/reportFailure'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { answerSending, EventChanged, termsOf } from '../data/answerSending'
import { priceOf, showAmount } from '../data/currencies'
import type { EventRecord, EventWrapper, UserParticipation } from '../data/Event'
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

/** Whether people find what they join in the device's calendar, unless they say otherwise. */
export const savesToCalendar = () => Boolean(deviceCalendar.service) && !Config.IsBuildTargetBrowser

interface SaverOptions {
  group: Group
  eventWrapper: EventWrapper
  /** Shows that the answer is on its way. */
  waiting?<T>(work: () => Promise<T>): Promise<T>
  /** The event takes no more answers. */
  refused?(): void
}

/** Saves the user's answers to the event as it is now. Without a result the user has been told why, and decides anew. */
export function answerSaver({ group, eventWrapper, waiting = (work) => work(), refused }: SaverOptions) {
  const { event } = eventWrapper
  const before = event.userParticipation?.participationState
  let seen = event

  /** An event that takes no more answers is left, else the answer stays for another attempt. */
  async function tell(error: unknown) {
    const refusal = await findRefusal(group, event.id, error)
    if (refusal) {
      await ZvPopupService.alert(...refusal)
      return refused?.()
    }
    const text = 'save_participation_error'
    reportFailure(error, 'EventSetParticipationController: Error saving an answer', {
      tell: [`events.participation.body.${text}`, `events.participation.title.${text}`],
    })
  }

  return async (answer: Omit<UserParticipation, 'userId'>, toCalendar = savesToCalendar()) => {
    const { participationState, personalNote = '', additionalParticipants } = answer
    const isNew = participationState === 'JOIN' && before !== 'JOIN'
    if (isNew && seen.options.payable && !(await confirmPrice(seen))) return undefined
    const participation = { participationState, personalNote, additionalParticipants }
    try {
      const send = () => answerSending.send(group.id, event.id, { seen: termsOf(seen), participation })
      const saved = await waiting(send)
      if (saved && termsOf(saved.event) !== termsOf(seen)) await tellChange(saved.event) // changed in this very moment
      if (isNew && toCalendar) void saveEventToCalendar(saved ?? eventWrapper, false)
      return saved ?? eventWrapper
    } catch (error) {
      if (error instanceof EventChanged) await tellChange((seen = error.now))
      else await tell(error)
      return undefined
    }
  }
}
