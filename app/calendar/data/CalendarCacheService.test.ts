// @vitest-environment node
import { toRaw } from 'vue'
import { useBackend } from '@/testing/useBackend'
import { afterEach, beforeEach, expect, it, test, vi } from 'vitest'
import { LinkCacheService as links } from '@/link/data/LinkCacheService'
import type { MapEntry } from '@/place/data/Map'
import { MapCacheService as maps } from '@/place/data/MapCacheService'
import { appEvents } from '@/shell/events'
import { subjects } from '@/shell/subjects'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { toasts } from '@/ui/notices/toasts'
import { calendarsOf } from '../../../backend/calendar/calendarService'
import { mapsOf } from '../../../backend/place/mapService'
import type { CalendarEntry, EditedCalendarEntry } from './Calendar'
import { CalendarCacheService as calendars } from './CalendarCacheService'

/**
 * The callback starts the three caches that the tests read. Whoever starts another one here adds
 * it to isLoaded too, or enter goes on before that one has its data.
 */
const backend = useBackend(() => {
  calendars.start()
  maps.start()
  links.start()
})

/**
 * Compares the end of the state, so that it holds for whichever state ends in "_loaded", and waits
 * until the slowest of the three caches is there.
 */
const isLoaded = () =>
  [calendars.loadingState(), maps.loadingState(), links.loadingState()].every((state) => state.endsWith('_loaded'))
/**
 * Signing in isn't enough: the tests read the lists at once and without waiting, and company()
 * would give undefined while the calendars are still loading.
 */
const enter = async (name: string) => {
  await backend.signInHere(name)
  await vi.waitUntil(isLoaded)
}
// The server's data go back first, so that Lea loads them fresh and not what the last test left.
// Clearing the mocks forgets recorded calls, so that a test counts its own ones.
beforeEach(async () => {
  await backend.cause('reset')
  vi.clearAllMocks()
  await enter('lea')
})
afterEach(() => backend.signOutHere())

/**
 * Looks the calendar up at each call. A reference kept from before a save could still show the old
 * entries.
 */
const company = () => calendars.find('k1')!
const titles = () => company().calendar.entries.map(({ names }) => names.en)
const linkIds = () => links.list().map(({ link }) => link.id)

/**
 * Months count from zero, so this is July 2027. The end is the midnight after the last day: from
 * the 3rd until the 6th are three days, the 3rd, 4th and 5th.
 */
const edited = (title: string): EditedCalendarEntry => ({
  typeId: 'k1t1',
  names: { en: title },
  selectedDateInfos: {
    isAllDay: true,
    startAsRealDate: new Date(2027, 6, 3),
    endAsRealDate: new Date(2027, 6, 6),
  },
})

it('the next user finds nothing of the last, also when an answer comes late', async () => {
  expect([company().calendarDisplayName, calendars.mayEditEntries(company())]).toEqual(['Company calendar', true])
  // Must be held before the refresh begins, or the answer would be there before Lea signs out. The
  // refresh may fail once its user is gone, which is why its failure is swallowed.
  const answer = await backend.hold('GET /service/content/v1/calendar')
  const late = calendars.refresh().catch(() => undefined)
  await answer.asked()
  await backend.signOutHere()
  expect([calendars.list(), maps.list(), links.list()]).toEqual([[], [], []])
  await enter('tom')
  await answer.release()
  await late
  // Lea may edit this calendar and Tom may not. If her late answer were taken for his, this would
  // be true.
  expect(calendars.mayEditEntries(company())).toBe(false)
})

// The answer for First is held until Second is completely saved, so that the earlier request is
// answered last. A cache that put an outdated calendar in place of its own would lose Second here.
// The order of the two in the list is left open.
it('two entries that are saved at the same moment both stay, whichever answer comes first', async () => {
  const answer = await backend.hold('POST /service/content/v1/calendar/k1/entry')
  const first = calendars.addCalendarEntry('k1', edited('First'))
  await answer.asked()
  await calendars.addCalendarEntry('k1', edited('Second'))
  await answer.release()
  await first
  expect(titles()).toEqual(expect.arrayContaining(['First', 'Second']))
})

it('an entry that cannot be saved changes nothing, and the user is told', async () => {
  const told = vi.spyOn(NotificationFactory, 'unexpectedError')
  const before = titles()
  await backend.cause('fail', { status: 400, match: '/entry' })
  await expect(calendars.addCalendarEntry('k1', edited('Lost'))).rejects.toMatchObject({ status: 400 })
  // The count matters as much as the list: the user is told once, though the failure is also
  // passed on to the caller.
  expect([titles(), told.mock.calls.length]).toEqual([before, 1])
})

it('who may write in a calendar no more is told so when an entry is saved', async () => {
  const told = vi.spyOn(ZvPopupService, 'alert').mockResolvedValue(true)
  const failed = vi.spyOn(NotificationFactory, 'unexpectedError')
  // Changed directly in the data of the server, so that Lea's cache still takes her for an author
  // and sends the entry. The refusal has to come from the server.
  calendarsOf(backend.tenant()).get('k1')!.authorRestriction = { userIds: [], userGroupIds: [] }
  await expect(calendars.addCalendarEntry('k1', edited('Late'))).rejects.toMatchObject({ status: 400 })
  expect(told).toHaveBeenCalledWith('This is no longer possible', expect.any(String))
  expect(failed).not.toHaveBeenCalled()
})

it('what two people delete at the same time is deleted for both', async () => {
  const failed = vi.spyOn(NotificationFactory, 'unexpectedError')
  const { entryId } = company().calendar.entries[0]!
  // The entry disappears on the server while the cache still has it, as when somebody else was
  // faster. The deletion then succeeds and gives a calendar without the entry.
  calendarsOf(backend.tenant()).get('k1')!.entries.shift()
  const { entries } = await calendars.deleteCalendarEntry('k1', entryId)
  expect(entries.some((entry) => entry.entryId === entryId)).toBe(false)
  await backend.signOutHere()
  await enter('mara')
  // The same for a whole calendar, now with Mara signed in: what is already gone counts as
  // deleted, without a message of failure.
  calendarsOf(backend.tenant()).delete('k2')
  await calendars.remove({ id: 'k2' })
  expect([calendars.find('k2'), failed.mock.calls]).toEqual([undefined, []])
})

it('an owner who has lost a calendar deletes it no more, and is told so, whether others go on reading it or all do', async () => {
  const told = vi.spyOn(ZvPopupService, 'alert').mockResolvedValue(true)
  const failed = vi.spyOn(NotificationFactory, 'unexpectedError')
  const calendar = calendarsOf(backend.tenant()).get('k1')!
  const others = { userIds: ['u1'], userGroupIds: [] }
  // The array is built before the first round changes anything. So the first round keeps the
  // readers as they were, and the second leaves u1 alone as reader, author and owner.
  for (const readerRestriction of [calendar.readerRestriction, others]) {
    Object.assign(calendar, { readerRestriction, authorRestriction: others, ownerRestriction: others })
    await expect(calendars.remove({ id: 'k1' })).rejects.toHaveProperty('status')
  }
  // Nothing was written that could be lost by a deletion, so the advice to copy a text would be
  // out of place.
  const reason = expect.not.stringContaining('copy your text')
  expect(told.mock.calls).toEqual([0, 1].map(() => ['This is no longer possible', reason]))
  expect(failed).not.toHaveBeenCalled()
})

it('whose type somebody else has deleted, an entry or location waits for another one, and the user is told so', async () => {
  const told = vi.spyOn(ZvPopupService, 'alert').mockResolvedValue(true)
  const failed = vi.spyOn(NotificationFactory, 'unexpectedError')
  // Takes the first type from a calendar and from a map on the server. The caches still know both
  // types, so the entry and the location are sent and then refused.
  for (const record of [calendarsOf(backend.tenant()).get('k1')!, mapsOf(backend.tenant()).get('m1')!])
    record.types.shift()
  const [{ infos }] = maps.find('m1')!.map.entries as [MapEntry]
  await expect(calendars.addCalendarEntry('k1', edited('Late'))).rejects.toMatchObject({ status: 400 })
  await expect(maps.addMapEntry('m1', { typeId: 'm1t1', infos })).rejects.toMatchObject({ status: 400 })
  const reason = expect.stringContaining('type has been deleted')
  expect(told.mock.calls).toEqual([0, 1].map(() => ['This is no longer possible', reason]))
  expect(failed).not.toHaveBeenCalled()
  // With a type that is still there the same entry is accepted, so the refusal leaves nothing
  // behind that stands in the way of a second attempt.
  await calendars.addCalendarEntry('k1', { ...edited('Late'), typeId: 'k1t2' })
  expect(titles()).toContain('Late')
})

it('says that an entry is gone which somebody has deleted while it was edited, and shows it no longer', async () => {
  const told = vi.spyOn(NotificationFactory, 'error').mockResolvedValue(undefined)
  const { entryId } = company().calendar.entries[0]!
  const path = `content/v1/calendar/k1/entry/${entryId}`
  // Somebody else deletes the entry through the server, so Lea's cache doesn't know of it when she
  // saves.
  await backend.cause('act', { userId: 'u1', action: 'call', method: 'DELETE', path })
  const saving = calendars.saveCalendarEntry('k1', { ...edited('Late'), entryId }, edited('Early'))
  await expect(saving).rejects.toMatchObject({ status: 404 })
  expect(told).toHaveBeenCalledWith('This entry was probably deleted', 'Entry does not exist any more')
  // The save may fail before the list is up to date again, so the test waits for the entry to
  // disappear.
  await vi.waitFor(() => expect(company().calendar.entries.some((entry) => entry.entryId === entryId)).toBe(false))
})

it('kinds of entries that two administrators add to a calendar both stay, each once', async () => {
  // structuredClone throws on a proxy of Vue, so toRaw comes first. The copy stays as the
  // administrator found the calendar, whatever the cache loads later.
  const before = structuredClone(toRaw(company().calendar))
  // Both administrators give their new type the same tempId, 0. So the number can't tell the type
  // of one from that of the other.
  const withType = (en: string) => ({
    ...before,
    types: [...before.types, { tempId: 0, color: '#112233', names: { en } }],
  })
  const path = 'content/v1/calendar/k1'
  await backend.cause('act', { userId: 'u1', action: 'call', method: 'PUT', path, body: withType('Training') })
  await backend.signOutHere()
  await enter('mara')
  const save = () => calendars.update(withType('Holidays') as never, before)
  await save()
  // Sent again with the same state from before, in which Holidays is still missing. It must be
  // recognised as already added, or it would stand there twice.
  await save() // the first answer was lost on the way
  // Training was saved first and yet comes last: the types from before keep their places, then
  // follows the user's own new one, then that of the other.
  expect(company().calendar.types.map(({ names }) => names?.en)).toEqual([
    ...before.types.map(({ names }) => names?.en),
    'Holidays',
    'Training',
  ])
})

it('who corrects a title or a place takes back nothing that somebody else has saved meanwhile', async () => {
  const act = (path: string, body: object) =>
    backend.cause('act', { userId: 'u1', action: 'call', method: 'PUT', path: `content/v1/${path}`, body })
  await calendars.addCalendarEntry('k1', edited('Festival'))
  const entry = () => company().calendar.entries.find(({ names }) => names.en?.startsWith('Festival'))!
  // The other user moves the entry from 3–6 July to 10–12 July, while the editor still holds the
  // old days.
  const moved = { ...entry(), start: new Date(2027, 6, 10).toISOString(), end: new Date(2027, 6, 12).toISOString() }
  const { entryId } = moved
  await act(`calendar/k1/entry/${entryId}`, moved)
  // Both versions of the editor have the same period, so it counts as not moved: the new title is
  // saved and 10–12 July stays.
  await calendars.saveCalendarEntry('k1', { ...edited('Festival of lights'), entryId }, edited('Festival'))
  expect(entry()).toMatchObject({ ...moved, names: { en: 'Festival of lights' } })
  const longer = edited('Festival')
  // Now the user has moved the end from the 6th to the 7th. The period goes as a whole, 3–7 July.
  // Mixed with the newest start it would run from the 10th to the 7th.
  longer.selectedDateInfos.endAsRealDate = new Date(2027, 6, 7)
  await calendars.saveCalendarEntry('k1', { ...longer, entryId }, edited('Festival'))
  const { startAsRealDate, endAsRealDate } = longer.selectedDateInfos
  expect([entry().start, entry().end]).toEqual([startAsRealDate.toISOString(), endAsRealDate.toISOString()])

  const [place] = structuredClone(toRaw(maps.find('m1')!.map.entries))
  const typeId = maps.find('m1')!.map.types.find((type) => type.typeId !== place!.typeId)!.typeId
  await act(`mapview/m1/entry/${place!.entryId}`, { ...place, typeId })
  // The user changes a title while the other has changed the type. They are different fields, so
  // both changes are expected in the result.
  const infos = { ...place!.infos, en: { ...Object.values(place!.infos)[0]!, title: 'Gate 2' } }
  const { entries } = (await maps.saveMapEntry('m1', { ...place!, infos }, place!))!
  expect(entries.find((other) => other.entryId === place!.entryId)).toMatchObject({ typeId, infos })
})

it('who has described an entry is asked before the description of somebody else is lost', async () => {
  // The first question is answered with no, later ones with yes, so that the same save can be
  // tried both ways.
  const asked = vi.spyOn(ZvPopupService, 'confirm').mockResolvedValueOnce(false).mockResolvedValue(true)
  const entry = () => company().calendar.entries[0]!
  const { entryId } = entry()
  // Without an argument it is the entry as the user found it, with no description. Both sides have
  // then written one, and saving can't keep both without asking.
  const described = (en = '') => ({ ...edited('Meeting'), descriptions: { en } })
  const path = `content/v1/calendar/k1/entry/${entryId}`
  const body = { ...entry(), descriptions: { en: 'Bring your reports' } }
  await backend.cause('act', { userId: 'u1', action: 'call', method: 'PUT', path, body })
  const save = () => calendars.saveCalendarEntry('k1', { ...described('New room'), entryId }, described())
  // Whoever leaves it to the other's text gets nothing back, not a failure, and the description on
  // the server stays.
  expect(await save()).toBeUndefined()
  expect(entry().descriptions).toEqual({ en: 'Bring your reports' })
  await save()
  expect([entry().descriptions, asked.mock.calls.length]).toEqual([{ en: 'New room' }, 2])
})

// The last column has the first and the last day shown. In Berlin's case 22:00 UTC on 2 July plus
// 13 hours is 11:00 on the 3rd, so it begins on the 3rd. The end falls on the 6th in the same way,
// and the last day shown is the 5th.
test.each([
  ['three days', new Date(2027, 6, 3), new Date(2027, 6, 6), [3, 5]],
  ['one day', new Date(2027, 6, 3), new Date(2027, 6, 4), [3, 3]],
  ['one day that ends an hour late', new Date(2027, 6, 3), new Date(2027, 6, 4, 1), [3, 3]],
  ['three days, written in Berlin', new Date('2027-07-02T22:00Z'), new Date('2027-07-05T22:00Z'), [3, 5]],
  ['three days, written in New York', new Date('2027-07-03T04:00Z'), new Date('2027-07-06T04:00Z'), [3, 5]],
])('whole days: %s', (_case, start, end, days) => {
  // No type has this id, so the wrapper falls back to the grey for unknown types instead of
  // failing.
  const entry = { typeId: 'gone', isAllDay: true, start: start.toISOString(), end: end.toISOString() } as CalendarEntry
  const wrapper = calendars.initCalendarEntryWrapper(company().calendar, entry)
  expect([wrapper.start.getDate(), wrapper.end.getDate()]).toEqual(days)
  expect([wrapper.isSingleDay, wrapper.typeInfo.type.color]).toEqual([days[0] === days[1], '#888888'])
})

it('a favourite shows at once, keeps its place, and goes back when the server refuses', async () => {
  const isFavorite = () => links.find('l2')!.link.favorite
  const marked = links.markAsFavorite(links.find('l2')!)
  // Checked before the answer is awaited: the mark shows without waiting for the server.
  expect(isFavorite()).toBe(true)
  await marked
  await links.refresh()
  await backend.cause('fail', { status: 400, match: '/favorite' })
  // This call would take the mark away again. The server refuses, so the mark returns, and the
  // call itself doesn't fail.
  await links.markAsFavorite(links.find('l2')!)
  expect([isFavorite(), linkIds()]).toEqual([true, ['l1', 'l2', 'l3', 'l4']])
})

it('leads home when the link on screen is gone, and says so, and for no other', async () => {
  const home = vi.fn<() => void>()
  const stop = appEvents.on('navigate-request:home', home)
  // Makes l4 the link on screen. Losing l3 must therefore cause neither a message nor a change of
  // screen, and losing l4 exactly one of each.
  subjects.link!.setActive('l4')
  const remove = (id: string) =>
    backend.cause('act', { userId: 'u1', action: 'call', method: 'DELETE', path: `content/v1/link/${id}` })
  await remove('l3')
  await links.refresh()
  expect(home).not.toHaveBeenCalled()
  expect(toasts).toEqual([])
  await remove('l4')
  await links.refresh()
  expect(home).toHaveBeenCalledOnce()
  expect(toasts.map(({ text }) => text)).toEqual([expect.stringMatching('You no longer have access to .+')])
  // Ends the listening, so that events of later tests don't reach this mock.
  stop()
})

it('shows the first map that a user may see as soon as there is one', async () => {
  const path = 'content/v1/mapview'
  const act = (method: string, place: string, body?: object) =>
    backend.cause('act', { userId: 'u1', action: 'call', method, path: place, body })
  const { id: _id, ...map } = maps.find('m1')!.map
  // Walks through a copy, since the list may change while its maps are being deleted, and a map
  // could then be skipped.
  for (const { map: old } of maps.list().slice()) await act('DELETE', `${path}/${old.id}`)
  await links.refresh() // any answer brings the new rights
  await maps.refresh()
  expect(maps.list()).toEqual([])
  await act('POST', path, map)
  // The maps aren't refreshed here on purpose: the new rights that come with the links must be
  // enough to load them. That takes a moment, hence the waiting.
  await links.refresh()
  await vi.waitFor(() => expect(maps.list()).toHaveLength(1))
})

it('an administrator keeps the links in their order', async () => {
  await backend.signOutHere()
  await enter('mara')
  const [first, second, ...others] = await links.loadAll()
  await links.reorder([second!, first!, ...others])
  await links.remove(first!)
  // Without id and position the copy counts as a new link, which gets its place at the end.
  const { id: _id, position: _position, ...more } = second!
  await links.create({ ...more, names: { en: 'New' } })
  const all = await links.loadAll()
  // Of five links one is removed and one is added. The positions must close the gap and run from 1
  // to 5 again.
  expect(all.map(({ position }) => position)).toEqual([1, 2, 3, 4, 5])
  expect([all[0]!.id, all[4]!.names.en]).toEqual(['l2', 'New'])
})

it('a changed link leaves alone what others have saved meanwhile', async () => {
  await backend.signOutHere()
  await enter('mara')
  const [link] = await links.loadAll()
  const opened = { ...link!, webOnly: true }
  await links.update(opened, link!)
  await links.reorder((await links.loadAll()).toReversed())
  // Compared with what was opened, this flips embedded and takes webOnly back. The position in it
  // is outdated but untouched by the user, so the link stays last, where the reversal has put it.
  await links.update({ ...link!, embedded: !link!.embedded }, opened)
  const saved = (await links.loadAll()).at(-1)
  expect(saved).toEqual({
    ...link!,
    lastModified: saved!.lastModified,
    embedded: !link!.embedded,
    position: saved!.position,
  })
})

// The columns are the user, the map, the entry and how often the editor opens. An entry that is
// gone still opens it, while a map that is gone doesn't.
test.each([
  ['an author edits a location', 'lea', 'm1', 'm1e1', 1],
  ['one that is gone becomes a new one', 'lea', 'm1', 'gone', 1],
  ['a reader edits none', 'tom', 'm1', 'm1e1', 0],
  ['nobody edits where a user is', 'mara', 'm2', 'm2u4', 0],
  ['nor what is on no map', 'mara', 'gone', 'm1e1', 0],
])('by a link: %s', async (_case, name, mapId, entryId, opened) => {
  await backend.signOutHere()
  await enter(name)
  // Stands in for the real dialog and gives null, as if it were closed without a result. Each case
  // puts its own mock there, so the count begins at zero.
  const dialog = (ZvModalService.showAddOrEditLocation = vi.fn<() => Promise<null>>(async () => null))
  appEvents.send('app-config:edit-location', { mapId, entryId })
  // The event isn't awaited. The refresh gives its handling time, without which a count of 0 would
  // prove little.
  await maps.refresh()
  expect(dialog).toHaveBeenCalledTimes(opened)
})
