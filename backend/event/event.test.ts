// @vitest-environment node
import { afterAll, beforeAll, beforeEach, expect, it, test } from 'vitest'
import type { EventRecord } from '@/event/data/Event'
import type { ChatMessage } from '@/group/Group'
import { issueToken } from '../frame/tokens'
import { clearAllBadges, newsOf } from '../notification/badges'
import { clockIn, startTestServer } from '../testClient'
import { findEvent } from './events'

/**
 * All tests share this one server, and many of them write straight into its tenant, for instance
 * time zones or disabled users. The reset before each test keeps such changes, and a moved clock,
 * from reaching the next one.
 */
let server: Awaited<ReturnType<typeof startTestServer>>
beforeAll(async () => {
  server = await startTestServer({ testSwitches: true })
})
beforeEach(() => server.cause('reset'))
afterAll(() => server.stop())

/**
 * Issues a token for the user directly, so no test has to log in, but the user must be in the
 * tenant. A refusal comes back as a status and is not thrown, which lets tests compare it.
 */
const call = (userId: string, path: string, method?: string, body?: unknown) => {
  const tenant = server.tenant()
  return server.ask(`/service/${path}`, { method, body, token: issueToken(tenant, tenant.users.get(userId)!) })
}
/** Sends a change and expects it to work. */
async function put(userId: string, path: string, body: object): Promise<EventRecord> {
  const { status, data } = await call(userId, `event/v1/${path}`, 'PUT', body)
  // The empty object matches whatever fields the body has. Comparing status and body together
  // shows the server's answer when the status is wrong.
  expect([status, data]).toMatchObject([200, {}])
  return data
}

/**
 * Without a mark the whole feed is asked for; with the lastUpdate of an earlier answer, only what
 * has changed since. Tests take the mark before an action and read the feed with it afterwards.
 */
const feed = async (userId: string, mark = '') => {
  const { data } = await call(userId, `event/v1/user/${userId}${mark && `?lastUpdate=${encodeURIComponent(mark)}`}`)
  return data as { lastUpdate: string; userEventResponse: EventRecord[] }
}
/**
 * A missing list counts as empty, but the group itself must be in the answer: an unknown group
 * throws here instead of passing for no news.
 */
const badges = async (userId: string, key: string, groupId = 'g1') =>
  (await call(userId, `badge/v1/user/${userId}`)).data.badges[groupId][key]?.values ?? []
/** Where a user finds a group on the start page. */
const dateOf = async (userId: string) =>
  (await call(userId, `badge/v1/user/${userId}`)).data.badges.g1.lastModifiedDisplay as string
/** The newest line of a chat, as its readers hear it. */
const lastLine = async (groupId = 'g1') => {
  // Asks as u1, who therefore has to be able to read the group. The content of such a line is
  // itself JSON, hence the second parsing.
  const { data } = await call('u1', `message/v1/group/${groupId}/new?fromMessageId=&fetchSize=1`)
  return JSON.parse((data.messages as ChatMessage[])[0]!.content)
}

/**
 * Goes round the JSON helper because the body is a form: fetch writes the Content-Type with its
 * boundary itself, so that header must not be set here.
 */
function upload(userId: string, path: string, content: BlobPart) {
  const body = new FormData()
  body.append('file', new File([content], 'a.png'))
  const tenant = server.tenant()
  const headers = { 'X-TENANT-KEY': 'tellimora', 'X-AUTH-TOKEN': issueToken(tenant, tenant.users.get(userId)!) }
  return fetch(`${server.origin}/service/${path}`, { method: 'POST', headers, body })
}

const options = { yesAsDefaultCreator: true, participationStateMaybeAllowed: true }
/**
 * Lies in the next year, so it is still to come whenever the tests run. Months count from 0:
 * date(5) is 5 May. Leaving out the hour means a whole day, and the check for undefined lets an
 * hour of 0 through.
 */
const date = (day: number, hour?: number) => ({
  year: new Date().getFullYear() + 1,
  month: 4,
  day,
  ...(hour !== undefined && { hour, minute: 0 }),
})
/**
 * One date with hours and one for a whole day, so that both kinds pass through the poll tests.
 * Other tests spread this object and replace single fields.
 */
const poll = {
  name: 'Picnic',
  description: 'Bring <b>food</b>',
  possibleEventDates: [{ date: date(3, 12), end: date(3, 15) }, { date: date(4) }],
  possibleLocations: [{ location: 'Park' }],
  options,
  reminder: {},
}

it('members with extended rights make events where the group lets them', async () => {
  expect((await call('u4', 'event/v1/group/g1', 'POST', poll)).status).toBe(400)
  expect((await call('u4', 'event/v1/group/g3', 'POST', poll)).status).toBe(200)
  // Changed in the store between two equal requests, so the flag alone accounts for the different
  // answers.
  server.tenant().groups.get('g3')!.options!.eventCreationByAnyUser = false
  expect((await call('u4', 'event/v1/group/g3', 'POST', poll)).status).toBe(400)
})

it('who makes an event without owning the group hears who comes and who cancels', async () => {
  const { id } = (await call('u4', 'event/v1/group/g3/final', 'POST', { name: 'Duty', date: { date: date(5) } })).data
  await put('u4', `${id}/group/g3/publication`, {})
  await put('u5', `${id}/group/g3/userparticipation`, { participationState: 'DECLINE' })
  const told = async (userId: string) =>
    (await badges(userId, 'eventUpdatedFinalizedParticipationStateNo', 'g3')).map((entry: { id: string }) => entry.id)
  // The helper throws if g3 is not among a user's badges, so the empty list for u2 means a group
  // without this news, not a group that is absent.
  expect([await told('u4'), await told('u3'), await told('u2')]).toEqual([[id], [id], []])
})

it('a poll goes from a draft to an event, and tells everybody each time', async () => {
  const created = (await call('u3', 'event/v1/group/g1', 'POST', poll)).data as EventRecord
  const path = `${created.id}/group/g1`
  expect(created).toMatchObject({ state: 'VOTE', published: false, groupId: 'g1', userHasToVoteForDates: true })
  expect((await call('u4', `event/v1/${path}`)).status).toBe(404)
  // The mark is taken while the draft is still hidden from u4. The same mark must later bring the
  // event, although it was created before the mark.
  const { lastUpdate, userEventResponse } = await feed('u4')
  expect(userEventResponse.map(({ id }) => id)).not.toContain(created.id)

  // The creator's default yes takes effect on publication: the draft still asked u3 to vote, now
  // u3 counts as having voted.
  const published = await put('u3', `${path}/publication`, { notify: true, message: 'Come!' })
  expect(published).toMatchObject({ published: true, userHasToVoteForDates: false, usersAlreadyVoted: ['u3'] })
  const told = { id: created.id, name: 'Picnic', lastModifiedBy: 'u3', openVote: true, personalNote: 'Come!' }
  expect(await lastLine()).toMatchObject({ type: 'EVENT_NEW', value: told })
  expect(await badges('u4', 'eventNew')).toContainEqual(expect.objectContaining({ id: created.id }))
  expect(await badges('u3', 'eventNew')).toEqual([])
  const lineId = [...server.tenant().messages.get('g1')!.keys()].at(-1)
  expect((await badges('u4', 'messageNew')).at(-1)).toMatchObject({ id: lineId }) // the words stand in the chat only
  const heard = await feed('u4', lastUpdate)
  expect(heard.userEventResponse).toMatchObject([{ id: created.id, userHasToVoteForDates: true }])

  const [first, second] = published.possibleEventDates
  const [park] = published.possibleLocations
  // A vote lists only the choices with a yes. Leaving out the first date is a no to it, so u4
  // appears there among those who have voted but not among those in favour.
  const votes = { dateVotes: [{ id: second!.id }], locationVotes: [{ id: park!.id }] }
  // Kept to show that votes leave the group where it is on the start page of u2, who gets no news
  // of them either.
  const before = await dateOf('u2')
  const voted = await put('u4', `${path}/voting`, votes)
  expect(voted.possibleEventDates).toMatchObject([
    { usersAlreadyVoted: ['u3', 'u4'], usersPositivelyVoted: ['u3'], currentUserHasPositivelyVoted: false },
    { usersPositivelyVoted: ['u3', 'u4'], currentUserHasPositivelyVoted: true },
  ])
  await put('u5', `${path}/voting`, votes)
  expect(await lastLine()).toMatchObject({ type: 'EVENT_UPDATED_VOTE_POLL', value: { userId: 'u5' } })
  const voters = (await badges('u1', 'eventUpdatedVotePoll')) as { originatorUserId: string }[]
  expect(voters.map(({ originatorUserId }) => originatorUserId)).toEqual(['u4', 'u5'])
  expect(await badges('u2', 'eventUpdatedVotePoll')).toEqual([])
  expect(await dateOf('u2')).toBe(before)

  // A new date asks for new votes, those that stay keep theirs.
  const { possibleEventDates, ...rest } = voted
  // The date that stays carries its id, the new one has none, and the first date is dropped by not
  // being sent.
  const changed = { ...rest, possibleEventDates: [second, { date: date(9, 18), end: date(9, 20) }] }
  const edit = { ...changed, notify: false, message: '' }
  await put('u1', path, edit)
  // Counted after the first save, so a difference could come only from the repeated one.
  const { size } = server.tenant().messages.get('g1')!
  const saved = await put('u1', path, edit) // the answer was lost: nobody is told twice
  expect(server.tenant().messages.get('g1')!.size).toBe(size)
  // Array lengths have to agree in toMatchObject, so this also rules out a third date, though the
  // repeated edit sent the new date without an id again.
  expect(saved.possibleEventDates).toMatchObject([
    { id: second!.id, usersPositivelyVoted: ['u3', 'u4', 'u5'] },
    { usersAlreadyVoted: [] },
  ])
  expect(possibleEventDates).toHaveLength(2)
  const moved = { ...saved.possibleEventDates[1]!, date: date(10, 18), end: date(10, 20) }
  // Gives the new date a vote first, as there must be one to lose when it moves to another day.
  await put('u4', `${path}/voting`, {
    dateVotes: [{ id: moved.id }, { id: second!.id }],
    locationVotes: [{ id: park!.id }],
  })
  // Stays on day 4 and only gains hours, so its votes are kept. The other date goes from day 9 to
  // day 10 under the same id and loses its votes, which is why u4 has to vote again.
  const later = { ...second!, date: date(4, 19), end: date(4, 21) }
  const onAnotherDay = { ...saved, possibleEventDates: [later, moved], notify: false, message: '' }
  expect((await put('u1', path, onAnotherDay)).possibleEventDates).toMatchObject([
    { id: second!.id, usersPositivelyVoted: ['u3', 'u4', 'u5'] },
    { id: moved.id, date: date(10, 18), usersAlreadyVoted: [] },
  ])
  expect((await call('u4', `event/v1/${path}`)).data).toMatchObject({ userHasToVoteForDates: true })
  await call('u1', 'group/v1/g1/member/u5', 'DELETE') // the vote goes too
  const { possibleEventDates: counted, lastModified } = (await call('u1', `event/v1/${path}`)).data as EventRecord
  expect(counted[0]).toMatchObject({ usersAlreadyVoted: ['u3', 'u4'], usersPositivelyVoted: ['u3', 'u4'] })
  expect(lastModified > saved.lastModified).toBe(true)
  // The first date left the poll with the edit above. A vote for it is a conflict with the present
  // state, answered with 409 like a vote after the poll is closed.
  const gone = { dateVotes: [{ id: first!.id }], locationVotes: [] }
  expect((await call('u4', `event/v1/${path}/voting`, 'PUT', gone)).status).toBe(409)

  const choice = { possibleEventDateId: second!.id, possibleLocationId: park!.id, notify: true, message: '' }
  expect((await call('u4', `event/v1/${path}/finalization`, 'PUT', choice)).status).toBe(400)
  const fixed = await put('u1', `${path}/finalization`, choice)
  // date(4) names no hour, and toMatchObject passes over the hours that the chosen date has gained
  // by now.
  expect(fixed).toMatchObject({ state: 'FINALIZED', fromVote: true, selectedDate: date(4), selectedLocation: 'Park' })
  expect(fixed.lastModified > saved.lastModified).toBe(true)
  // The author had said yes to the chosen date, and yesAsDefaultCreator turns that into coming.
  const { userParticipation } = (await call('u3', `event/v1/${path}`)).data
  expect(userParticipation).toMatchObject({ participationState: 'JOIN' })
  expect(await badges('u4', 'eventFinalized')).toMatchObject([{ id: created.id, originatorUserId: 'u1' }])
  expect((await call('u4', `event/v1/${path}/voting`, 'PUT', votes)).status).toBe(409)
})

it.each([
  ['e1d1', ['u1']],
  ['e1d2', []], // the author can't come then
])('a closed poll on %s takes nobody for coming by their votes but its author', async (possibleEventDateId, coming) => {
  // Switched on so that the test can show its limits: even with this option, votes of others are
  // not turned into promises to come.
  findEvent(server.tenant(), 'e1')!.options.yesAsDefaultAllOthers = true
  await put('u1', 'e1/group/g1/finalization', { possibleEventDateId, possibleLocationId: 'e1p1' })
  // Read as u4, whose own participation would stand in userParticipation and not in this list.
  const { otherUserParticipation } = (await call('u4', 'event/v1/e1/group/g1')).data as EventRecord
  expect(otherUserParticipation.map(({ userId }) => userId)).toEqual(coming)
})

it('a scheduled event asks who comes, and lets people in by their tickets', async () => {
  // The end lies after midnight, so the event touches two days. The comma and the quotes in the
  // location are there for the calendar file, which has to escape the one but not the other.
  const body = {
    name: 'Tour',
    date: { date: date(5), end: { ...date(6), hour: 1, minute: 0 } },
    location: { location: 'Pier, "north"' },
    options: { generateTicket: true, yesAsDefaultAllOthers: true },
    reminder: { participationTimeLimit: '2030-01-02T10:00:00' },
  }
  const { id, ...created } = (await call('u1', 'event/v1/group/g1/final', 'POST', body)).data as EventRecord
  expect(created).toMatchObject({ selectedDate: date(5), selectedEnd: date(6), selectedLocation: 'Pier, "north"' })
  // The limit was sent without a zone and comes back as the same hour in UTC.
  expect(created.reminder.participationTimeLimit).toBe('2030-01-02T10:00:00.000Z')
  const path = `${id}/group/g1`
  const { users } = server.tenant()
  // Both changes precede the publication, which hands out the default yes; neither u2 nor u15 may
  // then be listed as coming. The author has no participation either, since yesAsDefaultCreator is
  // not among the options.
  users.get('u2')!.enabled = false
  users.get('u15')!.state = 'INVITED'
  const published = await put('u1', `${path}/publication`, {})
  expect(published.userParticipation).toBeUndefined()
  expect(published.otherUserParticipation.map(({ userId }) => userId)).toEqual(['u4', 'u5', 'u3'])
  expect(await lastLine()).toMatchObject({ type: 'EVENT_FINALIZED', value: { fromVote: false, openVote: false } })

  const reply = { participationState: 'JOIN', personalNote: 'Vegan', additionalParticipants: 2 }
  expect(await put('u4', `${path}/userparticipation`, reply)).toMatchObject({ userParticipation: reply })
  // Two additional participants lead to this kind of news. The chat line and the badge name the
  // same kind in different spelling, so the two constants belong together.
  const kind = 'EVENT_UPDATED_FINALIZED_PARTICIPATION_STATE_YES_ADDITIONAL_PEOPLE'
  expect(await lastLine()).toMatchObject({ type: kind, value: { userId: 'u4', eventId: id, eventName: 'Tour' } })
  const key = 'eventUpdatedFinalizedParticipationStateYesAdditionalPeople'
  expect(await badges('u1', key)).toMatchObject([{ id, originatorUserId: 'u4' }])
  await put('u5', `${path}/userparticipation`, { participationState: 'DECLINE', additionalParticipants: 0 })

  // Since put insists on status 200, a failed check-in has to show in the state field. The order
  // of the calls matters: the second one for u4 finds the first already done.
  const checkIn = async (userId: string) => put('u1', `${path}/usercheckin`, { userId })
  const guest = { additionalParticipants: 2, personalNote: 'Vegan', userAlias: expect.stringContaining('Keller') }
  expect(await checkIn('u4')).toEqual({ state: 'OK', ...guest })
  expect(await checkIn('u4')).toEqual({ state: 'USER_HAS_ALREADY_CHECKED_IN', ...guest })
  expect(await checkIn('u5')).toMatchObject({ state: 'USER_DOES_NOT_PARTICIPATE_ON_EVENT' })
  // toEqual allows no further fields with a value, so a stranger's answer must hold neither a note
  // nor a number of guests.
  expect(await checkIn('u20')).toEqual({ state: 'USER_NOT_VALID', userAlias: '' })

  const { data: file, headers } = await call('u4', `event/v1/${path}/ical`)
  expect(headers.get('Content-Type')).toContain('text/calendar')
  const year = date(5).year
  // The start has no hour, so the file gives whole days. DTEND in iCalendar is the day after the
  // last one: an event that ends on the 6th gets 0507.
  const lines = [`DTSTART;VALUE=DATE:${year}0505`, `DTEND;VALUE=DATE:${year}0507`, 'LOCATION:Pier\\, "north"']
  const { name } = server.tenant().groups.get('g1')!
  expect(file.split('\r\n')).toEqual(expect.arrayContaining([...lines, expect.stringContaining(`DESCRIPTION:${name}`)]))
})

// New York is four hours behind UTC in May, so 18:00 becomes 22:00 and 20:00 becomes midnight of
// the next day. In January it is five hours, and 9:00 becomes 14:00. Where start and end are
// equal, no DTEND is expected.
test.each([
  ['in summer', date(5, 18), date(5, 20), ['0505T220000Z', '0506T000000Z']],
  ['in winter', { ...date(5, 9), month: 0 }, { ...date(5, 10), month: 0 }, ['0105T140000Z', '0105T150000Z']],
  ['without a length', date(5, 18), date(5, 18), ['0505T220000Z']],
])(
  'calendar programs get a time %s as the moment that its writer in New York means',
  async (_case, start, end, texts) => {
    server.tenant().users.get('u1')!.timezone = 'America/New_York'
    const body = { name: 'Tour', options: {}, date: { date: start, end }, location: {} }
    const { id } = (await call('u1', 'event/v1/group/g1/final', 'POST', body)).data as EventRecord
    const { data: file } = await call('u1', `event/v1/${id}/group/g1/ical`)
    // The colon must follow the name directly, which leaves out whole-day lines with their
    // VALUE=DATE. The dot does not match a line ending, so the text stops before the carriage
    // return.
    const times = [...(file as string).matchAll(/^DT(?:START|END):(.*)\r$/gm)].map(([, text]) => text)
    expect(times).toEqual(texts.map((text) => `${start.year}${text}`))
  },
)

/**
 * All of these are sent as PUT. A 404 stands where the event is not to be found for that user: the
 * wrong group, a stranger, somebody else's draft. The answer to a running poll gives 409, and the
 * remaining cases, missing rights or bad input, give 400.
 */
const cases: [why: string, userId: string, path: string, body: object, status: number][] = [
  ['no event of the group', 'u4', 'e1/group/g3/voting', {}, 404],
  ['not a member', 'u20', 'e1/group/g1/voting', {}, 404],
  ['a member changes it', 'u4', 'e1/group/g1', poll, 400],
  ['a member deletes it', 'u4', 'e1/group/g1/trash', { markedAsTrash: true }, 400],
  ['a member closes the poll', 'u4', 'e1/group/g1/finalization', { possibleEventDateId: 'e1d1' }, 400],
  ['a member checks people in', 'u4', 'e4/group/g1/usercheckin', { userId: 'u4' }, 400],
  ['a draft of others', 'u4', 'e7/group/g1/userparticipation', { participationState: 'JOIN' }, 404],
  ['a canceled event', 'u4', 'e8/group/g1/userparticipation', { participationState: 'JOIN' }, 400],
  ['a past event', 'u4', 'e9/group/g1/userparticipation', { participationState: 'JOIN' }, 400],
  ['a past event is changed', 'u1', 'e9/group/g1/cancellation', {}, 400],
  ['maybe is not offered', 'u4', 'e4/group/g1/userparticipation', { participationState: 'MAYBE' }, 400],
  ['half a guest', 'u4', 'e3/group/g1/userparticipation', { additionalParticipants: 0.5 }, 400],
  ['an answer to a poll', 'u4', 'e1/group/g1/userparticipation', { participationState: 'JOIN' }, 409],
  ['a blank name', 'u1', 'e1/group/g1', { ...poll, name: ' ' }, 400],
  ['a single choice', 'u1', 'e1/group/g1', { ...poll, possibleEventDates: [{ date: date(1) }] }, 400],
  [
    '30 February',
    'u1',
    'e3/group/g1/finalization/selection',
    { name: 'A', selectedDate: { date: { ...date(30), month: 1 } } },
    400,
  ],
  [
    'an end before the start',
    'u1',
    'e3/group/g1/finalization/selection',
    { name: 'A', selectedDate: { date: date(3, 9), end: date(3, 8) } },
    400,
  ],
]
test.each(cases)('refuses: %s', async (_why, userId, path, body, status) => {
  // A refusal must leave no trace in the chat of g1, so its lines are counted before and after.
  const { size } = server.tenant().messages.get('g1')!
  expect((await call(userId, `event/v1/${path}`, 'PUT', body)).status).toBe(status)
  expect(server.tenant().messages.get('g1')!.size).toBe(size)
})

it('who joins a group later comes to what everybody comes to, unless they have said no', async () => {
  const body = { name: 'Rehearsal', date: { date: date(5) }, location: {}, options: { yesAsDefaultAllOthers: true } }
  const { id } = (await call('u1', 'event/v1/group/g1/final', 'POST', body)).data as EventRecord
  await put('u1', `${id}/group/g1/publication`, {})
  // Joins after the publication, so a yes for u20 can't have been handed out along with those of
  // the earlier members.
  server.tenant().groups.get('g1')!.readerRestriction.userIds.push('u20')
  const answerOf = async (userId: string) =>
    (await feed(userId)).userEventResponse.find((event) => event.id === id)!.userParticipation?.participationState
  expect(await answerOf('u20')).toBe('JOIN')
  await put('u20', `${id}/group/g1/userparticipation`, { participationState: 'DECLINE', additionalParticipants: 0 })
  // An explicit no outweighs the default. For u1 nothing is set, because the default for all
  // others leaves out the creator.
  expect([await answerOf('u20'), await answerOf('u1')]).toEqual(['DECLINE', undefined])
})

it('past events go to the archive, and votes end with their time limit', async () => {
  const ids = async (list: string) =>
    ((await call('u4', `event/v1/group/g1/${list}`)).data as EventRecord[]).map(({ id }) => id)
  expect(await ids('archive')).toEqual(['e9', 'e10'])
  const { lastUpdate } = await feed('u4')
  // One hour ahead; the clock then moves by 61 minutes, so the same vote is accepted before and
  // refused after.
  const limit = new Date(Date.now() + 3_600_000).toISOString()
  const changes = { reminder: { voteTimeLimit: limit } }
  await server.cause('act', { action: 'saveEvent', userId: 'u1', groupId: 'g1', eventId: 'e1', changes })
  const vote = { action: 'vote', userId: 'u4', groupId: 'g1', eventId: 'e1', dates: ['e1d1'], locations: [] }
  await server.cause('act', vote)
  await server.cause('clock', { minutes: 61 })
  // Unlike the call helper, cause rejects on a refusal, with the status in its message.
  await expect(server.cause('act', vote)).rejects.toThrow('409')

  // One member leaves and one is locked before e3 is over, so that the archived event can be
  // checked for participants who are no longer there.
  await call('u1', 'group/v1/g1/member/u2', 'DELETE')
  await call('u1', 'user/v1/u5/lock', 'PUT', { enabled: true })
  await server.cause('clock', { minutes: 60 * 24 * 22 })
  expect(await ids('future')).toEqual(['e5', 'e6'])
  // Uses the mark from before the clock moved: passing into the archive has to reach the feed
  // although nobody has edited e3.
  const { userEventResponse } = await feed('u4', lastUpdate)
  const past = userEventResponse.find(({ id }) => id === 'e3')!
  expect(past).toMatchObject({ archived: true })
  expect(past.otherUserParticipation.map(({ userId }) => userId)).toEqual(['u1']) // nobody who had left

  await server.cause('clock', { minutes: -60 * 24 * 22 }) // it was wrong
  expect(await ids('future')).toContain('e3')
  // The same mark again, now expecting the opposite. Clients that have stored the event as
  // archived need to get it back.
  expect((await feed('u4', lastUpdate)).userEventResponse).toContainEqual(
    expect.objectContaining({ id: 'e3', archived: false }),
  )
})

it('a draft whose dates have passed can still be changed, published and deleted', async () => {
  const soon = [120, 180].map((minutes) => ({ date: clockIn('Europe/Berlin', minutes) }))
  const { data: draft } = await call('u1', 'event/v1/group/g1', 'POST', { ...poll, possibleEventDates: soon })
  // The dates lie two and three hours ahead, so two days put both behind. A published event would
  // refuse changes by then, whereas the draft stays in the list of future ones.
  await server.cause('clock', { minutes: 60 * 24 * 2 })
  const { data } = await call('u1', 'event/v1/group/g1/future')
  expect(data).toContainEqual(expect.objectContaining({ id: draft.id, archived: false }))
  const path = `${draft.id}/group/g1`
  await put('u1', path, { ...draft, possibleEventDates: poll.possibleEventDates })
  expect(await put('u1', `${path}/publication`, {})).toMatchObject({ published: true, archived: false })
  expect((await call('u1', `event/v1/${path}/trash`, 'PUT', { markedAsTrash: true })).status).toBe(204)
})

/**
 * Counts from the real time and not from the server's moved clock, so after a move the minutes
 * still refer to the start of the test.
 */
const inMinutes = (minutes: number) => new Date(Date.now() + minutes * 60_000).toISOString()

/** Publishes what Mara has made, to which she says yes herself. */
async function publish(fields: Partial<EventRecord>) {
  // A selectedDate makes a scheduled event through the final path; without one the fields of the
  // poll above remain and a vote is published.
  const { selectedDate, selectedEnd: end } = fields
  const body = { ...poll, ...fields, date: selectedDate && { date: selectedDate, end } }
  const { data } = await call('u1', `event/v1/group/g1${selectedDate ? '/final' : ''}`, 'POST', body)
  return put('u1', `${data.id}/group/g1/publication`, {})
}
const joining = { participationState: 'JOIN', additionalParticipants: 0 }

it.each([
  ['of whoever has made it, behind most others', 'America/New_York', 'Pacific/Auckland'],
  ['of whoever has made it, ahead of most others', 'Pacific/Auckland', 'America/New_York'],
  ['that most people read, when its maker has told none', undefined, 'Pacific/Auckland'],
])('an event ends by the clock %s', async (_whose, ofMaker, ofOthers) => {
  const { users } = server.tenant()
  users.get('u1')!.timezone = ofMaker
  for (const id of ['u2', 'u4']) users.get(id)!.timezone = ofOthers
  // Event times carry no zone. The end is 60 minutes ahead on the clock that should count, so a
  // reply works at minute 58 and fails at 61. Read by the other zone, many hours away, the event
  // would be over at once or still be running at the second try.
  const at = (minutes: number) => clockIn(ofMaker ?? ofOthers, minutes)
  const { id } = await publish({ selectedDate: at(30), selectedEnd: at(60) })
  const answer = async () => (await call('u4', `event/v1/${id}/group/g1/userparticipation`, 'PUT', joining)).status
  await server.cause('clock', { minutes: 58 })
  expect(await answer()).toBe(200)
  await server.cause('clock', { minutes: 3 })
  expect(await answer()).toBe(400)
})

/**
 * Hours before the limit or the start. For minute 180, the 2 falls on minute 60; the -1 would fall
 * on minute 240, after the limit, and must not bring a reminder.
 */
const hours = [{ hours: 2 }, { hours: -1 }]
/**
 * Builds the fields whose limit or start comes in the given number of minutes. The participation
 * case puts the event itself in the next year, so only its limit draws near. The date case writes
 * Tokyo time and needs u1 to be in that zone before the event is made.
 */
const reminding = {
  eventVoteReminder: (minutes: number) => ({
    reminder: { voteTimeLimit: inMinutes(minutes), voteReminders: hours },
  }),
  eventParticipationReminder: (minutes: number) => ({
    selectedDate: date(5),
    reminder: { participationTimeLimit: inMinutes(minutes), participationReminders: hours },
  }),
  eventDateReminder: (minutes: number) => ({
    selectedDate: clockIn('Asia/Tokyo', minutes),
    selectedEnd: clockIn('Asia/Tokyo', minutes + 60),
    reminder: { selectedDateReminders: hours },
  }),
}
type ReminderKey = keyof typeof reminding
/**
 * Reads the badges from the store, without a request. The users are tried in a fixed order, so
 * results can be compared as lists.
 */
const remindedOf = (key: ReminderKey | 'eventNew', eventId: string) =>
  ['u1', 'u2', 'u3', 'u4', 'u5'].filter((userId) =>
    newsOf(server.tenant(), userId)
      .top('group', 'g1')
      .lists[key]?.values.some(({ id }) => id === eventId),
  )

// Votes and participation remind those who have not replied: u1 counts through the creator's
// default and u2 has answered, which leaves u4. The date reminds those who come: of u1, u2, u3 and
// u5, the test removes u3 and disables u5.
it.each<[key: ReminderKey, replied: string[], concerned: string[]]>([
  ['eventVoteReminder', ['u2'], ['u4']],
  ['eventParticipationReminder', ['u2'], ['u4']],
  ['eventDateReminder', ['u2', 'u3', 'u5'], ['u1', 'u2']],
])('an %s comes once to those whom it concerns, and again when the event moves', async (key, replied, concerned) => {
  const { users } = server.tenant()
  users.get('u1')!.timezone = 'Asia/Tokyo'
  const { id, state } = await publish(reminding[key](180))
  // An empty vote is still a vote, a no to everything, so u2 is not reminded.
  const reply = state === 'VOTE' ? (['voting', {}] as const) : (['userparticipation', joining] as const)
  for (const userId of replied) await put(userId, `${id}/group/g1/${reply[0]}`, reply[1])
  await call('u1', 'group/v1/g1/member/u3', 'DELETE')
  users.get('u5')!.enabled = false

  // With the limit at minute 180 the reminder is due at 60: nothing may be there at 59, and it has
  // to be there at 61.
  await server.cause('clock', { minutes: 59 })
  expect(remindedOf(key, id)).toEqual([])
  const before = await dateOf(concerned[0]!)
  await server.cause('clock', { minutes: 2 })
  expect(remindedOf(key, id)).toEqual(concerned)
  expect(await dateOf(concerned[0]!)).toBe(before) // nothing has happened in the group
  // With the badges cleared, a reminder sent a second time would show at minute 80.
  for (const userId of concerned) clearAllBadges(server.tenant(), userId)
  await server.cause('clock', { minutes: 19 })
  expect(remindedOf(key, id)).toEqual([])

  // Minute 240 still counts from the start of the test, so the reminder is now due at 120. The
  // clock stands at 80, and 41 more minutes reach 121.
  const changes = reminding[key](240)
  await server.cause('act', { action: 'saveEvent', userId: 'u1', groupId: 'g1', eventId: id, changes })
  await server.cause('clock', { minutes: 41 })
  expect(remindedOf(key, id)).toEqual(concerned)
  await put('u1', `${id}/group/g1/cancellation`, {})
  expect(remindedOf(key, id)).toEqual([])
})

it.each(['eventVoteReminder', 'eventDateReminder'] as const)('an %s goes when it is too late', async (key) => {
  server.tenant().users.get('u1')!.timezone = 'Asia/Tokyo'
  const { id, state } = await publish(reminding[key](180))
  // The date reminder goes only to those who come, so u4 has to join first; the vote reminder
  // needs the opposite, a member who has not replied.
  if (state === 'FINALIZED') await put('u4', `${id}/group/g1/userparticipation`, joining)
  await server.cause('clock', { minutes: 170 })
  expect(remindedOf(key, id)).toContain('u4')
  // Now at minute 250, which is past the vote's limit at 180 and also past the event's end at 240.
  await server.cause('clock', { minutes: 80 })
  expect(remindedOf(key, id)).toEqual([])
})

it('nobody is reminded of a vote that has ended before the reminder could be sent', async () => {
  const { id } = await publish(reminding.eventVoteReminder(180))
  // A single step jumps over both the reminder at minute 60 and the limit at 180, so the reminder
  // is overdue but has lost its purpose.
  await server.cause('clock', { minutes: 181 })
  expect(remindedOf('eventVoteReminder', id)).toEqual([])
})

it('documents of a draft show once it is published, and go when they are taken out or with the event', async () => {
  const { data } = await call('u5', 'event/v1/e13/group/g3')
  expect(data).toMatchObject({ documentGalleryIds: ['ed1'] })
  const documents = async (userId: string) =>
    (
      (await call(userId, 'document/v1/group/g1/gallery/metadata')).data.documentMetadata as { galleryId: string }[]
    ).map(({ galleryId }) => galleryId)
  // The file is uploaded before there is an event. It belongs to one only when a saved event names
  // the gallery id returned here.
  const addFile = async () => {
    const uploaded = await upload('u1', 'document/v1/group/g1/event/user/u1/multipart', 'Hi')
    return (await uploaded.json()).documentMetadata.galleryId as string
  }
  const [galleryId, wrongId] = [await addFile(), await addFile()]
  // The chat's own document can't be taken over.
  const body = { ...poll, documentGalleryIds: [galleryId, 'gd1', wrongId] }
  const created = (await call('u1', 'event/v1/group/g1', 'POST', body)).data as EventRecord
  expect(created.documentGalleryIds).toEqual([galleryId, wrongId])
  expect(await documents('u4')).not.toContain(galleryId)
  expect(await documents('u3')).toContain(galleryId)
  await put('u1', `${created.id}/group/g1/publication`, {})
  expect(await documents('u4')).toEqual(expect.arrayContaining([galleryId, wrongId]))
  // The list replaces the earlier one, so the id that is left out takes its document from the
  // readers.
  await put('u1', `${created.id}/group/g1`, { ...created, documentGalleryIds: [galleryId] })
  expect(await documents('u4')).toContain(galleryId)
  expect(await documents('u4')).not.toContain(wrongId)

  const { lastUpdate } = await feed('u4')
  const trash = { markedAsTrash: true, notify: true, message: '' }
  // Deleting twice gives the same answer, so a client that has lost the first one can repeat the
  // request.
  for (let times = 0; times < 2; times++)
    expect((await call('u1', `event/v1/${created.id}/group/g1/trash`, 'PUT', trash)).status).toBe(204)
  expect(await lastLine()).toMatchObject({ type: 'EVENT_DELETED', value: { id: created.id } })
  expect((await badges('u4', 'messageNew')).at(-1)).toMatchObject({
    id: [...server.tenant().messages.get('g1')!.keys()].at(-1),
  })
  expect(await documents('u4')).not.toContain(galleryId)
  expect((await call('u4', `event/v1/${created.id}/group/g1`)).status).toBe(404)
  // The deleted event can't be opened any more but still comes in the feed, marked as trash, so
  // that clients holding a copy can drop it.
  expect((await feed('u4', lastUpdate)).userEventResponse).toMatchObject([{ id: created.id, markedAsTrash: true }])
  expect(await badges('u4', 'eventNew')).not.toContainEqual(expect.objectContaining({ id: created.id }))
})

it('whoever has missed that an event is called off hears of it when it is deleted', async () => {
  await put('u1', 'e3/group/g1/cancellation', {})
  // Clears the news of the cancellation for u4 alone. When the event is deleted, u5 still has it
  // unread and gets the chat line as news, while u4 knows already.
  await call('u4', 'badge/v1/user/u4/group/g1/event/e3', 'DELETE')
  await call('u1', 'event/v1/e3/group/g1/trash', 'PUT', { markedAsTrash: true })
  const lineId = [...server.tenant().messages.get('g1')!.keys()].at(-1)
  const hears = async (userId: string) =>
    (await badges(userId, 'messageNew')).some(({ id }: { id: string }) => id === lineId)
  expect([await hears('u5'), await hears('u4')]).toEqual([true, false])
})

it('a picture makes the event a new record, also for those who have it already', async () => {
  const picture = Buffer.from(
    'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
    'base64',
  )
  const path = 'image/v1/group/g1/event/e3'
  expect((await upload('u4', path, picture)).status).toBe(400)
  // Shows that the refused upload has stored nothing, and that the picture found later comes from
  // u1.
  expect((await call('u4', `${path}/preview`)).status).toBe(404)
  // Taken just before the upload, so e3 can be in the next feed only because of its picture.
  const { lastUpdate } = await feed('u4')
  expect((await upload('u1', path, picture)).status).toBe(200)
  expect((await call('u4', `${path}/preview`)).headers.get('Content-Type')).toBe('image/png')
  expect((await feed('u4', lastUpdate)).userEventResponse).toMatchObject([{ id: 'e3' }])
  expect(await badges('u4', 'eventUpdatedFinalized')).toMatchObject([{ id: 'e3' }])
})
