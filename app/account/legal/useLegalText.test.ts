/*
 * Follows a privacy text through changes of the language and of the tenant's settings and through
 * answers without an own text, with only the request stubbed.
 */
import { expect, test, vi } from 'vitest'
import { TenantDataService, type PrivacyTexts } from '@/tenant/TenantDataService'
import { tenant } from '@/tenant/tenantRecord'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { useLegalText } from './useLegalText'

const text = (value: string, lastModified = '2026-01-01T00:00:00.000Z') => ({ value, lastModified })

test('privacy: the standard text and the own one, each in the best language, with the date of the own one', async () => {
  // The German own text is empty, so the English one stands in for it: 'Standard' and 'own' are
  // joined.
  const load = vi.spyOn(TenantDataService, 'getLegalPrivacy').mockResolvedValue({
    defaultPrivacy: { en: text('standard'), de: text('Standard') },
    extraPrivacy: { en: text('own', '2026-05-05T00:00:00.000Z'), de: text('') },
  })
  const privacy = useLegalText('privacy')
  await ZvLanguageService.setLanguage('de')
  await privacy.load()
  expect(privacy.text.value).toEqual({ content: 'Standardown', lastModified: '2026-05-05T00:00:00.000Z' })
  await ZvLanguageService.setLanguage('en')
  expect(privacy.text.value?.content).toBe('standardown')
  // Nothing is loaded again here; the text follows because it is computed from the tenant record.
  tenant.value = { hideDefaultPrivacy: true }
  expect(privacy.text.value?.content).toBe('own')
  expect(load).toHaveBeenCalledTimes(1)

  // Missing, without a language, or markup without words: each counts as no own text, while
  // `hideDefaultPrivacy` is still set.
  for (const extraPrivacy of [undefined, {}, { en: text('<p> </p>') }]) {
    load.mockResolvedValue({ defaultPrivacy: { en: text('standard') }, extraPrivacy } as PrivacyTexts)
    await privacy.load()
    expect(privacy.text.value?.content).toBe('standard') // hidden, it would leave nothing to agree to
  }
})
