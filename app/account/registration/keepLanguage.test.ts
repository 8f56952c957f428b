// @vitest-environment node
import { useBackend } from '@/testing/useBackend'
import { expect, it, vi } from 'vitest'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { USER_LANGUAGE } from '@/shell/storage/keys'
import { localStore } from '@/shell/storage/localStore'
import { UserCacheService } from '@/user/data/UserCacheService'
import { keepLanguage } from './keepLanguage'

const backend = useBackend(UserCacheService.start)

it('a new user keeps the language of the device when the line is lost right after the registration', async () => {
  await ZvLanguageService.setLanguage('de')
  await backend.signInHere('tom')
  // The three failures use up what `keepLanguage` tries now, so the server still has `en` when it
  // returns. A later request gets through.
  await backend.cause('fail', { match: 'PUT /service/user/v1/u4/language', times: 3 })
  await keepLanguage()
  expect(backend.tenant().users.get('u4')!.language).toBe('en')

  // Coming online runs what `keepLanguage` left with `onResumeOrOnline`: itself again, with the
  // language and user id of the first call, so nobody else's record is changed.
  window.dispatchEvent(new window.Event('online'))
  await vi.waitFor(() => expect(backend.tenant().users.get('u4')!.language).toBe('de'))
  await vi.waitFor(() => expect(localStore.read(USER_LANGUAGE)).toBe('"de"')) // the next start begins in it
  // Reading the user again must not bring `en` back.
  await UserCacheService.getCurrentUser(true)
  expect(ZvLanguageService.getLanguage()).toBe('de')
})
