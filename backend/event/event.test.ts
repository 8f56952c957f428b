// @vitest-environment node
import { afterAll, beforeAll, beforeEach, expect, it } from 'vitest'
import type { EventRecord } from '@/event/data/Event'
import type { ChatMessage } from '@/group/Group'
import { issueToken } from '../frame/tokens'
import { startTestServer } from '../testClient'

let server: Awaited<ReturnType<typeof startTestServer>>
beforeAll(async () => {
  server = await startTestServer({ testSwitches: true })
})
beforeEach(() => server.cause('reset'))
afterAll(() => server.stop())

const call = (userId: string, path: string, method?: string, body?: unknown) => {
  const tenant = server.tenant()
  return server.ask(`/service/${path}`, { method, body, token: issueToken(tenant, tenant.users.get(userId)!) })
}
/** Sends a change and expects it to work. */
async function put(userId: string, path: string, body: object): Promise<EventRecord> {
  const { status, data } = await call(userId, `event/v1/${path}`, 'PUT', body)
  expect(status, JSON.stringify(data)).toBe(200)
  return data
}

const feed = async (userId: string, mark = '') => {
  const { data } = await call(userId, `event/v1/user/${userId}${mark && `?lastUpdate=${encodeURIComponent(mark)}`}`)
  return data as { lastUpdate: string; userEventResponse: EventRecord[] }
}
const badges = async (userId: string, key: string) =>
  (await call(userId, `badge/v1/user/${userId}`)).data.badges.g1[key]?.values ?? []
/** The newest line of a chat, as its readers hear it. */
const lastLine = async (groupId = 'g1') => {
  const { data } = await call('u1', `message/v1/group/${groupId}/new?fromMessageId=&fetchSize=1`)
  return JSON.parse((data.messages as ChatMessage[])[0]!.content)
}

const options = { yesAsDefaultCreator: true, participationStateMaybeAllowed: true }
const date = (day: number, hour?: number) => ({
  year: new Date().getFullYear() + 1,
  month: 4,
  day,
  ...(hour !== undefined && { hour, minute: 0 }),
})
const poll = {
  name: 'Picnic',
  description: 'Bring <b>food</b>',
  possibleEventDates: [{ date: date(3, 12), end: date(3, 15) }, { date: date(4) }],
  possibleLocations: [{ location: 'Park' }],
  options,
  reminder: {},
}

it('a poll goes from a draft to an event, and tells everybody each time', async () => {
  const created = (await call('u3', 'event/v1/group/g1', 'POST', poll)).data as EventRecord
  const path = `${created.id}/group/g1`
  expect(created).toMatchObject({ state: 'VOTE', published: false, groupId: 'g1', userHasToVoteForDates: true })
  expect((await call('u4', `event/v1/${path}`)).status).toBe(404)
  const { lastUpdate, userEventResponse } = await feed('u4')
  expect(userEventResponse.map(({ id }) => id)).not.toContain(created.id)

  const published = await put('u3', `${path}/publication`, { notify: true, message: 'Come!' })
  expect(published).toMatchObject({ published: true, userHasToVoteForDates: false, usersAlreadyVoted: ['u3'] })
  const told = { id: created.id, name: 'Picnic', lastModifiedBy: 'u3', openVote: true, personalNote: 'Come!' }
  expect(await lastLine()).toMatchObject({ type: 'EVENT_NEW', value: told })
  expect(await badges('u4', 'eventNew')).toContainEqual(expect.objectContaining({ id: created.id }))
  expect(await badges('u3', 'eventNew')).toEqual([])
  const heard = await feed('u4', lastUpdate)
  expect(heard.userEventResponse).toMatchObject([{ id: created.id, userHasToVoteForDates: true }])

  const [first, second] = published.possibleEventDates
  const [park] = published.possibleLocations
  const votes = { dateVotes: [{ id: second!.id }], locationVotes: [{ id: park!.id }] }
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

  // A new date asks for new votes, those that stay keep theirs.
  const { possibleEventDates, ...rest } = voted
  const changed = { ...rest, possibleEventDates: [second, { date: date(9, 18), end: date(9, 20) }] }
  const saved = await put('u1', path, { ...changed, notify: false, message: '' })
  expect(saved.possibleEventDates).toMatchObject([
    { id: second!.id, usersPositivelyVoted: ['u3', 'u4', 'u5'] },
    { usersAlreadyVoted: [] },
  ])
  expect(possibleEventDates).toHaveLength(2)
  expect((await call('u4', `event/v1/${path}`)).data).toMatchObject({ userHasToVoteForDates: true })
  const gone = { dateVotes: [{ id: first!.id }], locationVotes: [] }
  expect((await call('u4', `event/v1/${path}/voting`, 'PUT', gone)).status).toBe(409)

  const choice = { possibleEventDateId: second!.id, possibleLocationId: park!.id, notify: true, message: '' }
  expect((await call('u4', `event/v1/${path}/finalization`, 'PUT', choice)).status).toBe(400)
  const fixed = await put('u1', `${path}/finalization`, choice)
  expect(fixed).toMatchObject({ state: 'FINALIZED', fromVote: true, selectedDate: date(4), selectedLocation: 'Park' })
  expect(fixed.lastModified > saved.lastModified).toBe(true)
  expect(await badges('u4', 'eventFinalized')).toMatchObject([{ id: created.id, originatorUserId: 'u1' }])
  expect((await call('u4', `event/v1/${path}/voting`, 'PUT', votes)).status).toBe(409)
})
