// @vitest-environment node
import { useBackend } from '@/testing/useBackend'
import { beforeAll, expect, it } from 'vitest'
import { RegistrationDataService } from '@/account/registration/RegistrationDataService'
import type { Calendar } from '@/calendar/data/Calendar'
import { ChannelDataService } from '@/channel/data/channelCache'
import { ContentDataService } from '@/channel/data/ContentDataService'
import { recordCalls } from '@/content/recordCalls'
import { DispatchDefinitionDataService, DocumentDispatchDataService } from '@/dispatch/data/DocumentDispatchDataService'
import { FormDataService } from '@/form/data/FormDataService'
import { createOnce } from '@/group/data/createOnce'
import { TenantDataService } from '@/tenant/TenantDataService'
import { newCmId } from '@/shell/http/newCmId'
import { UserDataService } from '@/user/data/UserDataService'
import { dispatchOf } from '../../../backend/dispatch/dispatch'
import { BaseUrl } from '../config'
import { http } from './http'

const backend = useBackend(undefined, { plain: true })
beforeAll(() => {
  // Mappings are made under dd1 further down. Its owner is written straight into the backend's
  // data, without a request.
  dispatchOf(backend.tenant()).definitions.get('dd1')!.ownerRestriction.userIds.push('u1')
  // Returned so that vitest waits for the sign-in before the first test.
  return backend.signInHere('mara')
})

const people = { userIds: ['u4'], userGroupIds: [] }
const nobody = { userIds: [], userGroupIds: [] }
const roles = { readerRestriction: people, authorRestriction: nobody, ownerRestriction: nobody }
const record = { ...roles, types: [{ color: '#112233', names: { en: 'Kind' } }], entries: [] }
const dispatch = { description: {}, documentMarker: '_', ownerRestriction: people }
const template = { type: 'form', flowType: 'LEVEL_ONE', description: {}, items: [], config: {}, published: false }
/**
 * Only the calendar has its type, because the deletion test reads `id` and `entries` from its
 * answers.
 */
const [calendar, map, link] = [recordCalls<Calendar>('calendar'), recordCalls('mapview'), recordCalls('link')]
const span = { start: '2035-04-07T08:00:00.000Z', end: '2035-04-07T09:00:00.000Z' }
/**
 * The title is a filler: the mapview row puts the words to be counted over it.
 */
const infos = { title: 'Quay', address: 'Quay 4', latitude: 1, longitude: 2 }

type Words = { en: string }
/**
 * The number comes from outside, so that a test can send one record twice under it, or the same
 * words under another.
 */
type Send = (words: Words, cmId: string) => Promise<unknown>

/** Everything that people make: how it is sent, and the list in which it stands then. */
const kinds: [list: string, Send][] = [
  ['group', ({ en }, cmId) => createOnce({ cmId, name: en, ...roles })],
  ['group/admin', ({ en }, cmId) => createOnce({ cmId, name: en, managed: true, ...roles })],
  ['content/calendar/admin', (names, cmId) => calendar.create({ cmId, names, ...record } as never)],
  ['content/mapview/admin', (names, cmId) => map.create({ cmId, names, ...record } as object)],
  ['content/link/admin', (names, cmId) => link.create({ cmId, names, urls: { en: 'https://a.example' } } as object)],
  ['content/calendar', (names, cmId) => calendar.addEntry('k1', { cmId, names, typeId: 'k1t1', ...span })],
  [
    'content/mapview',
    ({ en }, cmId) => map.addEntry('m1', { cmId, typeId: 'm1t1', infos: { en: { ...infos, title: en } } }),
  ],
  ['content/channel/admin', (names, cmId) => ChannelDataService.create({ cmId, names, ...roles } as never)],
  [
    'content/channel/c1/article/draft',
    ({ en }, cmId) => ContentDataService.createArticle('c1', { cmId, languages: { en: { heading: en } } } as never),
  ],
  [
    'content/channel/c1/article/c1a25/comment',
    ({ en }, cmId) => ContentDataService.createArticleComment('c1', 'c1a25', en, [], cmId),
  ],
  ['flow/template/admin', (title, cmId) => FormDataService.createFormTemplate({ cmId, title, ...template } as never)],
  [
    'flow/dispatch/definition/admin',
    (title, cmId) => DispatchDefinitionDataService.create({ cmId, title, ...dispatch } as never),
  ],
  [
    'flow/dispatch/definition/dd1/mapping',
    (title, cmId) =>
      DocumentDispatchDataService.createDocumentDispatchMapping({ cmId, title, dispatchDefinitionId: 'dd1' } as never),
  ],
  [
    'user/usergroup/admin',
    (title, cmId) =>
      UserDataService.createUserGroup({ cmId, title, description: {}, additionalUserIds: ['u4'], readProtection: [] }),
  ],
  [
    'tenant/config/app/search?tenantKey=tellimora',
    (names, cmId) => TenantDataService.createUserProfileCustomField({ cmId, names, type: 'text' } as never),
  ],
]

/** The server does it, and nobody hears of it. */
async function withoutAnswer(work: () => Promise<unknown>) {
  // A single loss wouldn't reach the caller: http repeats what may come twice, and sendOnce makes
  // a second attempt. So every answer has to get lost until the work has failed.
  await backend.cause('lose', { oneIn: 1 })
  await expect(work()).rejects.toMatchObject({ status: 0 })
  await backend.cause('lose', { oneIn: 0 })
}

/**
 * Counts whatever the list holds, whoever put it there, so the words of a test must not stand in
 * it before.
 */
async function countIn(list: string, words: string) {
  // `content/calendar` gives the service `content`, a key of BaseUrl, and the path `/calendar`.
  // For `group` the path is empty.
  const [, service, path] = /^(\w+)(.*)/.exec(list)!
  const { data } = await http.get<unknown>(BaseUrl[service as 'group'].replace(/\/$/, '') + path)
  // The quotes make only whole texts match: "Quince" isn't found in "Quinces". One blank at the
  // end may have been kept. Two matches cut the text into three pieces, hence the - 1.
  return JSON.stringify(data).split(RegExp(`"${words} ?"`)).length - 1
}

it.each(kinds)(
  'what stands in %s is there once, with the last words, though the first answer was lost',
  async (list, send) => {
    // Drawn once for both sends, since a second number would stand for another record.
    const cmId = newCmId()
    await withoutAnswer(() => send({ en: 'Quince' }, cmId))
    expect(await countIn(list, 'Quince')).toBe(1)
    await send({ en: 'Quinces' }, cmId)
    // Where the app has to find the first try itself, sendOnce compares the list with the words
    // kept in `tried`, as "Quinces" can't stand there yet. The old words must be gone, not stand
    // beside the new ones.
    expect([await countIn(list, 'Quince'), await countIn(list, 'Quinces')]).toEqual([0, 1])
  },
)

it('what another tab has sent without hearing of it is there once when this one takes it over', async () => {
  // Both clients belong to the same user, as sentBefore passes over what others have made.
  const other = await backend.openClient('mara', async () => ({
    ...(await import('./newCmId')),
    ...(await import('@/channel/data/ContentDataService')),
  }))
  // The other client draws the number. Had this one drawn it, isDrawnHere would be true, and
  // sendOnce would take its first send for new and not look into the list.
  const post = { cmId: other.newCmId(), languages: { en: { heading: 'Bullace' } } } as never
  await withoutAnswer(() => other.ContentDataService.createArticle('c1', post))
  await ContentDataService.createArticle('c1', post)
  expect(await countIn('content/channel/c1/article/draft', 'Bullace')).toBe(1)
})

it('whoever invites somebody gets the code, though the first answer was lost', async () => {
  // The number is part of the invitee, not drawn within `invite`, so both calls mean the same
  // person.
  const invitee = { cmId: newCmId(), firstname: 'Ada', lastname: 'Quince', alias: 'Quince, Ada', notSearchable: false }
  const invite = () =>
    RegistrationDataService.createAppInvitation({ ...invitee, username: 'ada@demo.example', language: 'en' })
  await withoutAnswer(invite)
  expect(await invite()).toMatchObject({ code: expect.stringMatching(/^\w{6}$/) })
  // Looks at the backend's own users, where a second account would show even if the code were
  // right.
  expect([...backend.tenant().users.values()].filter(({ lastname }) => lastname === 'Quince')).toHaveLength(1)
})

it('people can say the same twice and have the same name, also when the line breaks at the second', async () => {
  const comment = () => ContentDataService.createArticleComment('c1', 'c1a25', 'Damson', [], newCmId())
  const ben = { firstname: 'Ben', lastname: 'Damson', alias: 'Damson, Ben', notSearchable: false, language: 'en' }
  const invite = (username: string) =>
    RegistrationDataService.createAppInvitation({ ...ben, cmId: newCmId(), username })
  await comment()
  // This answer has to arrive: only then does sendOnce keep in `numbers` which id belongs to which
  // number.
  const first = await invite('ben.one@demo.example')
  // Makes the second comment's first POST fail. The next attempt finds the first "Damson" in the
  // list, same author and same words, and may pass over it only because `numbers` has it under
  // another number.
  await backend.cause('fail', { match: 'POST /service/', status: 0, times: 1 })
  await comment()
  expect(await countIn('content/channel/c1/article/c1a25/comment', 'Damson')).toBe(2)
  // Set once more, as `times: 1` was used up by the comment.
  await backend.cause('fail', { match: 'POST /service/', status: 0, times: 1 })
  expect((await invite('ben.two@demo.example')).userId).not.toBe(first.userId)
})

it('nobody notices that one answer was lost when something new was sent', async () => {
  for (const [list, send] of kinds.filter(([name]) => !name.startsWith('tenant'))) {
    // Only answers to a POST are lost, so the look into the list before the second attempt gets
    // through.
    await backend.cause('lose', { match: 'POST /service/' })
    await send({ en: 'Medlar ' }, newCmId()) // phones put a blank behind a word, which the server can take away
    // The list stands on both sides so that a failure names the kind it happened with.
    expect([list, await countIn(list, 'Medlar')]).toEqual([list, 1])
  }
})

it('what was deleted without an answer is deleted, also for whoever asks again after a longer time', async () => {
  const make = async (en: string) => {
    // The answer is the whole calendar, so the new entry is picked out by its name.
    const { entries, id } = await calendar.addEntry('k1', { cmId: newCmId(), names: { en }, typeId: 'k1t1', ...span })
    return [id, entries.findLast(({ names }) => names.en === en)!.entryId] as const
  }
  const [id, first] = await make('Sloe')
  await backend.cause('lose', { match: 'DELETE /service/' })
  // http repeats the DELETE by itself and gets 404, which confirmDeletion turns into a success
  // without data. The caller must get the calendar all the same.
  expect(await calendar.removeEntry(id, first)).toMatchObject({ id, entries: expect.any(Array) })

  const [, second] = await make('Sloe')
  await withoutAnswer(() => calendar.removeEntry(id, second))
  // A call of its own, after the first has failed for good: `unconfirmed` still holds the method
  // and address, so the 404 counts as done.
  expect(await calendar.removeEntry(id, second)).toMatchObject({ id })
  expect(await countIn('content/calendar', 'Sloe')).toBe(0)
  // No deletion of this entry has lost its answer, so its 404 stays an error.
  await expect(calendar.removeEntry(id, 'another')).rejects.toMatchObject({ status: 404 })
})
