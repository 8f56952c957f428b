// @vitest-environment node
import { useBackend } from '@/testing/useBackend'
import { expect, test, vi } from 'vitest'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { UploadDocumentService } from './UploadDocumentService'

const backend = useBackend()

test('the setting for large files counts everywhere but in chats, as the console says', async () => {
  await backend.signInHere('mara')
  // One megabyte is allowed and the file has two, so the setting alone decides wherever it counts.
  const record = { ...TenantConfigurationService.getTenantProperties(), maxDocumentUploadSizeInMb: 1 }
  vi.spyOn(TenantConfigurationService, 'getTenantProperties').mockReturnValue(record)
  const told = vi.spyOn(NotificationFactory, 'error').mockResolvedValue()
  const file = new File([new Uint8Array(2 * 1024 * 1024)], 'Plan.pdf')
  // The same file goes to both places, so only the destination can make the difference. In the
  // chat it must arrive without an error being shown.
  const inChat = UploadDocumentService.addGroupMessageDocumentOnBrowser('g1', file)
  expect((await inChat.done)?.galleryId).toBeTruthy()
  expect(told).not.toHaveBeenCalled()
  // In a channel the upload itself has to fail, with the limit as its reason.
  const inPost = UploadDocumentService.addChannelDocumentOnBrowser('c1', file, false)
  await expect(inPost.done).rejects.toThrow('file_greater_than_allowed')
})
