/*
 * Checks which promise of anonymity somebody who answers a survey gets to read, by the number of
 * people reached and by the states in which names are hidden.
 */
import { expect, test } from 'vitest'
import type { FormInstance } from '../data/Form'
import { stageNotes } from './stageNotes'

test.each([
  ['five people besides its sender', { reachedCount: 5 }, ['survey_your_answer_is_anonymous']],
  ['fewer people', { reachedCount: 4 }, ['survey_your_answer_is_nameless.few']],
  ['nobody but its sender', { reachedCount: 0 }, ['survey_your_answer_is_nameless.few']],
  ['a number of people that the server keeps to itself', {}, ['survey_your_answer_is_nameless']],
  ['people from whom only its sender hides', { anonymous: { INIT: true, L1: false } }, ['survey_your_answer_is_named']],
  ['others, as its sender looks at it', { reachedCount: 5, assignedToMe: false }, []],
])('an anonymous survey to %s promises only what is so', (_, form, expected) => {
  const anonymous = { INIT: false, L1: true, L2: false }
  // `form` is spread last, so a case can replace `anonymous` as a whole. With `assignedToMe:
  // false` no note is left, even for five people.
  const survey = { type: 'survey', flowType: 'LEVEL_ONE', flowState: 'L1', assignedToMe: true, anonymous, ...form }
  const texts = stageNotes(survey as FormInstance).map(({ text }) => text)
  expect(texts).toEqual(expected.map((text) => `form-view-questions.helptext.body.${text}`))
})
