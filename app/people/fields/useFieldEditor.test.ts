// @vitest-environment node
import { useBackend } from '@/testing/backend'
import { createSSRApp } from 'vue'
import { renderToString } from 'vue/server-renderer'
import { expect, test, vi } from 'vitest'
import { later } from '@/testing/later'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { useFieldEditor } from './useFieldEditor'

/**
 * The first test signs in through this, and the tenant's fields are read back from it.
 */
const backend = useBackend()

test('the question before a field or a value goes names the user groups that lose their people with it', async () => {
  await backend.signInHere('mara')
  // Each question is answered with no, so the test only collects what would have been asked.
  const asked = vi.spyOn(ZvPopupService, 'confirm').mockResolvedValue(false)
  const { tenantConfigProfileFieldResponseList: fields = [], tenantKey } = backend.tenant().properties
  await TenantConfigurationService.getTenantPropertiesFromServerViaTenantKey(tenantKey)
  const bodies: string[] = []
  // Each entry is a field id, with a value id where a single value goes. `[2]` removes the whole
  // field 2, while `[2, '12']` drops option 12 from it and saves.
  for (const [id, value] of [[2], [8], [2, '12'], [2, '21']] as const) {
    const field = fields.find(({ customFieldId }) => customFieldId === id)
    const editor = later<ReturnType<typeof useFieldEditor>>()
    // Rendering to a string runs `setup` once without a DOM, and `later` carries the editor out of
    // it.
    await renderToString(createSSRApp({ setup: () => (editor.resolve(useFieldEditor(field, vi.fn())), () => null) }))
    const { copy, remove, save } = await editor.promise
    copy.multiSelectAttributes = copy.multiSelectAttributes.filter((option) => option.multiSelectAttributeId !== value)
    await (value ? save() : remove())
    // `confirm` gets the title first, so index 1 is the body of the latest question.
    bodies.push(String(asked.mock.lastCall![1]))
  }
  expect(bodies[0]).toMatch(/will lose them: “Hamburg office”, “Everybody”/)
  expect(bodies[1]).toMatch(/cannot be undone\.$/)
  expect(bodies[2]).toMatch(/a deleted value and will lose them: “Hamburg office”, “Everybody”/)
  expect(bodies[3]).toMatch(/a deleted value and will lose them: “Everybody”/)
})
