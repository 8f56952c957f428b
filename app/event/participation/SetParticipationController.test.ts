// @vitest-environment node
import { useBackend } from '@/testing/useBackend'
import { effectScope, nextTick, type VNode } from 'vue'
import { afterEach, expect, it, vi } from 'vitest'
import { findEvent } from '../../../backend/event/events'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import { Config } from '@/shell/config'
import { deviceCalendar } from '@/ui/date-choice/deviceCalendar'
import { popups } from '@/ui/modal/popups'
import { answerSending, EventChanged, termsOf } from '../data/answerSending'
import type { UserParticipation } from '../data/Event'
import { EventCacheService } from '../data/EventCacheService'
import { answerSaver } from './answerSaver'
import { useSetParticipationController } from './SetParticipationController'

const backend = useBackend(() => {
  GroupCacheService.start()
  EventCacheService.start()
})
// The tests share one backend and change the same event e3, so each one ends signed out and with a
// reset.
afterEach(async () => {
  await backend.signOutHere()
  await backend.cause('reset')
})

/** The answer of tom to a scheduled event of his group, as it is edited. */
async function edit(closeModal: () => void, before?: Partial<UserParticipation>) {
  await backend.signInHere('tom')
  // The caches fill some time after sign-in, so both lookups are repeated until they return
  // something.
  const { group } = await vi.waitUntil(() => GroupCacheService.getGroupWrapper('g1'))
  const eventWrapper = await vi.waitUntil(() => EventCacheService.getEventWrapper('g1', 'e3'))
  // This has to happen before the controller is created, because it reads userParticipation once,
  // during setup.
  if (before) eventWrapper.event.userParticipation = { userId: 'u4', additionalParticipants: 0, ...before }
  // The controller uses watch and computed outside a component, so an effect scope owns them here.
  return effectScope().run(() => useSetParticipationController({ group, eventWrapper }, closeModal))!
}

it.each([
  ['the server is in trouble', ''],
  ['the event is canceled', 'The event is canceled'],
  ['the event is deleted', 'This event doesn’t exist anymore'],
])('when %s, an answer stays only as long as there is hope for it', async (what, reason) => {
  const closeModal = vi.fn<() => void>()
  const editor = await edit(closeModal)
  Object.assign(editor.copy, { participationState: 'DECLINE', personalNote: 'On holiday' })
  const act = (path: string, body = {}) =>
    backend.cause('act', { userId: 'u1', action: 'call', method: 'PUT', path: `event/v1/e3/group/g1/${path}`, body })
  // The server error goes to the save request itself, while the other two cases change the event
  // first, so that the save is refused and findRefusal finds the reason.
  if (!reason) await backend.cause('fail', { status: 500, match: 'userparticipation' })
  else await (what.includes('canceled') ? act('cancellation') : act('trash', { markedAsTrash: true }))

  // Not awaited yet: save waits for the popup to be answered, so awaiting it here would hang.
  const saving = editor.save()
  const popup = await vi.waitUntil(() => popups[0])
  expect(typeof popup.title === 'string' ? popup.title : '').toBe(reason)
  popup.answer()
  await saving
  // A refusal closes the editor because no further attempt can succeed; after a server error it
  // stays open for another one. The note survives either way.
  expect(closeModal).toHaveBeenCalledTimes(reason ? 1 : 0)
  expect(editor.copy.personalNote).toBe('On holiday')
})

it('a comment about coming is not given as the reason to stay away', async () => {
  const { copy } = await edit(vi.fn<() => void>(), { participationState: 'JOIN', personalNote: 'I bring a cake' })
  const noteFor = async (participationState: 'JOIN' | 'DECLINE') => {
    copy.participationState = participationState
    // The watcher that swaps the note runs asynchronously, so reading the note at once would still
    // give the old one.
    await nextTick()
    return copy.personalNote
  }
  // Three steps through the watcher: the untouched note is cleared on DECLINE, comes back on JOIN,
  // and 'Sorry', typed since then, differs from the stored note and is therefore kept.
  expect(await noteFor('DECLINE')).toBe('')
  expect(await noteFor('JOIN')).toBe('I bring a cake')
  copy.personalNote = 'Sorry'
  expect(await noteFor('DECLINE')).toBe('Sorry')
})

it.each(['before', 'while'])(
  'whoever answers an event that changes %s the answer is sent reads what it is now',
  async (when) => {
    const closeModal = vi.fn<() => void>()
    const editor = await edit(closeModal)
    // DECLINE also avoids the price confirmation that joining a payable event would bring up, so
    // the first popup is the one about the change.
    Object.assign(editor.copy, { participationState: 'DECLINE' })
    const saved = () => findEvent(backend.tenant(), 'e3')!.answers.get('u4')?.participationState
    const changes = { selectedLocation: 'Quay 9', options: { payable: true }, price: { amount: 20, currency: 'EUR' } }
    const move = () =>
      backend.cause('act', { action: 'saveEvent', userId: 'u1', groupId: 'g1', eventId: 'e3', changes })
    // Holding the request for the event opens a gap in which the change can be made. In the
    // 'before' case look stays undefined, and the optional calls below do nothing.
    const look = when === 'while' ? await backend.hold('GET /service/event/v1/e3') : undefined
    if (!look) await move()
    const saving = editor.save()
    // Moving the event only after the request has been asked for puts the change between the start
    // of the save and its end.
    await look?.asked()
    if (look) await move()
    await look?.release()
    const popup = await vi.waitUntil(() => popups[0])
    expect(popup.title).toBe('The event has changed')
    // The popup's body is a function that returns paragraphs; their children are the place and the
    // price, the latter with a non-breaking space.
    const lines = (popup.body as () => VNode[])().map(({ children }) => children)
    expect(lines).toEqual(expect.arrayContaining(['Quay 9', '20\u00A0EUR']))
    // In the first case nothing was sent yet, and the user decides anew.
    expect(saved()).toBe(look ? 'DECLINE' : undefined)
    popup.answer()
    await saving
    // The refused attempt made the saver remember the changed event as the one seen, so the same
    // answer now goes through. In the other case the first save was enough, and closeModal is
    // called once in both.
    if (!look) await editor.save()
    expect(saved()).toBe('DECLINE')
    expect(closeModal).toHaveBeenCalledOnce()
  },
)

it('a changed mind is heard, also when the first answer is refused after it', async () => {
  await backend.signInHere('tom')
  const { event } = await vi.waitUntil(() => EventCacheService.getEventWrapper('g1', 'e3'))
  const say = (participationState: 'JOIN' | 'DECLINE') =>
    answerSending.send('g1', 'e3', {
      seen: termsOf(event),
      participation: { participationState, additionalParticipants: 0 },
    })
  const changes = { selectedLocation: 'Quay 9' }
  await backend.cause('act', { action: 'saveEvent', userId: 'u1', groupId: 'g1', eventId: 'e3', changes })
  const look = await backend.hold('GET /service/event/v1/e3')
  // Both answers are given while the request is held, so the second is already waiting when the
  // first is refused. Each was based on the old terms, so each must be rejected by itself rather
  // than be lost or left pending.
  const answers = [say('JOIN'), say('DECLINE')]
  await look.release()
  for (const answer of answers) await expect(answer).rejects.toThrow(EventChanged)
})

it('an installed app saves to the calendar what its user joins, and nothing else', async () => {
  await backend.signInHere('tom')
  const { group } = await vi.waitUntil(() => GroupCacheService.getGroupWrapper('g1'))
  const eventWrapper = await vi.waitUntil(() => EventCacheService.getEventWrapper('g1', 'e3'))
  const createOrModifyEntry = vi.fn<() => Promise<string>>().mockResolvedValue('c1')
  deviceCalendar.service = { requestWritePermission: () => Promise.resolve(true), createOrModifyEntry } as never
  // savesToCalendar needs both a calendar service and a build that isn't for the browser, so the
  // test sets up the two together.
  Config.IsBuildTargetBrowser = false
  try {
    for (const participationState of ['MAYBE', 'JOIN'] as const) {
      // In the second round this proves that MAYBE left the calendar alone.
      expect(createOrModifyEntry).not.toHaveBeenCalled()
      await answerSaver({ group, eventWrapper })({ participationState, additionalParticipants: 0 })
    }
    // The saver doesn't wait for the calendar, so the entry may come after the answer has been
    // saved.
    await vi.waitFor(() => expect(createOrModifyEntry).toHaveBeenCalledOnce())
  } finally {
    // Both settings are shared by the whole module and have to be put back even when an
    // expectation fails.
    deviceCalendar.service = undefined
    Config.IsBuildTargetBrowser = true
  }
})

it.each([
  ['the order of its fields', { selectedDate: { minute: 0, hour: 9, day: 5, month: 0, year: 2027 } }, true],
  ['its day', { selectedDate: { year: 2027, month: 0, day: 6, hour: 9, minute: 0 } }, false],
  ['its time, being a whole day', { selectedDate: { year: 2027, month: 0, day: 5 } }, false],
  ['its price', { price: { currency: 'EUR', amount: 21 } }, false],
])('an event that differs in %s', (_, changes, isSame) => {
  // The spread below replaces selectedDate or price as a whole, so the whole-day case really has
  // no hour or minute instead of inheriting 9:00. Terms are compared with ===, which is why the
  // order of fields must not matter.
  const event = {
    selectedDate: { year: 2027, month: 0, day: 5, hour: 9, minute: 0 },
    price: { amount: 20, currency: 'EUR' },
  }
  expect(termsOf({ ...event, ...changes } as never) === termsOf(event as never)).toBe(isSame)
})
