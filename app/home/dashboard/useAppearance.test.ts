/*
 * Checks that posts and channels are switched off in an app without the content module, whatever
 * the user has chosen.
 */
import { flushPromises } from '@vue/test-utils'
import { effectScope } from 'vue'
import { afterEach, expect, test } from 'vitest'
import { BASE_CONFIG } from '@/shell/config'
import { useAppearance } from './useAppearance'

const { contentModule } = BASE_CONFIG.features
// The configuration is shared, so its value is put back after each case.
afterEach(() => void (BASE_CONFIG.features.contentModule = contentModule))

test.each([true, false])(
  'the start page waits for posts and channels only in an app that has them: %s',
  async (has) => {
    BASE_CONFIG.features.contentModule = has
    // The scope stands in for a component and ends the watcher.
    const scope = effectScope()
    const appearance = scope.run(useAppearance)!
    await flushPromises()
    expect(appearance.value).toMatchObject({ showArticles: has, showChannels: has })
    scope.stop()
  },
)
