// @vitest-environment node
import { useBackend } from '@/testing/backend'
import { effectScope } from 'vue'
import { expect, test, vi } from 'vitest'
import { NavigationService } from '@/navigation/NavigationService'
import { appEvents } from '@/shell/events'
import { dropTemplate } from '../../../backend/form/templates'
import { FormCacheService } from '../data/FormCacheService'
import { useTemplatePage } from './useTemplatePage'

vi.mock('@/shell/viewEvents', () => ({ useViewEvents: ({ entered }: { entered: () => void }) => entered() }))

const backend = useBackend(FormCacheService.start)

test('who looks at a template that somebody deletes is led home', async () => {
  await backend.signInHere('tom')
  await vi.waitUntil(() => FormCacheService.getCachedFormTemplateWrapper('t2'))
  const home = vi.spyOn(NavigationService, 'navigateToHome').mockReturnValue(undefined as never)
  const scope = effectScope()
  const { wrapper } = scope.run(() => useTemplatePage('t2'))!
  expect(wrapper.value).toBeDefined()
  dropTemplate(backend.tenant(), 't2')
  appEvents.send('menu:refresh')
  await vi.waitFor(() => expect(home).toHaveBeenCalled())
  scope.stop()
})
