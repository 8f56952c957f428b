/*
 * Draws one faked translation through the component: its link into the app survives, the address
 * that would run a script becomes a button that emits `action`, and of the script element only the
 * content stays, as text.
 */
import { mount } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import * as texts from '@/shell/languages/texts'
import LinkedText from './LinkedText.vue'

test('links lead into the app or tell their screen; values stay text', async () => {
  vi.spyOn(texts, 'tHtml').mockReturnValue(
    '<b>Hello &lt;a&gt;</b> <a href="#/legal/terms">terms</a> <a href="javascript:x">Try</a><script>1</script>',
  )
  const text = mount(LinkedText, { props: { textKey: 'common.label.name' } })
  expect(text.html({ raw: true })).toBe(
    '<span><b>Hello &lt;a&gt;</b> <a href="#/legal/terms">terms</a> <button type="button" class="zv-text-action">Try</button>1</span>',
  )
  await text.get('button').trigger('click')
  expect(text.emitted('action')).toHaveLength(1)
})
