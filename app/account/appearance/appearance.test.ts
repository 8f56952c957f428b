import { expect, test, vi } from 'vitest'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { readAppearance, saveAppearance } from './appearance'

test('who only chooses a theme goes on following the organisation in whether posts show', async () => {
  const record = vi.spyOn(TenantConfigurationService, 'getTenantProperties').mockReturnValue({})
  vi.spyOn(TenantConfigurationService, 'updateTheme').mockReturnValue()
  const before = await readAppearance()
  saveAppearance({ ...before, theme: 'DARK' }, before)
  record.mockReturnValue({ sliderDisabled: true })
  const now = await readAppearance()
  expect([now.theme, now.showArticles]).toEqual(['DARK', false])
  saveAppearance({ ...now, showArticles: true }, now)
  expect((await readAppearance()).showArticles).toBe(true)
})
