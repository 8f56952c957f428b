/*
 * Lays the settings of each row over one basic field, puts that field into the tenant record and
 * asks openFieldOf for it by its id, with or without a choice of options. An open field answers
 * with its quoted English name, a closed one with undefined.
 */
import { expect, test } from 'vitest'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { tenant } from '@/tenant/tenantRecord'
import { openFieldOf } from './openFieldOf'

await ZvLanguageService.setLanguage('en')
const option = (multiSelectAttributeId: string, more = {}) => ({ multiSelectAttributeId, writeProtection: [], ...more })
/**
 * Asking for both options passes because one that owners may write is enough; asking for 'kept'
 * alone finds none. An empty choice finds none either, unlike an absent one.
 */
const multiSelectAttributes = [option('free'), option('kept', { writeProtection: ['ADMIN'] })]

test.each([
  ['a field for all', {}, undefined, true],
  ['a field for superiors, who have a profile too', { writeProtection: ['SUPERIOR'] }, undefined, true],
  ['a field for administrators', { writeProtection: ['ADMIN'] }, undefined, false],
  ['a field that administrators alone see', { readProtection: ['ADMIN'] }, undefined, false],
  ['a field that superiors see', { readProtection: ['SUPERIOR'] }, undefined, true],
  ['an option for all', {}, ['kept', 'free'], true],
  ['an option for administrators', {}, ['kept'], false],
  ['an option for all, in a field for administrators', { writeProtection: ['ADMIN'] }, ['free'], false],
  ['no option', {}, [], false],
])('%s', (_what, more, options, isOpen) => {
  const field = { customFieldId: 2, position: 1, names: { en: 'Site' }, writeProtection: [], multiSelectAttributes }
  tenant.value = { tenantConfigProfileFieldResponseList: [{ ...field, ...more }] as never }
  expect(openFieldOf({ customFieldId: '2', options })).toBe(isOpen ? '“Site”' : undefined)
})
