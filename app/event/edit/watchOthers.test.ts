// @vitest-environment node
import { useBackend } from '@/testing/useBackend'
import { flushPromises } from '@vue/test-utils'
import { expect, it, vi } from 'vitest'
import { effectScope, type VNode } from 'vue'
import { rootEvents } from '@/shell/events'
import { t } from '@/shell/languages/texts'
import { popups } from '@/ui/modal/popups'
import type { EditedEvent, Event } from '../data/Event'
import { EventCacheService } from '../data/EventCacheService'
import { EventDataService } from '../data/EventDataService'
import { newNotice } from './askAndNotify'
import { firstPeriod, newEvent } from './editedEvent'
import { watchOthers } from './watchOthers'
import * as ZvEditEventService from './ZvEditEventService'

const backend = useBackend(EventCacheService.start)

it('what was changed in a draft reaches nobody unasked when the draft has come out meanwhile', async () => {
  await backend.signInHere('lea')
  const group = { id: 'g1' }
  const event = { ...newEvent('g1', 'FINALIZED'), name: 'Party', ...firstPeriod() }
  const draft = await EventDataService.createEvent(event, 'g1')
  const scope = effectScope()
  // watchOthers registers its clean-up with onScopeDispose, so outside a component it needs a
  // scope of its own. Stopping that scope also closes a popup that is still open.
  const others = scope.run(() => watchOthers(group, draft, () => {}))!
  // This goes past the editor, whose copy still says that the event is a draft. Only loadNewest
  // can find out, and merge then takes published from the newest record.
  await EventDataService.publishEvent(draft.id, 'g1')

  const form = { ...draft, name: 'Party???' }
  const merging = { load: () => others.loadNewest(form), merge: others.merge }
  const save = () => ZvEditEventService.save(group, form, undefined, newNotice(), merging)
  let saving = save()
  let question = await vi.waitUntil(() => popups[0])
  // With a no, the typed name must not arrive: the server keeps "Party", published as it was.
  question.answer(false)
  await saving
  expect(await EventDataService.load('g1', draft.id)).toMatchObject({ name: 'Party', published: true })

  // Nor does it replace what somebody else saves while the question is open.
  saving = save()
  question = await vi.waitUntil(() => popups[0])
  // Both sides have now changed the name since the draft: "Party???" here, "Summer party" there.
  // The same field with different values is what loadNewest reports as news.
  await EventDataService.updateEvent({ ...draft, name: 'Summer party' }, 'g1')
  question.answer(true)
  // The question that was just answered may still be in the list, so the news is found as the
  // popup that isn't it.
  const news = await vi.waitUntil(() => popups.find((popup) => popup !== question))
  // Staying in the editor ends this save without sending; only a further save would overwrite the
  // other name.
  news.answer(false)
  await saving
  expect(await EventDataService.load('g1', draft.id)).toMatchObject({ name: 'Summer party' })
  scope.stop()
})

it('two who switch different options of an event both find theirs, and nobody is asked', async () => {
  await backend.signInHere('lea')
  const group = { id: 'g1' }
  const event = { ...newEvent('g1', 'FINALIZED'), name: 'Fair', ...firstPeriod() }
  const opened = await EventDataService.createEvent(event, 'g1')
  // Each record differs from the opened one in a single switch, while the whole set of options is
  // sent.
  const withOption = (name: string) => ({ ...opened, options: { ...opened.options, [name]: true } })
  const scope = effectScope()
  const others = scope.run(() => watchOthers(group, opened, () => {}))!
  await EventDataService.updateEvent(withOption('generateTicket'), 'g1')
  const own = withOption('participationStateMaybeAllowed')
  // Settings are compared one by one. The server has changed generateTicket, the user
  // participationStateMaybeAllowed; no name is in both sets, so there is nothing to ask.
  const newest = await others.loadNewest(own)
  expect(popups).toEqual([])
  const options = { generateTicket: true, participationStateMaybeAllowed: true }
  // Starting from the opened record, each side adds its own switch. Taking either set of options
  // as a whole would lose the other one.
  expect(others.merge(opened, own, newest as typeof opened)).toMatchObject({ options })
  scope.stop()
})

it('who moves an event or a date of a poll to another day is told that people have answered for the old one', async () => {
  await backend.signInHere('lea')
  const group = { id: 'g1' }
  /** What stands in the question before the event is saved. */
  async function ask(event: EditedEvent) {
    // Without load and merge nothing is compared with the server, so the first popup is the
    // question of the save itself.
    const saving = ZvEditEventService.save(group, event, undefined, newNotice(), {})
    const { body, answer } = await vi.waitUntil(() => popups[0])
    // The no keeps the stored event as it is, so the next call starts from the same state.
    answer(false)
    await saving
    // The body is a render function. The text of its first node holds the warning, or is empty
    // when there is none.
    return (body as () => VNode[])()[0]!.props!.text as string
  }
  const told = t('events.popup.body.other_day')
  const visit = (await EventCacheService.load(group, 'e3'))!
  const date = visit.selectedDate!
  // Another hour on the same day warns nobody; the same hour a year later does.
  expect(await ask({ ...visit, selectedDate: { ...date, hour: 7 } })).toBe('')
  expect(await ask({ ...visit, selectedDate: { ...date, year: date.year + 1 } })).toBe(told)
  const poll = (await EventCacheService.load(group, 'e1'))!
  const moved = poll.possibleEventDates.map((option) => ({ ...option, date: { ...option.date, year: date.year + 1 } }))
  // The untouched poll is asked about first, to show that the warning comes from the moved dates
  // and not from polls as such.
  expect([await ask(poll), await ask({ ...poll, possibleEventDates: moved })]).toEqual(['', told])
})

it('who edits an event that somebody else cancels reads that the changes can no longer be saved', async () => {
  await backend.signInHere('lea')
  const group = { id: 'g1' }
  const opened = (await EventCacheService.load(group, 'e3'))!
  const scope = effectScope()
  const others = scope.run(() => watchOthers(group, opened, () => {}))!
  await EventDataService.cancelEvent('e3', 'g1')
  const read = async () => {
    const { body, answer } = await vi.waitUntil(() => popups[0])
    answer(false)
    return body
  }
  const told = (userDisplayName: string) => t('events.popup.body.reload_canceled_event', { userDisplayName })
  // Not awaited, because loadNewest itself waits for the answer that read gives below. The
  // server's record doesn't say here who canceled, so the text names somebody.
  void others.loadNewest({ ...opened, name: 'Visit' })
  expect(await read()).toBe(told(t('events.label.somebody')))
  // The first popup has to be gone, or read would take it for the next one.
  await vi.waitUntil(() => !popups.length)
  // The notice brings a name with it. It is told even though the user has already chosen to stay,
  // since notices aren't checked against the known versions.
  rootEvents.send('update:event', { groupId: 'g1', eventId: 'e3', change: 'canceled', userDisplayName: 'Ada' })
  expect(await read()).toBe(told('Ada'))
  scope.stop()
})

it('who edits a poll that somebody else closes can stay and copy what is typed', async () => {
  await backend.signInHere('lea')
  const opened = (await EventCacheService.load({ id: 'g1' }, 'e1'))!
  const close = vi.fn<() => void>()
  const scope = effectScope()
  scope.run(() => watchOthers({ id: 'g1' }, opened, close))
  rootEvents.send('update:event', { groupId: 'g1', eventId: 'e1', change: 'finalized', userDisplayName: 'Ada' })
  const [stay, reload] = (await vi.waitUntil(() => popups[0])).buttons
  expect(reload?.text).toBe(t('common.button.yes_reload'))
  // Runs the button's own handler and answers with its result, as a tap would.
  popups[0]!.answer(stay!.onTap?.())
  // Lets the code behind the answer run to its end; a wrong call of close would otherwise come
  // after the check.
  await flushPromises()
  expect(close).not.toHaveBeenCalled()
  scope.stop()
})

it('a poll that was a draft until its deadline needs a later one before it comes out', async () => {
  // The deadline passed a millisecond ago, which is enough to count as over.
  const event = { ...newEvent('g1', 'VOTE'), reminder: { voteTimeLimit: new Date(Date.now() - 1).toISOString() } }
  const published = ZvEditEventService.publish({ id: 'g1' }, event as Event, newNotice())
  const told = await vi.waitUntil(() => popups[0])
  expect(told.title).toBe('Voting has ended')
  told.answer(true)
  // Even a yes to the message publishes nothing, so there is no result.
  expect(await published).toBeUndefined()
})
