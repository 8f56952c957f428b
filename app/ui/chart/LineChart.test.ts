/*
 * Checks the arithmetic for ticks and dated days by itself, then a mounted chart whose range input
 * picks the day.
 */
import { mount } from '@vue/test-utils'
import { expect, test } from 'vitest'
import { datedDays, ticksFor } from './chartShapes'
import LineChart from './LineChart.vue'

// For 214 a step has to be at least 42.8, so it is 50, and five steps reach 250. With 0 there is
// still one step.
test.each([
  [0, [0, 1]],
  [3, [0, 1, 2, 3]],
  [18, [0, 5, 10, 15, 20]],
  [214, [0, 50, 100, 150, 200, 250]],
  [5000, [0, 1000, 2000, 3000, 4000, 5000]],
])('for values up to %i the lines are at %j', (highest, ticks) => expect(ticksFor(highest)).toEqual(ticks))

test('dates stand evenly, from the first to the last day', () => {
  // The last index is 30, which six parts divide into steps of 5; a narrow chart takes three of
  // 10.
  expect(datedDays(31, false)).toEqual([0, 5, 10, 15, 20, 25, 30])
  expect(datedDays(31, true)).toEqual([0, 10, 20, 30])
  expect(datedDays(3, false)).toEqual([0, 1, 2])
  expect(datedDays(1, false)).toEqual([0])
})

test('the keyboard goes from day to day, and a shorter period still has its days', async () => {
  const lines = [{ name: 'Posts', values: [4, 5, 6] }]
  const chart = mount(LineChart, { props: { title: 'Activity', labels: ['Mon', 'Tue', 'Wed'], lines } })
  const slider = chart.get('input')
  await slider.trigger('focus')
  expect(slider.attributes('aria-valuetext')).toBe('Wed, Posts: 6')
  await slider.setValue('1')
  expect(chart.get('header').text()).toMatch(/Tue.*5/)
  await slider.setValue('2')
  // Index 2 is chosen when only one day is left; the slider then tells of that day.
  await chart.setProps({ labels: ['Mon'], lines: [{ name: 'Posts', values: [4] }] })
  expect(slider.attributes('aria-valuetext')).toBe('Mon, Posts: 4')
})
