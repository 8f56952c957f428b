// @vitest-environment node
import type { Rollup } from 'vite'
import { expect, test } from 'vitest'
import { usedRules } from '../styles/usedRules'

test('the rules of widgets in use stay, also those whose names are put together', async () => {
  const { handler } = usedRules().transform as { handler(code: string): Promise<Rollup.TransformResult> }
  // Called directly, the handler skips the plugin's filter, so this text must match its import
  // pattern or destructuring throws.
  const sheet = String(await handler("@import 'quasar/dist/quasar.css' layer(quasar);"))
  // The lookahead stops `.q-btn--flat` from counting as `q-btn`.
  const isLeft = (name: string) => RegExp(`\\.${name}(?![\\w-])`).test(sheet)
  const used = [
    'q-btn',
    'text-primary',
    'q-toggle__inner',
    'q-checkbox__inner--truthy',
    'q-transition--fade-enter-from',
    'q-transition--field-message-leave-active',
  ]
  const unused = ['q-parallax', 'q-tree__arrow', 'bg-deep-purple-3']
  // Filtering keeps the order, so equality demands every used name and no unused one.
  expect([...used, ...unused].filter(isLeft)).toEqual(used)
})
