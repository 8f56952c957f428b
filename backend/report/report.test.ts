// @vitest-environment node
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { StatisticReport } from '@/admin/statistics/StatisticReport'
import { startTestServer } from '../testClient'
import { startReport } from './counting'

/**
 * All tests share this server and its records, so each test that acts on them starts with a reset.
 */
let server: Awaited<ReturnType<typeof startTestServer>>
beforeAll(async () => {
  // Has to be set before the server starts, to keep its first output quiet too.
  vi.spyOn(console, 'log').mockReturnValue()
  server = await startTestServer({ testSwitches: true })
})
afterAll(() => server.stop())

/**
 * The default dates are far enough apart to take in the whole history.
 */
async function ask(as: string, start = '2001-01-01', end = '2099-01-01') {
  const path = `/service/report/v1/statistic?start=${start}&end=${end}&query=ALL`
  return (await server.ask(path, { token: await server.signIn(as) })) as { status: number; data: StatisticReport }
}

test('90 days of figures that fit together and stay the same', async () => {
  const { data } = await ask('mara')
  // The 89 days that recallPast fills, and today.
  expect(data.days).toHaveLength(90)
  const users = data.days.map(({ userSummary }) => userSummary!)
  // From one day to the next the standing number of registered people must rise by just those
  // counted as registered on that day. The first day has none before it to compare with.
  const grown = users
    .slice(1)
    .map(({ summary }, index) => summary.confirmedCount - users[index]!.summary.confirmedCount)
  expect(grown).toEqual(users.slice(1).map(({ confirmedCount }) => confirmedCount))
  // Over the whole period there cannot be fewer different people than on its busiest day.
  expect(Math.max(...users.map(({ activeCount }) => activeCount))).toBeLessThanOrEqual(data.countActiveUsers)
  // The seven days before today. Today is left out, as its figures can still change between two
  // requests.
  const week = data.days.slice(-8, -1)
  expect((await ask('mara', week[0]!.date, week.at(-1)!.date)).data.days).toEqual(week)
  // A period that ends before the history begins gives an empty list, not an error.
  expect((await ask('mara', '2001-01-01', '2001-02-01')).data.days).toEqual([])
})

/**
 * In minutes, as the clock expects them.
 */
const DAY = 24 * 60
const clock = (minutes: number) => server.cause('clock', { minutes })
const act = (userId: string, action: string, details: object) => server.cause('act', { userId, action, ...details })
const call = (userId: string, method: string, path: string, body?: object) =>
  act(userId, 'call', { method, path, body })
const today = async () => (await ask('mara')).data.days.at(-1)!

test('from the start on each figure is what people did, whatever is deleted or changed later', async () => {
  await server.cause('reset')
  // The path ends in /search, which countUse does not take as use, so u4 must not appear among the
  // active yet.
  await call('u4', 'PUT', 'user/v1/search', { userIds: ['u1'] }) // open apps ask by themselves
  const none = { textSentCount: 0, voiceSentCount: 0, docSentCount: 0, imageSentCount: 0 }
  expect(await today()).toMatchObject({ userSummary: { activeCount: 1 }, messageSummary: none }) // who asks here

  const { id } = await act('u4', 'message', { groupId: 'g1', content: '<p>Good morning!</p>' })
  // The message is gone from the chat, but textSentCount must stay at 1.
  await call('u4', 'DELETE', `message/v1/group/g1/user/u4/message/${id}`)
  const post = await act('u1', 'post', { channelId: 'c1', heading: 'Lunch', content: 'At noon' })
  const ofPost = `content/v1/channel/c1/article/${post.id}`
  // Taking the post back and publishing it again must not make two articles of it.
  for (const enabled of [false, true]) await call('u1', 'PUT', `${ofPost}/publish`, { enabled })
  // A second read by the same person must not raise readCount.
  for (const _again of [1, 2]) await call('u3', 'PUT', `${ofPost}/read`, { userId: 'u3' })
  const like = { userId: 'u3', reactionType: 'LIKE' }
  // Given, taken back and given again, this is one reaction in the end.
  for (const enabled of [true, false, true]) await call('u3', 'PUT', `${ofPost}/reaction`, { ...like, enabled })
  await act('u3', 'comment', { channelId: 'c1', articleId: post.id, content: 'Great' })
  const group = await call('u3', 'POST', 'group/v1', { name: 'Lunch' })
  const date = { year: 2035, month: 4, day: 7 }
  const event = await call('u3', 'POST', `event/v1/group/${group.id}/final`, { name: 'Lunch', date: { date } })
  await call('u3', 'PUT', `event/v1/${event.id}/group/${group.id}/publication`, {})
  const invited = { firstname: 'Ina', lastname: 'Berg', username: 'ina@demo.example' }
  await call('u1', 'POST', 'registration/v1/appinvitation', invited)
  // The first day's figures are kept for a comparison once later days have passed. By now u1, u3
  // and u4 have acted, which makes 3 active people.
  const { eventSummary, ...first } = await today()
  expect({ eventSummary, ...first }).toMatchObject({
    userSummary: { activeCount: 3, invitedCount: 1, confirmedCount: 0 },
    messageSummary: { ...none, textSentCount: 1 },
    eventSummary: { fixPublishedCount: 1, pollPublishedCount: 0 },
    groupSummary: { privateCreatedCount: 1, rapidCreatedCount: 0 },
    channelSummary: { articlePublishedCount: 1, readCount: 1, commentCount: 1, reactionCount: 1 },
  })

  // On the next day much of what was counted disappears: the post, the group and the profile of
  // u3. The first day must not notice.
  await clock(DAY)
  await call('u1', 'DELETE', ofPost)
  await call('u3', 'PUT', `group/v1/${group.id}/trash`)
  await call('u1', 'DELETE', 'user/v1/u3/profile')
  await call('u4', 'PUT', 'user/v1/u4/report/daily', { enabled: true })
  await clock(2 * DAY)
  const { data } = await ask('mara', first.date)
  expect(data.days).toHaveLength(4)
  const { fixPublishedCount } = eventSummary! // by the evening fewer events may lie ahead
  expect(data.days[0]).toMatchObject({ ...first, eventSummary: { fixPublishedCount } })
  // On the second day u1, u3 and u4 act again, on the third nobody does, and on the last there is
  // only whoever asks for the report. The days of u3 live on under another id, so the whole period
  // still has 3 different people.
  expect(data.days.map(({ userSummary }) => userSummary!.activeCount)).toEqual([3, 3, 0, 1])
  expect(data).toMatchObject({ countActiveUsers: 3, countTextMessages: 1 })
})

// The test publishes nothing itself; the post is already waiting after the reset. What is checked
// is that just one day has articles.
test('a post that waits for its date counts when it comes out', async () => {
  await server.cause('reset')
  const { date } = await today()
  await clock(4 * DAY)
  const { days } = (await ask('mara', date)).data
  expect(days.filter(({ channelSummary }) => channelSummary!.articlePublishedCount)).toHaveLength(1)
})

test('an earlier run has counted nothing: its records tell what people have written', async () => {
  await server.cause('reset')
  const { date } = await today()
  await act('u4', 'message', { groupId: 'g1', content: '<p>Good morning!</p>' })
  await clock(DAY)
  // Without its history the tenant has no lastDay, so startReport calls recallPast, which has to
  // find yesterday's message in the records.
  delete server.tenant().own.history
  startReport(server.tenant())
  const { days } = (await ask('mara', date)).data
  expect(days.map(({ messageSummary }) => messageSummary!.textSentCount)).toEqual([1, 0])
})

test('only for administrators, and only with dates', async () => {
  // The first request fails because of who asks, the second because its start is not written as a
  // date.
  expect((await ask('tom')).status).toBe(400)
  expect((await ask('mara', 'yesterday')).status).toBe(400)
})
