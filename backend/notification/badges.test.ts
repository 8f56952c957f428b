// @vitest-environment node
import { expect, test } from 'vitest'
import { startTestServer } from '../testClient'
import { newsOf, raiseBadge } from './badges'

test('what happens again after somebody has joined is the newest, and counts once', async () => {
  const server = await startTestServer()
  const tenant = server.tenant()
  const raise = (userIds: string[], id: string) =>
    raiseBadge(tenant, userIds, { topType: 'group', topId: 'new', key: 'eventUpdatedFinalized', id, by: 'u1' })
  raise(['u4'], 'first')
  raise(['u4'], 'second')
  raise(['u4', 'u5'], 'first')
  const { values, lastModified } = newsOf(tenant, 'u4').top('group', 'new').lists.eventUpdatedFinalized!
  expect(values.map(({ id }) => id)).toEqual(['second', 'first'])
  expect(lastModified).toBe(values[1]!.createdAt)
  await server.stop()
})
