/*
 * Runs the check-in loop of `TicketService` with a scripted scanner, a scripted server answer and
 * a popup that only records. Each test lines up what `qrScanner.scan` gives, lets
 * `scanQrCodeAndCheckIn` run until it returns, and then compares the texts gathered in `told` or
 * the calls that were made. `told` is shared by the tests, so it is emptied before each one, and
 * the language is set to English because the expected texts are.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { qrScanner } from '@/device/qrScanner'
import { FailedResponse } from '@/shell/http/FailedResponse'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { ShownText, type PopupText } from '@/ui/modal/markupText'
import { mount } from '@vue/test-utils'
import { Quasar } from 'quasar'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { UserService } from '@/shell/session/UserService'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { EventCacheService } from '../data/EventCacheService'
import { EventDataService } from '../data/EventDataService'
import type { CheckInResult, Event } from '../data/Event'
import { TicketService } from './TicketService'

const told: string[] = []
/**
 * The alias holds markup on purpose: the tests expect the tags in the text that is read back,
 * which shows that a name is displayed as it was typed and not rendered.
 */
const guest = (state: CheckInResult['state'], more = {}): CheckInResult => ({ state, userAlias: '<b>Tom</b>', ...more })

/**
 * Titles and bodies may be render functions, so they are mounted to get their text. Label and
 * value come out without a space between them, as in "Additional participants :2".
 */
const read = (text: PopupText) => mount(ShownText, { props: { text }, global: { plugins: [Quasar] } }).text()

beforeEach(async () => {
  await ZvLanguageService.setLanguage('en')
  told.length = 0
  vi.spyOn(ZvPopupService, 'alert').mockImplementation((title, body) => {
    told.push(`${read(title)} | ${read(body)}`)
    // Answers at once, so the loop goes straight on to the next scan.
    return Promise.resolve(true) as ReturnType<typeof ZvPopupService.alert>
  })
})
afterEach(() => void vi.restoreAllMocks())

it('checks in one guest after another until the scanner is left', async () => {
  const ticket = TicketService.codeOf('e4', 'u4')
  // The closing `undefined` is the user leaving the scanner; without it the loop would go on.
  // Seven codes before it give seven popups.
  const scans = [ticket, ticket, 'e3_u4', 'e4', 'e4_u4_x', 'e4_u9', 'e4_u9', undefined]
  vi.spyOn(qrScanner, 'scan').mockImplementation(async () => scans.shift())
  const checkIn = vi
    .spyOn(EventDataService, 'checkIn')
    .mockResolvedValueOnce(guest('OK', { additionalParticipants: 2, personalNote: 'Late' }))
    .mockResolvedValueOnce(guest('USER_HAS_ALREADY_CHECKED_IN'))
    .mockResolvedValueOnce(guest('USER_NOT_VALID'))
    .mockRejectedValueOnce(new FailedResponse(404, { method: 'PUT', url: '', headers: {} }))
  await TicketService.scanQrCodeAndCheckIn({ id: 'g1' }, 'e4')
  expect(told).toEqual([
    'Successfully checked in | Name :<b>Tom</b>Additional participants :2Comment :Late',
    'Already checked in | Name :<b>Tom</b>Additional participants :0Comment :-',
    expect.stringContaining('Wrong event'),
    expect.stringContaining('Ticket not valid'),
    expect.stringContaining('Ticket not valid'),
    expect.stringContaining('Person not a group member'),
    expect.stringContaining('Event not found'),
  ])
  // Only four of the seven codes reach the server: "e3_u4", "e4" and "e4_u4_x" are refused
  // beforehand.
  expect(checkIn.mock.calls.map(([, , userId]) => userId)).toEqual(['u4', 'u4', 'u9', 'u9'])
})

it('ends with a message when the scanner or the server fails', async () => {
  const unexpected = vi.spyOn(NotificationFactory, 'unexpectedError').mockReturnValue()
  vi.spyOn(qrScanner, 'scan').mockRejectedValue(new Error('No camera'))
  await TicketService.scanQrCodeAndCheckIn({ id: 'g1' }, 'e4')
  expect([unexpected.mock.calls.length, told.length]).toEqual([1, 0])
})

it('says that the event is over to whoever still checks in guests', async () => {
  vi.spyOn(qrScanner, 'scan').mockResolvedValue(TicketService.codeOf('e4', 'u4'))
  // The scanner would give the same code forever here, so the test ends only because a 400 leaves
  // the loop.
  vi.spyOn(EventDataService, 'checkIn').mockRejectedValue(
    new FailedResponse(400, { method: 'PUT', url: '', headers: {} }),
  )
  vi.spyOn(EventCacheService, 'load').mockResolvedValue({ archived: true } as Event)
  await TicketService.scanQrCodeAndCheckIn({ id: 'g1' }, 'e4')
  expect(told).toEqual([expect.stringContaining('lies in the past')])
})

it('opens no camera over the sign-in when the session has ended', async () => {
  // A second scan would give nothing and end the loop, so a missing look at the session shows up
  // as a second call and not as an endless test.
  const scan = vi.spyOn(qrScanner, 'scan').mockResolvedValueOnce('e3_u4').mockResolvedValue(undefined)
  vi.mocked(ZvPopupService.alert).mockImplementation(() => {
    vi.spyOn(UserService, 'getSession').mockReturnValue(-1)
    return Promise.resolve(true) as ReturnType<typeof ZvPopupService.alert>
  })
  await TicketService.scanQrCodeAndCheckIn({ id: 'g1' }, 'e4')
  expect(scan).toHaveBeenCalledOnce()
})
