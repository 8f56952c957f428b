// @vitest-environment node
import { useBackend } from '@/testing/useBackend'
import { expect, test, vi } from 'vitest'
import { UploadService } from '@/document/upload/UploadService'
import { UserCacheService } from '@/user/data/UserCacheService'
import { sendPicture } from './sendPicture'

const backend = useBackend()

test('a new picture changes nothing of the profile, although what the app holds of it is old', async () => {
  await backend.signInHere('mara')
  // Loaded before the stored record changes, so the app's copy is outdated when the picture is
  // sent.
  const held = await UserCacheService.reloadUser('u5')
  const stored = backend.tenant().users.get('u5')!
  // `notSearchable` is among the changes because sendPicture writes that setting back: taken from
  // the old copy, it would undo this one.
  Object.assign(stored, { lastname: 'Neumann', custom1: 'P-77', notSearchable: true, lastModified: 'later' })
  const before = { ...stored }
  vi.spyOn(UploadService, 'uploadPortrait').mockResolvedValue({})

  await sendPicture('u5', {} as never)
  expect(stored).toEqual({ ...before, lastModified: expect.any(String) })
  expect(stored.lastModified).not.toBe('later') // the picture's address follows it
  // The object loaded at the start shows the new name, since sendPicture reloads the user.
  expect(held.smallProfile.userDisplayName).toBe('Neumann, Nina')
})
