import { expect, test } from 'vitest'
import type { FormInstance } from '../data/Form'
import { stageNotes } from './stageNotes'

test.each([
  ['whoever answers an anonymous survey', true, ['form-view-questions.helptext.body.survey_your_answer_is_anonymous']],
  ['its sender, who looks at what was sent,', false, []],
])('%s reads of their own answers only', (_, assignedToMe, expected) => {
  const anonymous = { INIT: false, L1: true, L2: false }
  const form = { type: 'survey', flowType: 'LEVEL_ONE', flowState: 'L1', assignedToMe, anonymous } as FormInstance
  expect(stageNotes(form).map(({ text }) => text)).toEqual(expected)
})
