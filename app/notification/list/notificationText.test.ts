/*
 * Checks the sentences that descriptionOf builds and the person that originatorOf names, with the
 * real news of groups, events, channels, forms and dispatch started and the data beneath them
 * replaced by spies. Texts and news start once, while the data is put back before each test and
 * the news forget what they have loaded. Tests about posts call load before they compare names,
 * because descriptionOf answers at once and can only tell what is already held.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { ChannelCacheService } from '@/channel/data/ChannelCacheService'
import { ContentDataService } from '@/channel/data/ContentDataService'
import { channelNews } from '@/channel/news'
import { dispatchNews } from '@/dispatch/news'
import type { EventWrapper } from '@/event/data/Event'
import * as eventStore from '@/event/data/eventStore'
import { eventNews } from '@/event/news'
import { formTemplates } from '@/form/data/formTemplates'
import { formNews } from '@/form/news'
import { groupNews } from '@/group/news'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import type { NotificationHistoryEntry } from '@/shell/Badge'
import { allNews } from '@/shell/News'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import type { GroupWrapper } from '@/group/GroupWrapper'
import { descriptionOf, originatorOf } from './notificationText'

/**
 * Members go into the owners' list and the other two lists stay empty, so the group has exactly
 * the people passed in. Their number matters when rapid is true: r2 with two members expects
 * "wrote you a message", r3 with three expects "wrote a message in the chat".
 */
const group = (displayName: string, members: string[], rapid = false) => {
  const nobody = { userIds: [], userGroupIds: [] }
  const ownerRestriction = { userIds: members, userGroupIds: [] }
  return {
    displayName,
    group: { rapid, ownerRestriction, authorRestriction: nobody, readerRestriction: nobody },
  } as unknown as GroupWrapper
}
/**
 * The ampersand and angle brackets test the escaping: put into the markup as it is, <Chips> would
 * become an element and vanish from the text that is compared.
 */
const groups: Record<string, GroupWrapper> = {
  g1: group('Fish & <Chips>', ['u1', 'u2', 'u3']),
  r2: group('Mara', ['u1', 'u2'], true),
  r3: group('Mara & Lea', ['u1', 'u2', 'u3'], true),
}
const post = (articleId: string, heading: string, showAuthorEnabled: boolean) => ({
  articleId,
  channelId: 'c1',
  languages: { en: { heading } } as never,
  showAuthorEnabled,
})
/**
 * Months count from 0, so month 0 and day 14 are expected as "Tue, Jan 14, 2031".
 */
const rehearsal = (id: string, day: number) =>
  ({ event: { id, name: 'Rehearsal', selectedDate: { year: 2031, month: 0, day } } }) as EventWrapper
const findPosts = vi.spyOn(ContentDataService, 'findArticleInfos')

beforeAll(async () => {
  await ZvLanguageService.start()
  for (const news of [groupNews, eventNews, channelNews, formNews, dispatchNews]) news.start()
})
beforeEach(() => {
  vi.spyOn(GroupCacheService, 'getGroupWrapper').mockImplementation((id) => groups[id ?? ''])
  eventStore.events.g1 = [rehearsal('e2', 7), rehearsal('e3', 14)]
  // e1 is found in whichever group is asked, so g1 and r3 can both tell of the picnic. Other ids
  // are looked up in the group's own list: e3 is there, e9 isn't and counts as gone.
  vi.spyOn(eventStore, 'find').mockImplementation((groupId, id) =>
    id === 'e1'
      ? ({ event: { name: 'Picnic' } } as never)
      : eventStore.events[groupId]?.find(({ event }) => event.id === id),
  )
  eventStore.metaData.eventsLoadingState = 'loaded'
  eventStore.archived.g1 = []
  vi.spyOn(ChannelCacheService, 'getChannelWrapper').mockReturnValue({ name: 'News' } as never)
  // The id of the template doubles as its type here: an entry about "survey" gets a survey and
  // reads "declined the survey Leave", while "gone" finds nothing and ends as "[Deleted]".
  vi.spyOn(formTemplates, 'find').mockImplementation((type) =>
    type === 'gone' ? undefined : ({ formDisplayName: 'Leave', formTemplate: { type } } as never),
  )
  // The reset also drops the calls counted so far; the test that compares the whole list of calls
  // relies on that.
  findPosts.mockReset().mockResolvedValue([post('p1', 'Signed', true), post('p2', 'Unsigned', false)])
  // Names held from an earlier test would keep p1 from being asked for again, and the failing
  // answers below would then go unnoticed.
  for (const news of allNews) news.forget?.()
})
/**
 * Hands the same entries to all news, each of which picks its own. News without a load give
 * undefined, which Promise.all takes as done.
 */
const load = (entries: NotificationHistoryEntry[]) => Promise.all(Array.from(allNews, (news) => news.load?.(entries)))
/**
 * The extra fields come last and so replace the defaults: an originatorUserId of undefined takes
 * the person u2 away again.
 */
const entry = (topType: string, topId: string, type: string, more: object = {}) =>
  ({ topType, topId, type, id: 'x', originatorUserId: 'u2', ...more }) as NotificationHistoryEntry
/**
 * Reads the markup back through an element, so that entities and tags turn into what a reader
 * sees.
 */
const plain = (html: string) => Object.assign(document.createElement('p'), { innerHTML: html }).textContent

// For a new member the id is compared with the originator u2: u3 was invited by somebody else, u2
// has joined by himself.
test.each([
  ['group', 'r2', 'messageNew', {}, 'wrote you a message'],
  ['group', 'r3', 'messageNew', {}, 'wrote a message in the chat'],
  ['group', 'g1', 'messageNew', {}, 'wrote a message in group Fish & <Chips>'],
  ['group', 'g1', 'memberNew', { id: 'u3' }, 'invited a new member in group Fish'],
  ['group', 'g1', 'memberNew', { id: 'u2' }, 'joined group Fish'],
  ['group', 'g1', 'eventNew', { id: 'e1' }, 'created the new event Picnic in group'],
  ['group', 'r3', 'eventNew', { id: 'e1' }, 'created the new event Picnic in chat Mara & Lea'],
  ['group', 'r3', 'galleryDocumentNew', {}, 'uploaded a document in chat Mara & Lea'],
  ['group', 'g1', 'eventCanceled', { id: 'e3' }, 'canceled the event Rehearsal (Tue, Jan 14, 2031) in group'],
  ['group', 'g1', 'eventCanceled', { id: 'e9' }, 'canceled the event - doesn’t exist anymore -'],
  ['group', 'g1', 'eventUpdatedFinalizedParticipationStateMaybe', { id: 'e1' }, 'is maybe attending event Picnic'],
  [
    'group',
    'g1',
    'eventUpdatedFinalizedParticipationStateYesAdditionalPeople',
    { id: 'e1' },
    'brings additional people in group',
  ],
  ['form', 'form', 'templateFormAssignment', {}, 'has sent a form Leave'],
  ['form', 'form', 'templateFormAssignment', { originatorUserId: undefined }, 'A form Leave has been submitted'],
  ['form', 'survey', 'templateFormCancel', {}, 'declined the survey Leave'],
  ['form', 'gone', 'templateFormConfirm', {}, '[Deleted]'],
  ['dispatch', 'd1', 'dispatchMappingEntryNew', {}, 'You have a new personal document.'],
])('%s %s, %s %o: %s', (topType, topId, type, more, text) => {
  expect(plain(descriptionOf(entry(topType, topId, type, more)))).toContain(text)
})

// The comment names its post by parentId, so p2 is wanted twice but asked for once. The answer
// holds no p9, which is therefore told as gone.
test('posts are named in one call; the author only shows where the post shows him', async () => {
  const signed = entry('channel', 'c1', 'articlePublished', { id: 'p1' })
  const unsigned = entry('channel', 'c1', 'articlePublished', { id: 'p2' })
  const comment = entry('channel', 'c1', 'articleCommentNew', { parentId: 'p2' })
  const gone = entry('channel', 'c1', 'articleReactionNew', { parentId: 'p9' })
  expect(descriptionOf(comment)).toContain('loading…')
  await load([signed, unsigned, comment, gone])

  expect([signed, unsigned, comment, gone].map((one) => plain(descriptionOf(one)))).toEqual([
    'published a new post Signed in channel News',
    'A new post Unsigned was published in channel News',
    'commented on post Unsigned in channel News',
    'liked post - doesn’t exist anymore - in channel News',
  ])
  // Post p2 hides its author, but whoever comments on it is still named.
  expect([signed, unsigned, comment].map(originatorOf)).toEqual(['u2', undefined, 'u2'])
  expect(findPosts.mock.calls).toEqual([[['p1', 'p2', 'p9']]])
})

test.each([
  [404, '- doesn’t exist anymore -'],
  [500, 'Loading error'],
])('posts that answer %i are called "%s"', async (status, name) => {
  vi.spyOn(zvRemoteLogger, 'error').mockReturnValue()
  // Fails a single call. As load is awaited without a catch, the test also shows that the failure
  // doesn't get out of it.
  findPosts.mockRejectedValueOnce({ status })
  const reaction = entry('channel', 'c1', 'articleReactionNew', { parentId: 'p1' })
  await load([reaction])
  expect(plain(descriptionOf(reaction))).toContain(name)
})
