// @vitest-environment node
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { StatisticReport } from '@/admin/statistics/StatisticReport'
import { startTestServer } from '../testClient'

let server: Awaited<ReturnType<typeof startTestServer>>
beforeAll(async () => {
  vi.spyOn(console, 'log').mockReturnValue()
  server = await startTestServer()
})
afterAll(() => server.stop())

const dayBefore = (days: number) => new Date(Date.now() - days * 24 * 3600_000).toISOString().slice(0, 10)
async function ask(as: string, start: string, end = dayBefore(0)) {
  const path = `/service/report/v1/statistic?start=${start}&end=${end}&query=ALL`
  return (await server.ask(path, { token: await server.signIn(as) })) as { status: number; data: StatisticReport }
}

test('90 days of figures that fit together and stay the same', async () => {
  const { data } = await ask('mara', dayBefore(400))
  expect(data.days).toHaveLength(90)
  const users = data.days.map(({ userSummary }) => userSummary!)
  const grown = users
    .slice(1)
    .map(({ summary }, index) => summary.confirmedCount - users[index]!.summary.confirmedCount)
  expect(grown).toEqual(users.slice(1).map(({ confirmedCount }) => confirmedCount))
  expect(Math.max(...users.map(({ activeCount }) => activeCount))).toBeLessThanOrEqual(data.countActiveUsers)
  const week = (await ask('mara', dayBefore(7), dayBefore(1))).data.days
  expect(week).toEqual(data.days.slice(-8, -1))
  expect((await ask('mara', '2001-01-01', '2001-02-01')).data.days).toEqual([])
})

test('what people do counts from then on', async () => {
  const today = async () => (await ask('mara', dayBefore(0))).data.days[0]!
  const { messageSummary, userSummary } = await today()
  const token = await server.signIn('mara')
  const message = { content: '<p>Good morning!</p>', cmId: 1 }
  await server.ask('/service/message/v1/group/g1', { method: 'POST', body: message, token })
  const invited = { firstname: 'Ina', lastname: 'Berg', username: 'ina@demo.example' }
  await server.ask('/service/registration/v1/appinvitation', { method: 'POST', body: invited, token })
  expect(await today()).toMatchObject({
    messageSummary: { ...messageSummary, textSentCount: messageSummary!.textSentCount + 1 },
    userSummary: { invitedCount: userSummary!.invitedCount + 1 },
  })
})

test('only for administrators, and only with dates', async () => {
  expect((await ask('tom', dayBefore(30))).status).toBe(400)
  expect((await ask('mara', 'yesterday')).status).toBe(400)
})
