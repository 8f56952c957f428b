import { expect, test, vi } from 'vitest'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { subjects } from '@/shell/subjects'
import { NavigationService } from '@/navigation/NavigationService'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import type { NotificationHistoryEntry } from '@/shell/Badge'
import { navigateToNotificationCause } from './openNotification'

const opened: string[] = []
const note =
  (name: string) =>
  (...target: unknown[]) =>
    void opened.push([name, ...target].join(' '))
vi.spyOn(NavigationService, 'navigateToGroup').mockImplementation(note('group'))
vi.spyOn(NavigationService, 'navigateToGroupDocumentsTab').mockImplementation(note('documents'))
vi.spyOn(NavigationService, 'navigateToGroupEventTab').mockImplementation(note('events'))
vi.spyOn(NavigationService, 'navigateToMyDocuments').mockImplementation(note('my documents'))
Object.assign(subjects, {
  channel: { nameOf: () => undefined, findPost: () => undefined, showArticle: note('post') },
  event: {
    nameOf: () => undefined,
    showDetails(groupId: string, eventId: string) {
      if (eventId === 'gone') return undefined
      note('event')(groupId, eventId)
      return eventId === 'broken' ? Promise.reject(new Error(eventId)) : Promise.resolve()
    },
  },
  form: {
    templateOf: (id: string) => (id === 'gone' ? undefined : { name: id, type: 'form' }),
    showForm: note('form'),
  },
})

const open = (entry: string) => {
  const [topType, topId, type, id, parentId] = entry.split(' ')
  opened.length = 0
  return navigateToNotificationCause({ topType, topId, type, id, parentId, seen: true } as NotificationHistoryEntry)
}

test.each([
  ['group g1 messageNew', ['group g1']],
  ['group g1 galleryDocumentUnread d1', ['documents g1']],
  ['group g1 eventNew e1', ['event g1 e1']],
  ['group g1 eventNew gone', []],
  ['group g1 somethingNew x', []],
  ['channel c1 articlePublished a1', ['post c1 a1 false']],
  ['channel c1 articleCommentNew k1 a1', ['post c1 a1 true']],
  ['channel c1 somethingNew k1 a1', []],
  ['form t1 templateFormConfirm f1', ['form t1 f1']],
  ['form gone templateFormConfirm f1', []],
  ['dispatch x anything', ['my documents']],
])('%s leads to %j', async (entry, expected) => {
  await open(entry)
  expect(opened).toEqual(expected)
})

test('an event that fails to open is reported', async () => {
  vi.spyOn(zvRemoteLogger, 'error').mockReturnValue()
  const told = vi.spyOn(NotificationFactory, 'unexpectedError').mockReturnValue(undefined)
  await open('group g1 eventNew broken')
  expect(told).toHaveBeenCalledOnce()
})
