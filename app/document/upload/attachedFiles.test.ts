// @vitest-environment node
import { useBackend } from '@/testing/useBackend'
import { expect, test, vi } from 'vitest'
import { wouldReloadLose } from '@/ui/utilities/leaveWarning'
import { MimeTypeService } from '../data/MimeTypeService'
import { attachedFiles } from './attachedFiles'
import { UploadDocumentService } from './UploadDocumentService'

const backend = useBackend()

test('a reload loses a file on its way, but none that was attached to a message', async () => {
  await backend.signInHere('tom')
  const file = new File(['Words'], 'Plan.pdf')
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
  expect(await isLost(() => attachedFiles.upload(attached, { groupId: 'g1' }))).toBe(false)
  expect(await isLost(() => UploadDocumentService.addGroupMessageDocumentOnBrowser('g1', file).done)).toBe(true)
  expect(wouldReloadLose()).toBe(false)
})

test('a photo that is still made smaller can be cancelled in the list that shows it', async () => {
  await backend.signInHere('mara')
  const draw = vi.fn<() => Promise<never>>(() => new Promise(() => {}))
  vi.stubGlobal('createImageBitmap', draw)
  const file = new File(['Harbour'], 'harbour.jpg', { type: 'image/jpeg' })
  const photo = attachedFiles.attach({ file, fileInfo: MimeTypeService.lookupFileInfo(file.name) })
  const isTaken = attachedFiles.uploadAhead(photo, { channelId: 'c1' })
  await vi.waitFor(() => expect(draw).toHaveBeenCalled())
  UploadDocumentService.cancelUpload(photo)
  expect(await isTaken).toBe(false)
})
