/*
 * Sends single files through browserUpload with cropping switched on and checks what comes back: a
 * cropped picture, a GIF as it was, or nothing and an error message. Preparation, crop dialog and
 * message are replaced, so no test waits for a user.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import { BrowserUploadService } from './BrowserUploadService'

vi.mock('./preparePicture', () => ({ preparePicture: async (file: File) => file }))
const showImageCrop = vi.fn<typeof ZvModalService.showImageCrop>(async () => 'data:cropped')
const error = vi.spyOn(NotificationFactory, 'error').mockResolvedValue()
beforeEach(() => {
  // Forgets earlier calls, on which the counts below depend, but keeps what the mocks return.
  vi.clearAllMocks()
  Object.assign(ZvModalService, { showImageCrop })
})

/**
 * Each file holds the same three letters and no type, so only its name tells them apart. "R0lG"
 * below is "GIF" in base64.
 */
const upload = async (name: string) => {
  const options = { onlyImages: true, cropImages: true, cropAreaType: 'square' } as const
  return (await BrowserUploadService.browserUpload([new File(['GIF'], name)], options)).map(({ file }) => file)
}

test('crops a picture in its own format, but never a GIF', async () => {
  expect(await upload('logo.png')).toEqual(['data:cropped'])
  expect(showImageCrop.mock.lastCall![0]).toMatchObject({ cropAreaType: 'square', resultImageFormat: 'image/png' })
  expect(await upload('dance.gif')).toEqual(['data:image/gif;base64,R0lG'])
  expect(showImageCrop).toHaveBeenCalledOnce()
})

test('what is no picture is refused, and the user is told', async () => {
  expect(await upload('plan.txt')).toEqual([])
  expect(error).toHaveBeenCalledOnce()
  expect(showImageCrop).not.toHaveBeenCalled()
})
