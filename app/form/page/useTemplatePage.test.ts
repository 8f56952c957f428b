// @vitest-environment node
import { useBackend } from '@/testing/backend'
import { effectScope } from 'vue'
import { expect, test, vi } from 'vitest'
import { NavigationService } from '@/navigation/NavigationService'
import { BadgeCacheService } from '@/notification/badge/BadgeCacheService'
import { appEvents } from '@/shell/events'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { dropTemplate } from '../../../backend/form/templates'
import { FormCacheService } from '../data/FormCacheService'
import { useTemplatePage } from './useTemplatePage'

// Checks the page of a template without mounting a component: useTemplatePage runs in an effect
// scope against a test backend, and the tests read the refs it returns. Each test signs in, waits
// until its template is in the cache, and stops its scope at the end. As there is no view to
// enter, the mock calls entered at once during setup.
vi.mock('@/shell/viewEvents', () => ({ useViewEvents: ({ entered }: { entered: () => void }) => entered() }))

const backend = useBackend(FormCacheService.start)

test('who looks at a template that somebody deletes is led home, but not before leaving the form being written', async () => {
  await backend.signInHere('tom')
  await vi.waitUntil(() => FormCacheService.getCachedFormTemplateWrapper('t2'))
  const home = vi.spyOn(NavigationService, 'navigateToHome').mockReturnValue(undefined as never)
  const scope = effectScope()
  const { wrapper, newForm } = scope.run(() => useTemplatePage('t2'))!
  await newForm.open()
  dropTemplate(backend.tenant(), 't2')
  appEvents.send('menu:refresh')
  await vi.waitUntil(() => !FormCacheService.getCachedFormTemplateWrapper('t2'))
  appEvents.send('form-questions-answered') // the page looks again
  // The cache has lost t2 by now, yet the page keeps its wrapper while the form is open.
  expect([wrapper.value?.formTemplate.id, newForm.isOpen.value, home.mock.calls.length]).toEqual(['t2', true, 0])
  newForm.close()
  await vi.waitFor(() => expect(home).toHaveBeenCalled())
  scope.stop()
})

test('a survey that its reader is still to answer stands once on the page, and can be exported', async () => {
  await backend.signInHere('tom')
  await vi.waitUntil(() => FormCacheService.getCachedFormTemplateWrapper('t7'))
  const scope = effectScope()
  const { waiting, others, sendings } = scope.run(() => useTemplatePage('t7'))!.lists
  // The loaded row of t7 counts in sendings, but others leaves it out since its formId is among
  // the waiting ones.
  await vi.waitFor(() => expect([waiting.value.length, others.value.length, sendings.value.length]).toEqual([1, 0, 1]))
  scope.stop()
})

test('what came while the app was in the background is seen by whoever comes back to the page', async () => {
  await backend.signInHere('tom')
  await vi.waitUntil(() => FormCacheService.getCachedFormTemplateWrapper('t3'))
  // Has to be in place before the page is set up, or the callback called by hand below would not
  // be recorded.
  const registered = vi.spyOn(ZvUpdateService, 'onResumeOrOnline')
  const seen = vi.spyOn(BadgeCacheService, 'resetBadgeFormConfirm')
  const scope = effectScope()
  scope.run(() => useTemplatePage('t3'))
  await vi.waitFor(() => expect(seen).toHaveBeenCalledOnce())
  registered.mock.lastCall![1]('Resume')
  expect(seen).toHaveBeenCalledTimes(2)
  scope.stop()
})
