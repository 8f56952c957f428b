import { flushPromises } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { later } from '@/testing/later'
import { createSavedMarks } from './savedMarks'

test.each([
  { presses: 2, fails: undefined, sent: [true, false], ends: false },
  { presses: 3, fails: undefined, sent: [true], ends: true },
  { presses: 2, fails: 0, sent: [true], ends: false },
  { presses: 2, fails: 1, sent: [true, false], ends: true },
])('$presses presses before the first answer, request $fails fails: ends as the server has it', async (row) => {
  const marks = createSavedMarks()
  const requests: { isOn: boolean; answer: ReturnType<typeof later<boolean>> }[] = []
  const taken: boolean[] = []
  let shown = false
  const press = () =>
    marks.toggle('a', {
      isOn: shown,
      show: (isOn) => (shown = isOn),
      send: (isOn) => requests[requests.push({ isOn, answer: later<boolean>() }) - 1]!.answer.promise,
      take: (isOn) => taken.push(isOn),
    })

  const results = Promise.allSettled(Array.from({ length: row.presses }, press))
  for (const [at, { isOn, answer }] of requests.entries()) {
    expect([requests.length, shown]).toEqual([at + 1, row.presses % 2 === 1])
    if (at === row.fails) answer.reject(new Error('refused'))
    else answer.resolve(isOn)
    await flushPromises()
  }
  const failures = (await results).filter(({ status }) => status === 'rejected')
  expect([requests.map(({ isOn }) => isOn), shown]).toEqual([row.sent, row.ends])
  expect([taken, failures.length]).toEqual(row.fails === undefined ? [[row.ends], 0] : [[], 1])
})
