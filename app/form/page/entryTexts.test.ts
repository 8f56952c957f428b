/*
 * Checks the short texts and the anonymity mark that describe a form or sending, each from a table
 * of small inputs. The language is set beforehand, because the month name and the sentences
 * matched below are English.
 */
import { beforeAll, expect, test } from 'vitest'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { isMarkedAnonymous } from '../data/anonymity'
import type { Anonymity, FormInstance, FormItem, FormTemplate, FormType } from '../data/Form'
import { firstShortAnswer, shareText } from './entryTexts'
import { sentText } from './templateTexts'

beforeAll(() => ZvLanguageService.setLanguage('en'))

const item = (type: string, answer: Partial<FormItem>) => ({ type, title: { en: type }, ...answer }) as FormItem
const answerOf = (...items: FormItem[]) => firstShortAnswer({ items } as FormInstance)?.answer

// Only the first item of a short type counts: SCALE is passed over, but an unanswered TEXT ends
// the search even if a later one has a value. Months count from 0, so month 2 gives March.
test.each([
  ['a date', [item('SCALE', { value: 1 }), item('DATE', { year: 2024, month: 2, day: 4 })], 'Mar 4, 2024'],
  ['an open date', [item('DATE', { month: 2, day: 4 })], undefined],
  ['nothing when only a later question is answered', [item('TEXT', {}), item('TEXT', { value: 'late' })], undefined],
  ['markup as it was typed', [item('PARAGRAPH_TEXT', { value: '<b>1</b>' })], '<b>1</b>'],
])('a form is known by its first short answer: %s', (_, items, expected) => {
  expect(answerOf(...items)).toBe(expected)
})

// A form is marked through INIT, a survey through L1. A reached count of 4 takes the mark from the
// survey, while 5 or an unknown count keeps it.
test.each<[FormType, Partial<Anonymity>, boolean, reachedCount?: number]>([
  ['form', { INIT: true }, true],
  ['form', { L1: true }, false],
  ['survey', { L1: true }, true],
  ['survey', { L1: true }, true, 5],
  ['survey', { L1: true }, false, 4],
  ['survey', { INIT: true }, false],
  ['campaign', { INIT: true, L1: true }, false],
])('a %s with %o is marked anonymous: %s (asked: %s)', (type, stages, expected, reachedCount) => {
  const anonymous = { INIT: false, L1: false, L2: false, ...stages }
  expect(isMarkedAnonymous(type, { anonymous, reachedCount })).toBe(expected)
})

test.each([
  [3, 8, '38 %'],
  [0, 984, '0 %'],
  [3, 984, '1 %'],
  [981, 984, '99 %'],
  [984, 984, '100 %'],
  [0, 0, ''],
])('%i of %i confirmations are a share of "%s"', (confirmedCount, allCount, text) => {
  expect(shareText({ confirmedCount, allCount })).toBe(text)
})

// 7 days become 604800 seconds, which sentText divides back into 7; oncePerUser wins over the
// wait.
test.each([
  [undefined, false, /not possible/],
  [1, false, /again 1 day later/],
  [7, false, /again 7 days later/],
  [7, true, /not possible/],
])('whoever has to wait for %s days reads when they can send the next form', (days, oncePerUser, expected) => {
  const config = { oncePerUser, waitSecondsBeforeNextRunPerUser: days && days * 86_400 }
  expect(sentText(config as FormTemplate['config'])).toMatch(expected)
})
