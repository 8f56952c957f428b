/*
 * Checks where navigateToNotificationCause leads. The places that can be opened are replaced by
 * recorders that write one line each into the shared list opened, and each case compares that list
 * with the lines it expects. The news are started for real, so the way from an entry's type to its
 * target is the one under test.
 */
import { expect, test, vi } from 'vitest'
import { ArticleService } from '@/channel/ArticleService'
import { channelNews } from '@/channel/news'
import { dispatchNews } from '@/dispatch/news'
import * as eventStore from '@/event/data/eventStore'
import { eventNews } from '@/event/news'
import { FormCacheService } from '@/form/data/FormCacheService'
import { formTemplates } from '@/form/data/formTemplates'
import { formNews } from '@/form/news'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import { groupNews } from '@/group/news'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import { NavigationService } from '@/navigation/NavigationService'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import type { NotificationHistoryEntry } from '@/shell/Badge'
import { navigateToNotificationCause } from './openNotification'

const opened: string[] = []
/**
 * Makes a recorder that joins its name and arguments with spaces: note('post')('c1', 'a1', true)
 * adds "post c1 a1 true".
 */
const note =
  (name: string) =>
  (...target: unknown[]) =>
    void opened.push([name, ...target].join(' '))
vi.spyOn(NavigationService, 'navigateToGroup').mockImplementation(note('group'))
vi.spyOn(NavigationService, 'navigateToGroupDocumentsTab').mockImplementation(note('documents'))
vi.spyOn(NavigationService, 'navigateToGroupEventTab').mockImplementation(note('events'))
vi.spyOn(NavigationService, 'navigateToMyDocuments').mockImplementation(note('my documents'))
// An undefined third argument would be joined as nothing, so the expected "false" demands that the
// flag is really passed.
vi.spyOn(ArticleService, 'showArticle').mockImplementation(async (channelId, postId, opening) =>
  note('post')(channelId, postId, opening?.scrolltoLastComment),
)
vi.spyOn(GroupCacheService, 'getGroupWrapper').mockImplementation((id) => ({ group: { id } }) as never)
vi.spyOn(eventStore, 'find').mockImplementation((_groupId, id) =>
  id === 'gone' ? undefined : ({ event: { id } } as never),
)
const showEvent = vi.fn<typeof ZvModalService.showEventDetails>(async ({ groupWrapper, eventWrapper }) =>
  note('event')(groupWrapper.group.id, eventWrapper.event.id),
)
// Assigned instead of spied on, since vi.spyOn needs a method that already exists. The constant
// lets the last test make it fail once.
Object.assign(ZvModalService, { showEventDetails: showEvent })
vi.spyOn(formTemplates, 'find').mockImplementation((id) =>
  id === 'gone' ? undefined : ({ formDisplayName: id, formTemplate: { type: 'form' } } as never),
)
vi.spyOn(FormCacheService, 'showForm').mockImplementation(async (...target) => note('form')(...target))
for (const news of [groupNews, eventNews, channelNews, formNews, dispatchNews]) news.start()

/**
 * Splits an entry into up to five words; those left out are undefined. In "channel c1
 * articleCommentNew k1 a1" the comment is k1 and its post a1, which is what opens.
 */
const open = (entry: string) => {
  const [topType, topId, type, id, parentId] = entry.split(' ')
  // Emptied in place, because the recorders hold on to this same array.
  opened.length = 0
  return navigateToNotificationCause({ topType, topId, type, id, parentId, seen: true } as NotificationHistoryEntry)
}

// An empty list means that nothing opens and nothing is thrown: for an event or template that is
// gone, and for types that no news knows.
test.each([
  ['group g1 messageNew', ['group g1']],
  ['group g1 galleryDocumentUnread d1', ['documents g1']],
  ['group g1 eventNew e1', ['event g1 e1']],
  ['group g1 eventNew gone', []],
  ['group g1 somethingNew x', []],
  ['channel c1 articlePublished a1', ['post c1 a1 false']],
  ['channel c1 articleCommentNew k1 a1', ['post c1 a1 true']],
  ['channel c1 somethingNew k1 a1', []],
  ['form t1 templateFormConfirm f1', ['form f1']],
  ['form gone templateFormConfirm f1', []],
  ['dispatch x anything', ['my documents']],
])('%s leads to %j', async (entry, expected) => {
  await open(entry)
  expect(opened).toEqual(expected)
})

// The promise must still resolve although the dialog rejects; the user is told once instead.
test('an event that fails to open is reported', async () => {
  vi.spyOn(zvRemoteLogger, 'error').mockReturnValue()
  const told = vi.spyOn(NotificationFactory, 'unexpectedError').mockReturnValue(undefined)
  showEvent.mockRejectedValueOnce(new Error('broken'))
  await open('group g1 eventNew e1')
  expect(told).toHaveBeenCalledOnce()
})
