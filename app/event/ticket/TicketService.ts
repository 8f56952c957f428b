/*
 * Checks in guests by the codes on their tickets and tells the result of each in a popup.
 * `scanQrCodeAndCheckIn` repeats three steps: `scan` reads a code and asks the server, `judge`
 * turns the state in the answer into an `Outcome`, and `tell` shows it before the camera opens
 * again. A refusal that concerns one ticket is an `Outcome` too and keeps the loop going. Whatever
 * is thrown ends the loop and is handled once, in its catch.
 */
import { h } from 'vue'
import { qrScanner } from '@/device/qrScanner'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { t, type KeyUnder, type PopupUnder, type TextKey } from '@/shell/languages/texts'
import type { Id } from '@/shell/records'
import { watchSession } from '@/shell/session/sameSession'
import FactList from '@/ui/blocks/FactList.vue'
import FactRow from '@/ui/blocks/FactRow.vue'
import { reportFailure } from '@/ui/modal/reportFailure'
import { tellNoAccess } from '@/ui/modal/tellNoAccess'
import { withSpinner } from '@/ui/modal/withSpinner'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import type { CheckInResult } from '../data/Event'
import { EventDataService } from '../data/EventDataService'
import { findRefusal } from '../participation/findRefusal'
import TicketTitle from './TicketTitle.vue'

/** The text in a ticket's code. Its form is fixed: printed tickets and the server know it. */
const codeOf = (eventId: Id, userId: Id) => `${eventId}_${userId}`

interface Outcome {
  kind: 'positive' | 'neutral' | 'negative'
  /** The end of the keys of title and text. */
  name: KeyUnder<'events.ticket.popup.title'>
  /** Who has come, in place of a text. */
  person?: CheckInResult
}

/**
 * A refusal has no person, so `tell` looks up a body as well as a title under this name.
 */
const refused = (name: PopupUnder<'events.ticket.popup'>): Outcome => ({ kind: 'negative', name })

function judge(person: CheckInResult): Outcome {
  switch (person.state) {
    case 'OK':
      return { kind: 'positive', name: 'check_in_successful', person }
    case 'USER_HAS_ALREADY_CHECKED_IN':
      return { kind: 'neutral', name: 'check_in_done_already', person }
    case 'USER_DOES_NOT_PARTICIPATE_ON_EVENT':
      return refused('person_not_registered_for_event')
    case 'USER_NOT_VALID':
      return refused('person_no_group_member')
    default:
      // A state that is not known here must not pass for a check-in: the error ends the scanning.
      throw new Error(`Unknown check in result state: ${String(person.state)}`)
  }
}

/** Scans one ticket. Gives nothing when the user has had enough. */
async function scan(group: { id: Id }, eventId: Id): Promise<Outcome | undefined> {
  const code = await qrScanner.scan()
  if (code === undefined) return undefined
  const [scannedId, userId, ...rest] = code.split('_')
  // "e4_u4" gives exactly two parts. "e4" lacks the user and "e4_u4_x" leaves a rest, so both are
  // refused without a request. An id must therefore never contain an underscore.
  if (!scannedId || !userId || rest.length) return refused('ticket_not_valid')
  // The request is sent for the event of the dialog, not for the scanned one: without this
  // comparison, a ticket for another event would be checked in here.
  if (scannedId !== eventId) return refused('wrong_event')
  try {
    return judge(await EventDataService.checkIn(group.id, eventId, userId))
  } catch (error) {
    if (ServerErrorService.notFound(error)) return refused('event_not_found')
    throw error
  }
}

/**
 * The values are passed to `h` as children, so markup in a name or note is shown as plain text. An
 * empty note becomes "-" just like a missing one.
 */
function factsOf({ userAlias, additionalParticipants = 0, personalNote }: CheckInResult) {
  const row = (name: KeyUnder<'events.ticket.popup.label'>, value: string | number) =>
    h(FactRow, { label: t(`events.ticket.popup.label.${name}`) }, () => h('strong', value))
  return h(FactList, () => [
    row('person_name', userAlias),
    row('addtl_participants', additionalParticipants),
    row('comment', personalNote || '-'),
  ])
}

const tell = ({ kind, name, person }: Outcome) =>
  ZvPopupService.alert(
    () => h(TicketTitle, { kind, text: t(`events.ticket.popup.title.${name}`) }),
    person ? () => factsOf(person) : t(`events.ticket.popup.body.${name}` as TextKey),
  )

/** Checks in one guest after another, until the user leaves the scanner or is signed out. */
async function scanQrCodeAndCheckIn(group: { id: Id }, eventId: Id) {
  // Has to start before the first scan, so that a session that ends while a popup is open is
  // noticed before the camera opens again.
  const isOver = watchSession()
  try {
    while (!isOver()) {
      const outcome = await withSpinner(() => scan(group, eventId))
      if (!outcome) return
      await tell(outcome)
    }
  } catch (error) {
    // A denied camera comes first, then a reason that `findRefusal` knows, and only what is left
    // is reported as a failure.
    if ((error as { code?: string }).code === 'PERMISSION_DENIED') return tellNoAccess('camera')
    const refusal = await findRefusal(group, eventId, error)
    if (refusal) return void ZvPopupService.alert(...refusal)
    reportFailure(error, 'TicketService: Error checking a ticket', { tell: true })
  }
}

export const TicketService = {
  codeOf,
  canScan: qrScanner.isAvailable,
  scanQrCodeAndCheckIn,
}
