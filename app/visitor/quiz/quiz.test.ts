/*
 * Checks that readResult takes nothing but possible results from an address, and that isPassed
 * wants more than half: 3 of 5 pass, 2 of 4 don't.
 */
import { expect, test } from 'vitest'
import { isPassed, readResult } from './quizResult'

test.each([
  ['{"numberOfQuestions":5,"correctAnswers":3}', true],
  ['{"numberOfQuestions":4,"correctAnswers":2}', false],
  ['{"numberOfQuestions":2,"correctAnswers":3}', undefined],
  ['{"numberOfQuestions":"<b>","correctAnswers":1}', undefined],
  ['{"number', undefined],
  ['null', undefined],
  [undefined, undefined],
])('the result %s is passed: %s', (address, passed) => {
  const result = readResult(address)
  expect(result && isPassed(result)).toBe(passed)
})
