/*
 * Checks which picked files reach the crop dialog, which are read as they are and which are
 * refused. Dialog and error notice are mocks, so the tests judge `browserUpload` by its result and
 * by the calls that these two have received.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { NotificationFactory } from '../modal/NotificationFactory'
import { ZvModalService } from '../modal/ZvModalService'
import { ImageCropService } from './ImageCropService'

const showImageCrop = vi.fn<() => Promise<string>>(async () => 'data:cropped')
const error = vi.spyOn(NotificationFactory, 'error').mockResolvedValue()
// Clears the recorded calls but keeps what the mocks answer, so each test counts from zero.
beforeEach(() => {
  vi.clearAllMocks()
  Object.assign(ZvModalService, { showImageCrop })
})

const upload = (file: File | undefined, mimeType = '', isImage = true, errors: { $error: string }[] = []) =>
  ImageCropService.browserUpload(file, errors, 'square', true, { mimeType, isImage })
const file = (type: string) => new File(['GIF'], 'picture', { type })

test('crops a picture in its own format, but never a GIF', async () => {
  expect(await upload(file('image/png'), 'image/png')).toBe('data:cropped')
  expect(showImageCrop).toHaveBeenCalledWith(
    expect.objectContaining({
      cropAreaType: 'square',
      resultImageFormat: 'image/png',
      furtherDocumentsAfterThis: true,
    }),
  )
  // The file's three bytes 'GIF' are R0lG in base64, so the content came through unchanged.
  expect(await upload(file('image/gif'), 'image/gif')).toBe('data:image/gif;base64,R0lG')
  // The one call is that of the PNG above.
  expect(showImageCrop).toHaveBeenCalledOnce()
})

test.each([
  ['too large', undefined, [{ $error: 'maxSize' }], ['common.notification.body.error.file_too_large']],
  ['nothing picked', undefined, [], []],
  ['no picture', file('text/plain'), [], ['common.imageupload.notification.body.error.invalid_image_format']],
])('refuses: %s', async (_, picked, errors, messages) => {
  // The rejection carries no reason; only the notice tells the user why.
  await expect(upload(picked, 'text/plain', false, errors)).rejects.toBeUndefined()
  expect(error.mock.calls.map(([body]) => body)).toEqual(messages)
  expect(showImageCrop).not.toHaveBeenCalled()
})
