// @vitest-environment node
import { useBackend } from '@/testing/useBackend'
import { createSSRApp } from 'vue'
import { renderToString } from 'vue/server-renderer'
import { expect, test, vi } from 'vitest'
import { later } from '@/testing/later'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { useEditFieldController } from './EditFieldController'

const backend = useBackend()

test('the question before a field or a value goes names the user groups that lose people with it, and lost fields', async () => {
  await backend.signInHere('mara')
  const asked = vi.spyOn(ZvPopupService, 'confirm').mockResolvedValue(false)
  const { tenantConfigProfileFieldResponseList: fields = [], tenantKey } = backend.tenant().properties
  await TenantConfigurationService.getTenantPropertiesFromServerViaTenantKey(tenantKey)
  async function press(id: number, value?: string) {
    const field = fields.find(({ customFieldId }) => customFieldId === id)
    const editor = later<ReturnType<typeof useEditFieldController>>()
    await renderToString(
      createSSRApp({ setup: () => (editor.resolve(useEditFieldController(field, vi.fn())), () => null) }),
    )
    const { copy, remove, save } = await editor.promise
    copy.multiSelectAttributes = copy.multiSelectAttributes.filter((option) => option.multiSelectAttributeId !== value)
    await (value ? save() : remove())
    return String(asked.mock.lastCall?.[1])
  }
  expect(await press(2)).toMatch(
    /will lose them: “Hamburg office”, “Everybody”\. .* disappear from profiles: “Desk”\.$/,
  )
  expect(await press(8)).toMatch(/cannot be undone\.$/)
  expect(await press(2, '12')).toMatch(
    /a deleted value and will lose them: “Hamburg office”, “Everybody”\. .*: “Desk”\.$/,
  )
  expect(await press(2, '21')).toMatch(/a deleted value and will lose them: “Everybody”\.$/)

  // It isn't asked without them: whoever says yes wouldn't know.
  asked.mockClear()
  await backend.cause('fail', { match: 'usergroup/admin', status: 500, times: 1 })
  await press(2)
  expect(asked).not.toHaveBeenCalled()
})
