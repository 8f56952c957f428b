import { flushPromises } from '@vue/test-utils'
import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { rootEvents } from '@/shell/events'
import { t } from '@/shell/languages/texts'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { UserService } from '@/shell/session/UserService'
import { subjects } from '@/shell/subjects'
import { UserCacheService } from '@/user/data/UserCacheService'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import type { UserWrapper } from '@/user/data/User'
import type { CachedMessage } from './CachedMessage'
import { systemMessageKinds } from './systemMessageKinds'
import { ZvSystemMessageService } from './ZvSystemMessageService'

const { handleSystemMessage, readLine } = ZvSystemMessageService
const NOTICES = ['update:members-changed', 'update:current-user-is-owner-now', 'update:group-lost'] as const
let told: string[]
let logged: ReturnType<typeof vi.spyOn>

beforeAll(() => {
  // The listeners read the variable `told` at each call, so a test can give it a new array without
  // registering them again.
  for (const name of NOTICES) rootEvents.on(name, () => told.push(name.replace('update:', '')))
  rootEvents.on('update:event', ({ change, userDisplayName }) => told.push(`${change} by ${userDisplayName}`))
  return ZvLanguageService.start()
})
beforeEach(() => {
  told = []
  vi.spyOn(UserService, 'getUserId').mockReturnValue('me')
  // Group `g` is the one that exists; with another id the message gets the error text instead of
  // its line.
  vi.spyOn(GroupCacheService, 'getGroupWrapper').mockImplementation((id) => (id === 'g' ? ({} as never) : undefined))
  // Everybody but `ada` fails to load, which is how the row with user `x` comes to expect
  // 'answered by unknown'.
  vi.spyOn(UserCacheService, 'getUser').mockImplementation(async (id) => {
    if (id === 'ada') return { smallProfile: { userDisplayName: 'Ada' } } as UserWrapper
    throw new Error('gone')
  })
  logged = vi.spyOn(zvRemoteLogger, 'error').mockReturnValue()
})
afterEach(() => vi.restoreAllMocks())

it('has a text for each line that the chat shows', () => {
  // A kind can choose its sentence by these flags, so each kind is asked with neither, with
  // `fromVote` and with `openVote`.
  const values = [{}, { fromVote: true }, { openVote: true }] as never[]
  const names = Object.values(systemMessageKinds).flatMap(({ sentence }) => (sentence ? values.map(sentence) : []))
  const keys = names.map((name) => `messages.system_message.text.${name}` as const)
  // A key without a text comes back from `t` unchanged, which is how a gap shows.
  expect(keys.filter((key) => t(key) === key)).toEqual([])
  // With no keys at all the check above would pass without having looked at anything.
  expect(keys.length).toBeGreaterThan(0)
})

const line = (type: string, value: object) =>
  ({ id: 'm', content: JSON.stringify({ type, value }), systemMessage: true, creationDate: 1 }) as CachedMessage

async function hear(message: CachedMessage, isLive = true) {
  const isMine = handleSystemMessage('g', message, isLive)
  // The return value is there at once, but a notice that names a user has to wait for `getUser`.
  await flushPromises()
  return isMine
}
const text = ({ content }: CachedMessage) => new DOMParser().parseFromString(content, 'text/html').body.textContent

const event = { id: 'e', name: 'Fair', lastModifiedBy: 'ada' }

// Each row holds the type, the value, the shown text and the notices joined by spaces. An empty
// text means that the message is filtered, an empty last column that nobody is told. Months count
// from 0, so month 0 and day 28 give Jan 28; without an hour the date stands without a time.
it.each([
  ['EVENT_NEW', event, "created a new event poll 'Fair' – please vote", 'new by Ada'],
  ['EVENT_UPDATED_VOTE', event, "updated the event poll 'Fair'", 'updated by Ada'],
  [
    'EVENT_UPDATED_FINALIZED',
    { ...event, date: { year: 2031, month: 0, day: 28, hour: 4, minute: 45 } },
    "updated the event 'Fair' (Tue, Jan 28, 2031 4:45 AM)",
    'updated by Ada',
  ],
  ['EVENT_FINALIZED', event, "created a new event 'Fair'", 'finalized by Ada'],
  ['EVENT_CANCELED', { ...event, openVote: true }, "canceled the event poll 'Fair'", 'canceled by Ada'],
  ['EVENT_DELETED', event, "deleted the event 'Fair'", 'deleted by Ada'],
  [
    'EVENT_DELETED',
    { ...event, date: { year: 2031, month: 0, day: 28 } },
    "deleted the event 'Fair' (Tue, Jan 28, 2031)",
    'deleted by Ada',
  ],
  ['GROUP_TRASHED', event, 'has deleted this group', 'group-lost'],
  ['EVENT_UPDATED_VOTE_POLL', { userId: 'ada', eventId: 'e' }, '', 'answered by Ada'],
  ['EVENT_UPDATED_FINALIZED_PARTICIPATION_STATE_NO', { userId: 'x', eventId: 'e' }, '', 'answered by unknown'],
  ['GROUP_INVITATION', { userId: 'bo', invitedFromUserWithId: 'me' }, '', 'members-changed'],
  ['GROUP_INVITATION_JOINED', { memberId: 'bo', lastModifiedBy: 'me' }, '', ''],
  ['GROUP_ADMIN_ADDED', { memberId: 'me', lastModifiedBy: 'ada' }, '', 'members-changed current-user-is-owner-now'],
  ['GROUP_ADMIN_ADDED', { memberId: 'bo', lastModifiedBy: 'me' }, '', ''],
  ['GROUP_MEMBER_REMOVED', { memberId: 'me', lastModifiedBy: 'ada' }, '', 'group-lost'],
  ['GROUP_MEMBER_REMOVED', { memberId: 'bo', lastModifiedBy: 'ada' }, '', 'members-changed'],
])('%s %o', async (type, value, shown, notices) => {
  const message = line(type, value)
  await hear(message)
  // A filtered message still has its raw JSON as content, so there is no text to compare.
  expect(message.shouldBeFiltered ? '' : text(message)).toBe(shown)
  expect(told.join(' ')).toBe(notices)
  told = []
  // The same message from the history, not live, must not send its notices again.
  await hear(line(type, value), false)
  expect(told).toEqual([])
})

it('tells of changed members by the clock of this device, which the server need not share', async () => {
  const times: number[] = []
  const stop = rootEvents.on('update:members-changed', ({ creationDate }) => times.push(creationDate))
  const before = Date.now()
  const change = { memberId: 'bo', lastModifiedBy: 'ada' }
  await hear(line('GROUP_MEMBER_REMOVED', change))
  // A missed message keeps its own `creationDate`, here the 1 from `line`, whereas the live one
  // above gets the time of this device.
  handleSystemMessage('g', line('GROUP_MEMBER_REMOVED', change), true, { wasMissed: true })
  stop()
  expect(times).toEqual([expect.toSatisfy((time: number) => time >= before), 1])
})

it('looks for news after an own deed, which may have been done on another device', async () => {
  const refreshEvents = vi.fn<() => Promise<void>>().mockResolvedValue()
  subjects.event = { refreshEvents } as never
  await hear(line('EVENT_UPDATED_VOTE_POLL', { userId: 'me', eventId: 'e' }))
  await hear(line('EVENT_CANCELED', { ...event, lastModifiedBy: 'me' }))
  expect([refreshEvents.mock.calls.length, told]).toEqual([2, []])
  // Restoring the mocks doesn't undo a plain assignment to a shared object.
  subjects.event = undefined
})

it('shows names and notes as text, with the way to the event', async () => {
  // Beside the markup, `$&` matters: in a replacement string it would bring back the matched
  // `|EVENT|`, so `showLine` passes a function to `replace`.
  const name = '<img src=x onerror=alert(1)> $& & "Co"'
  const message = line('EVENT_FINALIZED', { ...event, name, fromVote: true, personalNote: 'See you\n<b>there</b>' })
  await hear(message)
  expect(message.content).not.toMatch(/<img|<b>/)
  expect(readLine(message.content)).toEqual({
    before: 'has chosen a date for event ',
    event: { name: `'${name}'`, id: 'e' },
    after: ', the event is now scheduled.',
    note: '“See you\n<b>there</b>”',
  })
})

it('says whose deed it was, and copes with what it cannot read', async () => {
  expect(await hear(line('EVENT_NEW', { ...event, lastModifiedBy: 'me' }))).toBe(true)
  expect(told).toEqual([])
  // Every plain object inherits `toString`, so a lookup without `Object.hasOwn` would find a kind
  // here.
  const unknown = line('toString', {})
  await hear(unknown)
  expect(unknown.shouldBeFiltered).toBe(true)

  const broken = { ...line('', {}), content: '{' }
  expect(await hear(broken)).toBe(false)
  const foreign = line('EVENT_NEW', event)
  handleSystemMessage('unknown group', foreign)
  expect([broken.content, foreign.content]).toEqual(Array(2).fill('This message can’t be displayed properly.'))
  // The unknown type and the unreadable JSON are logged; a group that isn't known is not.
  expect(logged).toHaveBeenCalledTimes(2)
})
