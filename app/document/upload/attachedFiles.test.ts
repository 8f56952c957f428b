// @vitest-environment node
import { useBackend } from '@/testing/useBackend'
import { expect, test, vi } from 'vitest'
import { later } from '@/testing/later'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { wouldReloadLose } from '@/ui/utilities/leaveWarning'
import { MimeTypeService } from '../data/MimeTypeService'
import * as attachedFiles from './attachedFiles'
import { UploadDocumentService } from './UploadDocumentService'

const backend = useBackend()

test('a reload loses a file on its way, but none that was attached to a message', async () => {
  await backend.signInHere('tom')
  const file = new File(['Words'], 'Plan.pdf')
  // Looks while the request is held: `asked` makes sure that the upload has reached the server,
  // and the answer is released only after the check, since the warning ends with the upload.
  const isLost = async (begin: () => Promise<unknown>) => {
    const answer = await backend.hold('POST /service/document')
    const done = begin()
    await answer.asked()
    const wouldLose = wouldReloadLose()
    await answer.release()
    await done
    return wouldLose
  }
  const attached = attachedFiles.attach({ file, fileInfo: MimeTypeService.lookupFileInfo(file.name) })
  // Both uploads go through `addGroupMessageDocumentOnBrowser`, but only the attached file brings
  // a record with it, whose `keptAs` names the kept copy.
  expect(await isLost(() => attachedFiles.upload(attached, { groupId: 'g1' }))).toBe(false)
  expect(await isLost(() => UploadDocumentService.addGroupMessageDocumentOnBrowser('g1', file).done)).toBe(true)
  expect(wouldReloadLose()).toBe(false)
})

test('a photo can be cancelled while it gets smaller; without one that can’t be read words go out, but no form', async () => {
  await backend.signInHere('mara')
  vi.spyOn(NotificationFactory, 'error').mockResolvedValue()
  // Drawing hangs on this one promise, so the photo stays in preparation until the test rejects
  // it.
  const drawn = later<never>()
  const draw = vi.fn<() => Promise<never>>(() => drawn.promise)
  vi.stubGlobal('createImageBitmap', draw)
  const file = new File(['Harbour'], 'harbour.jpg')
  const picked = { file, fileInfo: MimeTypeService.lookupFileInfo(file.name) }
  const photo = attachedFiles.attach(picked)
  const isTaken = attachedFiles.uploadAhead(photo, { channelId: 'c1' })
  // Without this wait the cancellation could come before the drawing has begun, and the test would
  // miss the case it is for.
  await vi.waitFor(() => expect(draw).toHaveBeenCalled())
  UploadDocumentService.cancelUpload(photo)
  expect(await isTaken).toBe(false)

  // Each later call of `draw` gets the same rejected promise, so both uploads below meet a picture
  // that can't be read. The first needs a newly attached record, as the other was cancelled; it
  // resolves with nothing, while the form's upload rejects.
  drawn.reject(new Error('It is no picture'))
  expect(await attachedFiles.upload(attachedFiles.attach(picked), { channelId: 'c1' })).toBeUndefined()
  const inForm = UploadDocumentService.addPickedFormDocument({ templateId: 't2', formId: 'f22' }, picked)
  await expect(inForm.done).rejects.toThrow('no picture')
})
