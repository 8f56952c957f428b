// @vitest-environment node
import { useBackend } from '@/testing/useBackend'
import { beforeEach, expect, it } from 'vitest'
import { channelsOf } from '../../../backend/channel/channels'
import { allDefinitions } from '../../../backend/dispatch/dispatch'
import { allTemplates } from '../../../backend/form/templates'
import { isUsed, usageKinds } from './usageKinds'

const backend = useBackend()
// The tests change the backend's records in place, so without a reset those changes would reach
// the next test.
beforeEach(async () => {
  await backend.cause('reset')
  await backend.signInHere('mara')
})

const UNUSED = 'ug3'
/**
 * Builds a new object on each call, so no two restrictions share their arrays.
 */
const namesIt = () => ({ userIds: [], userGroupIds: [UNUSED] })

it('finds a group in every role that it can hold, each thing once', async () => {
  // Shows that the group starts out unused, so the later finds come from the changes below.
  expect(await isUsed(UNUSED)).toBe(false)

  const tenant = backend.tenant()
  const channel = [...channelsOf(tenant).values()][0]!
  // Two roles of one channel name the group, yet the channel must be listed once.
  Object.assign(channel, { readerRestriction: namesIt(), ownerRestriction: namesIt() })
  const template = allTemplates(tenant)[0]!
  // The undefined stage checks that a form with a missing recipient list can still be searched.
  template.recipients = { L1: undefined, L2: [{ id: 'l', restriction: namesIt() }] }
  const definition = allDefinitions(tenant)[0]!
  definition.ownerRestriction = namesIt()

  const usages = await Promise.all(usageKinds.map(({ find }) => find(UNUSED)))
  // The order follows `usageKinds`: channels, then forms, then dispatch definitions.
  expect(usages.flat().map(({ id }) => id)).toEqual([channel.id, template.id, definition.id])
  expect(await isUsed(UNUSED)).toBe(true)
})

it('calls no group unused while one kind of things is unknown', async () => {
  // One failing request must make `isUsed` reject; a false would pass for permission to delete.
  await backend.cause('fail', { match: 'GET /service/flow/v1/dispatch/definition/admin', status: 500 })
  await expect(isUsed(UNUSED)).rejects.toBeDefined()
})
