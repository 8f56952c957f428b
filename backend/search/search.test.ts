// @vitest-environment node
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import type { FullTextSearchResult } from '@/search/data/FullTextSearchService'
import type { ChatMessage } from '@/group/Group'
import { postsOf } from '../channel/posts'
import { addMessages, messagesOf } from '../chat/messages'
import { allEvents } from '../event/events'
import { formsOf } from '../form/forms'
import { issueToken } from '../frame/tokens'
import { startTestServer } from '../testClient'

/**
 * Tests reach into this server's tenant and change its records directly, then ask over HTTP as a
 * client would.
 */
let server: Awaited<ReturnType<typeof startTestServer>>
beforeAll(async () => {
  server = await startTestServer({ testSwitches: true })
})
// Several tests write the same word, "zwetschge", into stored records. Without a reset before each
// one, the hits of an earlier test would spoil later counts.
beforeEach(() => server.cause('reset'))
afterAll(() => server.stop())

/**
 * The token is issued directly, so any user id can search without signing in. The text has to be
 * encoded, since a typed "&" would otherwise end the parameter.
 */
async function find(userId: string, text: string): Promise<FullTextSearchResult> {
  const tenant = server.tenant()
  const token = issueToken(tenant, tenant.users.get(userId)!)
  return (await server.ask(`/service/content/v1/search?text=${encodeURIComponent(text)}`, { token })).data
}
/** How many hits of each kind somebody gets. */
const count = async (userId: string, text: string) =>
  Object.fromEntries(Object.entries(await find(userId, text)).map(([kind, list]) => [kind, list.length]))

/**
 * The id comes from the content, so equal contents in one group would share an id. Adding the
 * number of messages to the date keeps messages of the same millisecond apart and in their order
 * of writing, which the test with forty messages relies on. Entries in `more` win over the
 * defaults.
 */
const write = (groupId: string, content: string, more: Partial<ChatMessage> = {}) =>
  addMessages(server.tenant(), groupId, [
    {
      id: `x${content}`,
      userId: 'u1',
      content,
      messageType: 'TEXT',
      systemMessage: false,
      creationDate: Date.now() + messagesOf(server.tenant(), groupId).length,
      ...more,
    },
  ])

test('words are found as people read them, the newest first', async () => {
  // Bold type inside a word must not split it, and "&amp;" has to be found as the sign that people
  // see.
  write('g1', '<p>Die <b>Zwet</b>schgen &amp; Pflaumen</p>')
  // Here the word stands only in the address of the link, which nobody reads, so this message must
  // not be a hit.
  write('g1', '<p><a href="https://zwetschgen.example">Obst</a></p>')
  write('g1', '{"zwetschgen":1}', { systemMessage: true })
  expect((await find('u4', 'ZWETSCHGEN  & p')).messages).toMatchObject([{ groupId: 'g1', userId: 'u1' }])
  // Typographic quotes, the long dash and the no-break space have to match their plain forms from
  // a keyboard.
  write('g1', '<p>Plan „Mirabelle“ –\u00a0Teil 1</p>')
  expect((await find('u4', 'plan "mirabelle" - teil 1')).messages).toHaveLength(1)
  // A typed word must lie within the text, so a longer one finds nothing. Blanks alone give no
  // terms, and the answer then has no lists at all.
  expect([await find('u4', 'zwetschgenkuchen'), await find('u4', '  ')]).toEqual([{}, {}])
  // Of forty messages, numbered 0 to 39, the thirty newest come back: 39 down to 10.
  for (let n = 0; n < 40; n++) write('g1', `Kirsche ${n}`)
  const { messages } = await find('u4', 'kirsche')
  expect([messages?.length, messages?.[0]?.content, messages?.at(-1)?.content]).toEqual([
    30,
    'Kirsche 39',
    'Kirsche 10',
  ])
})

test('each word is found for itself, however it is written, and coming events before those that are over', async () => {
  write('g1', '<p>Firma Müller, Hafenstraße: der Lieferschein</p>')
  // The number is found when typed without its blanks.
  write('g1', '<p>Tel. 0171 23 45 678</p>')
  for (const text of [
    'lieferschein mueller',
    'HAFENSTRASSE müller',
    '"firma müller"',
    '01712345678',
    'Mara Lieferschein',
  ])
    expect((await find('u4', text)).messages).toHaveLength(1)
  write('g1', 'Die Linie 5 kommt') // from Mara Lindt
  // The first text is a phrase in the wrong order, the second names somebody who has no part in
  // the message. In the third, "lin" stands in "Linie" but also in "Lindt", and "mara" is a name
  // too. As both terms are names, the message is left out.
  for (const text of ['"lieferschein müller"', 'lieferschein jonas', 'lin, mara'])
    expect(await find('u4', text)).not.toHaveProperty('messages')

  const own = allEvents(server.tenant()).filter(
    (event) => event.groupId === 'g1' && event.published && !event.markedAsTrash,
  )
  const year = new Date().getFullYear()
  // The dates are given out of order, so the expected order can't come from the way the events are
  // stored. `archived` is set as well because the sorting goes by it and not by today's date.
  for (const [index, years] of [2, -2, 1, -1].entries()) {
    const date = { year: year + years, month: 5, day: 1 }
    Object.assign(own[index]!, { name: `Zwetschge ${years}`, selectedDate: date, archived: years < 0 })
  }
  const { events } = await find('u4', 'zwetschge')
  expect(events?.map(({ name }) => name)).toEqual([1, 2, -1, -2].map((years) => `Zwetschge ${years}`))
})

// A record with none of the words in its own texts is passed over before names are looked at, so
// each text needs at least one word of the record itself.
test.each([
  ['articles', 'Parkausweise Neuigkeiten'],
  ['comments', 'Oma Nina'],
  ['documents', 'Speiseplan Neuigkeiten'],
  ['events', 'workshop harbour'],
  ['forms', 'Urlaubsantrag Öztürk'],
] as const)('beside a word of its own others name whose it is, or where: %s by "%s"', async (kind, text) =>
  expect((await find('u4', text))[kind]).toHaveLength(1),
)

test('a post is found by its writer only where it names them', async () => {
  const post = [...postsOf(server.tenant()).values()].find(({ languages }) => languages.de?.heading === 'Parkausweise')!
  const { lastname } = server.tenant().users.get(post.authorUserId)!
  // Both runs change the same stored post, so they have to be awaited one after the other. A kind
  // without hits is missing from the answer, hence undefined and not 0.
  const countWhen = async (showAuthorEnabled: boolean) => {
    post.showAuthorEnabled = showAuthorEnabled
    return (await count('u4', `Parkausweise ${lastname}`)).articles
  }
  expect([await countWhen(true), await countWhen(false)]).toEqual([1, undefined])
})

test('a "<" in a name is no markup: what follows it is found', async () => {
  const event = allEvents(server.tenant()).find(
    ({ groupId, published, markedAsTrash }) => groupId === 'g1' && published && !markedAsTrash,
  )!
  // Names are searched as they stand. Read as rich text, "<Quitte>" would pass for a tag and its
  // word would be lost.
  event.name = 'R&D <Quitte>: wind < 15 m/s, Zwetschge'
  for (const text of ['quitte', 'zwetschge', event.name]) expect(await count('u1', text)).toEqual({ events: 1 })
})

test('what was typed into a form is found, also where its question once had choices', async () => {
  const { forms } = formsOf(server.tenant())
  const form = forms.get('f41')!
  const choices = [{ id: 'o1', index: 0, title: { de: 'Option 1' } }]
  // None of these choices matches the stored value, so the search has to fall back on the typed
  // words.
  forms.set(form.id, { ...form, items: form.items.map((item) => ({ ...item, choices })) })
  expect(await count('u1', 'Licht am Kai')).toEqual({ forms: 1 })
})

test('a campaign is found by whoever has confirmed it, also when only its sender sees it in the menu', async () => {
  const { forms, templates } = formsOf(server.tenant())
  const form = [...forms.values()].find(({ type, flowState }) => type === 'campaign' && flowState === 'CONFIRM')!
  forms.set(form.id, { ...form, title: { de: 'Zwetschge' } })
  // Only the sender keeps the template in the menu. The recipient can then find the campaign only
  // as something already answered.
  templates.get(form.templateId)!.selectRestriction = { userIds: [form.startedBy!], userGroupIds: [] }
  const [recipient] = form.receivers.L1!.userIds
  expect((await find(recipient!, 'zwetschge')).campaigns).toMatchObject([{ id: form.id, assignedToMe: false }])
  // An answered form counts only while its template is published, so the last way to it closes
  // here.
  templates.get(form.templateId)!.published = false
  expect(await count(recipient!, 'zwetschge')).toEqual({})
})

test('documents are found by the place in which they lie, personal ones by that alone', async () => {
  const namesFor = async (text: string) => (await find('u4', text)).documents?.map(({ entry }) => entry.filename)
  const slips = ['Korrektur_P-1004.pdf', 'Abrechnung_P-1004.pdf']
  // The place counts as a personal document's own text, so one word of it is enough, in either
  // language. The files keep the order in which they are stored.
  for (const text of ['Gehaltsabrechnung', 'pay slip']) expect(await namesFor(text)).toEqual(slips)
  expect(await namesFor('safety harbour')).toEqual(['Safety rules for the quay.pdf'])
  // For other files a place only helps beside a word of the file itself.
  expect(await namesFor('project harbour')).toBeUndefined()
})

test('nobody finds what he may not read', async () => {
  const tenant = server.tenant()
  write('r1', 'Zwetschge') // a chat of u1 and u4
  const [post, draft] = [...postsOf(tenant).values()].filter(
    ({ channelId, comments }) => channelId === 'c1' && comments.size,
  )
  // Both posts get the word in heading and comment. Once the second is unpublished, its comment
  // has to vanish with it, which leaves one hit of each kind.
  for (const entry of [post!, draft!]) {
    entry.languages.de!.heading = 'Zwetschge'
    const [first] = entry.comments.values()
    entry.comments.set(first!.commentId, { ...first!, text: '<p>Zwetschge</p>' })
  }
  draft!.published = false
  const event = allEvents(tenant).find(
    ({ groupId, published, markedAsTrash }) => groupId === 'g1' && !published && !markedAsTrash,
  )!
  event.name = 'Zwetschge'
  const form = [...formsOf(tenant).forms.values()].find(({ type, flowState }) => type === 'form' && flowState === 'L1')!
  formsOf(tenant).forms.set(form.id, { ...form, title: { de: 'Zwetschge' } })
  const [processor] = form.receivers.L1!.userIds

  const own = await count('u4', 'zwetschge')
  expect(own).toMatchObject({ messages: 1, articles: 1, comments: 1 })
  expect(await count('u3', 'zwetschge')).not.toHaveProperty('messages')
  expect(own).not.toHaveProperty('events')
  // The unpublished event is hidden from u4 above, yet u1 finds it.
  expect(await count('u1', 'zwetschge')).toHaveProperty('events', 1)
  post!.commentAllowed = false
  expect(await count('u4', 'zwetschge')).not.toHaveProperty('comments')
  expect(await count(processor!, 'zwetschge')).toHaveProperty('forms', 1)
  expect(await count('u20', 'zwetschge')).not.toHaveProperty('forms')
  expect((await server.ask('/service/content/v1/search?text=zwetschge')).status).toBe(401)
})
