/*
 * Checks that the appearance settings follow the organisation until the user chooses otherwise,
 * and that the form offers guided tours only under the right conditions. The first test saves and
 * reads back through the settings; the second looks for the label in the form's markup.
 */
import { shallowMount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { BASE_CONFIG } from '@/shell/config'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { tenant } from '@/tenant/tenantRecord'
import { readAppearance, saveAppearance, type Appearance } from './appearance'
import AppearanceForm from './AppearanceForm.vue'

test('who only chooses a theme goes on following the organisation in whether posts show', async () => {
  const record = vi.spyOn(TenantConfigurationService, 'getTenantProperties').mockReturnValue({})
  vi.spyOn(TenantConfigurationService, 'updateTheme').mockReturnValue()
  const before = await readAppearance()
  // showArticles is the same on both sides, so only the theme is stored and the hide flag stays
  // unset.
  saveAppearance({ ...before, theme: 'DARK' }, before)
  record.mockReturnValue({ sliderDisabled: true })
  const now = await readAppearance()
  expect([now.theme, now.showArticles]).toEqual(['DARK', false])
  // Now true differs from false, so the choice is stored and outweighs sliderDisabled.
  saveAppearance({ ...now, showArticles: true }, now)
  expect((await readAppearance()).showArticles).toBe(true)
})

test('guided tours are offered where there are some', async () => {
  const offers = () => {
    const props = { stored: {} as Appearance, closeModal: () => undefined }
    const form = shallowMount(AppearanceForm, { props, global: { renderStubDefaultSlot: true } })
    const isOffered = form.html().includes('Show user guidance')
    form.unmount()
    return isOffered
  }
  await ZvLanguageService.setLanguage('en')
  tenant.value = { userGuidanceEnabled: true }
  // The organisation's wish alone isn't enough: account id and script address are needed too.
  expect(offers()).toBe(false)
  const service = { userGuidanceAccountId: 'abc12', userGuidanceScriptUrl: 'https://x.example/a.js' }
  Object.assign(BASE_CONFIG.settings, service)
  expect(offers()).toBe(true)
  tenant.value = {}
  expect(offers()).toBe(false)
})
