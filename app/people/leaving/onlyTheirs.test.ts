// @vitest-environment node
import { useBackend } from '@/testing/useBackend'
import { beforeEach, expect, it } from 'vitest'
import { calendarsOf } from '../../../backend/calendar/calendarService'
import { channelsOf } from '../../../backend/channel/channels'
import { dispatchOf } from '../../../backend/dispatch/dispatch'
import { allTemplates } from '../../../backend/form/templates'
import { mapsOf } from '../../../backend/place/mapService'
import { findOnlyTheirs } from './onlyTheirs'

const backend = useBackend()
// The cases change shared records, and each expects to find nothing at its start, so the backend
// is reset before every one.
beforeEach(async () => {
  await backend.cause('reset')
  await backend.signInHere('mara')
})

const LEAVER = 'u12'
const people = (userIds: string[], userGroupIds: string[] = []) => ({ userIds, userGroupIds })
/**
 * Two people leave together, u12 and u11. A kind without a result would put undefined into the
 * list, and the exact comparisons below would notice it.
 */
const found = async () => (await findOnlyTheirs([LEAVER, 'u11'])).flatMap((kind) => kind.found?.map(({ id }) => id))

// Somebody counts as looking after a thing only if they stay and can still act: u5 is deactivated
// and u6 deleted in every case, and u11 leaves too. A user group is enough to keep a thing from
// being found.
it.each([
  ['alone', people([LEAVER]), true],
  ['with a colleague', people([LEAVER, 'u4']), false],
  ['with somebody who was deactivated', people([LEAVER, 'u5']), true],
  ['with somebody who was deleted', people([LEAVER, 'u6']), true],
  ['with somebody who goes as well', people([LEAVER, 'u11']), true],
  ['with a user group', people([LEAVER], ['ug1']), false],
  ['not at all', people(['u5']), false],
])('finds what somebody looks after %s: %o', async (_, restriction, isFound) => {
  // Nothing is found beforehand, so whatever turns up later comes from the restrictions set here.
  expect(await found()).toEqual([])
  const tenant = backend.tenant()
  tenant.users.get('u5')!.enabled = false
  tenant.users.get('u6')!.state = 'DELETED'
  const channel = [...channelsOf(tenant).values()][0]!
  const group = [...tenant.groups.values()].find(({ managed }) => managed)!
  const template = allTemplates(tenant).find(({ type }) => type === 'form')!
  const userGroup = [...tenant.userGroups.values()][0]!
  const calendar = [...calendarsOf(tenant).values()][0]!
  const map = [...mapsOf(tenant).values()][0]!
  for (const record of [channel, group, calendar, map]) record.ownerRestriction = restriction
  const { definitions } = dispatchOf(tenant)
  const definition = { ...[...definitions.values()][0]!, ownerRestriction: restriction }
  definitions.set(definition.id, definition)
  template.recipients = { L2: [{ id: 'l', restriction }] }
  const surveys = allTemplates(tenant).filter(({ type }) => type === 'survey')
  for (const survey of surveys) Object.assign(survey, { startRestriction: restriction, recipients: {} })
  // All surveys get the restriction, but only the published ones are expected in the result.
  const sent = surveys.filter(({ published }) => published)
  // Members are taken from the user ids alone. In the case with "ug1" the leaver is therefore the
  // only member, and this user group is found while everything else is not.
  Object.assign(userGroup, { additionalUserIds: restriction.userIds, userVisibility: undefined })
  // The order matters, as the lists are compared exactly: it is the order in which the kinds are
  // returned, with user groups last.
  const all = [channel, group, ...sent, template, calendar, map, definition].map(({ id }) => id)
  // A user group holds no others.
  const isOnlyMember = isFound || restriction.userGroupIds.length > 0
  expect(await found()).toEqual([...(isFound ? all : []), ...(isOnlyMember ? [userGroup.id] : [])])
})

// The colleague u4 is a recipient in all three cases, and yet the form is found when the leaver's
// address is the only one: addresses are judged apart from people. One shared address beside it is
// enough for the form to be left out.
it.each([
  ['their address', ['Lars@Demo.example'], true],
  ['a shared one', ['office@demo.example'], false],
  ['both', ['Lars@Demo.example', 'office@demo.example'], false],
])('finds a form that is mailed to %s', async (_, emails, isFound) => {
  const template = allTemplates(backend.tenant()).find(({ type }) => type === 'form')!
  template.recipients = { CONFIRM: [{ id: 'l', restriction: { ...people(['u4']), emails } }] }
  expect(await found()).toEqual(isFound ? [template.id] : [])
})

it('leaves out what can’t be loaded', async () => {
  const channel = [...channelsOf(backend.tenant()).values()][0]!
  channel.ownerRestriction = people([LEAVER])
  // One failing request must not spoil the whole search: the channel is still found, and the call
  // doesn't reject.
  await backend.cause('fail', { match: 'GET /service/flow/v1/template/admin', status: 500 })
  expect(await found()).toEqual([channel.id])
})
