/*
 * Works the details form through its controller, with no dialog on screen: the tests set fields of
 * the live `details`, call `editor.save()` and look at what reaches `close`. Details of a new
 * document go straight to `close`, while those of a stored one have to pass `updateDocument`
 * first. The last test is about `withFirstTime` alone, which gives a chosen day its time.
 */
import { expect, test, vi } from 'vitest'
import { appEvents } from '@/shell/events'
import { writtenWords } from '@/shell/session/writtenWords'
import { ZvDocumentCacheService } from '../data/ZvDocumentCacheService'
import { withFirstTime } from '@/ui/date-choice/firstTime'
import { useDocumentUploadDetailsController } from './DocumentUploadDetailsController'

test('the first due date brings a reminder, another one keeps what was chosen, none removes all', async () => {
  const close = vi.fn<() => void>()
  const { details, editor } = useDocumentUploadDetailsController({ title: 'Plan' }, close)
  details.important = true
  details.dueDate = '2026-05-01T10:00:00.000Z'
  expect(details.reminders).toEqual([{ hours: 48 }])
  details.reminders = [{ hours: 2 }]
  details.dueDate = '2026-05-02T10:00:00.000Z'
  expect(details.reminders).toEqual([{ hours: 2 }])
  // A document that isn't important goes out without its due date, but the reminders stay in the
  // result.
  details.important = false
  await editor.save()
  const result = { title: 'Plan', comment: '', important: false, dueDate: undefined, reminders: [{ hours: 2 }] }
  expect(close).toHaveBeenCalledWith(result)
  details.dueDate = undefined
  expect(details.reminders).toEqual([])

  // Forgets the call of the first save, which would otherwise count below.
  close.mockClear()
  details.title = ''
  await editor.save()
  expect(close).not.toHaveBeenCalled()
})

test('a stored document keeps the extension of its file; the form stays until the changes are saved', async () => {
  const update = vi.spyOn(ZvDocumentCacheService, 'updateDocument').mockResolvedValueOnce(false)
  const stored = { galleryId: 'd1', groupId: 'g1', filename: 'Old.name.pdf', filenameWithoutExtension: 'Old.name' }
  const close = vi.fn<() => void>()
  const { details, editor } = useDocumentUploadDetailsController({ documentMetaData: stored }, close)
  details.title = 'New.v2'
  await editor.save()
  expect(close).not.toHaveBeenCalled()
  update.mockResolvedValueOnce(true)
  await editor.save()
  expect(close).toHaveBeenCalledOnce()
  // Only the part after the last dot is the extension: "Old.name.pdf" gives ".pdf", and the dot in
  // "New.v2" stays part of the title.
  expect(update.mock.calls[0]!.slice(0, 3)).toEqual(['g1', 'd1', 'New.v2.pdf'])
  expect(stored.filenameWithoutExtension).toBe('Old.name')
})

test('what was typed about a stored document is there again when something else has closed the dialog', () => {
  writtenWords.belongTo('u1')
  const open = (galleryId: string) => useDocumentUploadDetailsController({ documentMetaData: { galleryId } }, vi.fn())
  open('d1').details.comment = 'For all'
  appEvents.send('close-all-modals')
  // "d2" is opened first and has to be empty: what was typed is kept for each document by itself.
  expect(['d2', 'd1'].map((id) => open(id).details.comment)).toEqual(['', 'For all'])
})

test('a chosen day gets a time that is still to come', () => {
  // Months count from 0, so 4 is May.
  const at = (day: number, hour: number, minute = 0) => new Date(2026, 4, day, hour, minute)
  expect(withFirstTime(at(3, 0), at(1, 10, 50))).toEqual(at(3, 12))
  // At 23:00 noon has passed, so today gets its last minute instead of 12:00.
  expect(withFirstTime(at(1, 0), at(1, 23))).toEqual(at(1, 23, 59))
})
