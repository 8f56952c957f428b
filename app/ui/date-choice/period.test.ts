import { flushPromises, mount } from '@vue/test-utils'
import { Quasar } from 'quasar'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import type { ServerDate } from '@/shell/records'
import { withEndCorrected, withEndDay, withStartDay, type Period } from './period'
import PeriodChoice from './PeriodChoice.vue'
import { ZvAddDateService } from './ZvAddDateService'

beforeEach(async () => {
  vi.stubEnv('TZ', 'Europe/Berlin')
  vi.useFakeTimers({ now: new Date(2026, 2, 1, 12) })
  await ZvLanguageService.setLanguage('en')
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
})

/** `on(5)` is 5 March 2026, `on(5, 18)` six in the evening. Clocks change on the 29th. */
const on = (day: number, hour?: number, minute = 0): ServerDate => ({
  year: 2026,
  month: 2,
  day,
  ...(hour === undefined ? {} : { hour, minute }),
})

test.each([
  ['three whole days, out of the week in which the clocks change', on(28), on(30), on(10), on(12)],
  ['an evening', on(5, 18), on(5, 20), on(28, 18), on(28, 20)],
  ['a night', on(5, 22), on(6, 2), on(28, 22), on(29, 2)],
])('%s stays as long on another day', (_name, date, end, movedStart, movedEnd) => {
  expect(withStartDay({ date, end }, on(movedStart.day))).toEqual({ date: movedStart, end: movedEnd })
})

test.each([
  ['whole days end on the day on which they begin', on(5), on(7), 5, on(5)],
  ['a later day', on(5), on(7), 9, on(9)],
  ['hours that would end before they begin', on(5, 18), on(7, 10), 5, on(5, 19)],
])('an end on another day: %s', (_name, date, end, day, expected) => {
  expect(withEndDay({ date, end }, on(day))).toEqual({ date, end: expected })
})

test.each([
  ['a timed end before its start', on(5, 10), on(5, 9), on(5, 11)],
  ['a timed end at its start', on(5, 23, 30), on(5, 23, 30), on(6, 0, 30)],
  ['a whole day', on(5), on(5), on(5)],
  ['whole days in the wrong order', on(5), on(3), on(5)],
  ['an end after its start', on(5, 10), on(7, 9), on(7, 9)],
])('the end is right: %s', (_name, date, end, corrected) => {
  expect(withEndCorrected({ date, end })).toEqual({ date, end: corrected })
})

function mountChoice(modelValue: Period, attachTo?: Element) {
  const field = mount(PeriodChoice, {
    props: {
      modelValue: modelValue as Period | undefined,
      'onUpdate:modelValue': (changed) => field.setProps({ modelValue: changed }),
    },
    global: { plugins: [Quasar] },
    attachTo,
  })
  return { field, period: () => field.props('modelValue') }
}

test('a night shift ends on the next day, as long as nobody has chosen another', async () => {
  await ZvLanguageService.setLanguage('de')
  const { field, period } = mountChoice({ date: on(5, 18), end: on(5, 19) })
  const type = async (edge: 'start' | 'end', hour: string) => {
    await field.findAll('input').slice(-4)[edge === 'start' ? 0 : 2]!.setValue(hour)
    vi.advanceTimersByTime(1000)
    await flushPromises()
  }
  await type('start', '22')
  expect(period()).toEqual({ date: on(5, 22), end: on(5, 23) })
  await type('end', '6')
  expect(period()).toEqual({ date: on(5, 22), end: on(6, 6) })
  await type('end', '24')
  expect(period()).toEqual({ date: on(5, 22), end: on(6, 0) })
  await type('end', '6')
  await type('start', '5')
  expect(period()).toEqual({ date: on(5, 5), end: on(5, 6) })
})

test.each([
  ['a night shift becomes an early one', on(5, 22), on(6, 6), '06', '14', on(5, 14)],
  ['a night shift stays one', on(5, 22), on(6, 6), '21', '07', on(6, 7)],
  ['a duty from eight to eight', on(5, 18), on(5, 19), '08', '08', on(6, 8)],
  ['a course of two days keeps both', on(5, 14), on(6, 12), '09', '15', on(6, 15)],
])('other times for what was saved: %s', async (_name, date, end, from, to, expected) => {
  await ZvLanguageService.setLanguage('de')
  const { field, period } = mountChoice({ date, end })
  await field.get('[data-edge=date] input').setValue(from)
  await field.get('[data-edge=end] input').setValue(to)
  await vi.advanceTimersByTimeAsync(1000)
  expect(period()).toEqual({ date: on(5, Number(from)), end: expected })
})

test.each<[string, keyof Period, ServerDate, ServerDate, Period]>([
  ['the end of three days', 'end', on(5, 14), on(7, 12), { date: on(5, 14), end: on(8, 0) }],
  ['the start of some hours', 'date', on(5, 18), on(5, 19), { date: on(6, 0), end: on(6, 1) }],
  ['the start of three days', 'date', on(5, 14), on(7, 12), { date: on(6, 0), end: on(7, 12) }],
])('"24:00" is the midnight after the day: %s', async (_name, edge, date, end, expected) => {
  await ZvLanguageService.setLanguage('de')
  const { field, period } = mountChoice({ date, end })
  const type = async (hour: string) => {
    await field.get(`[data-edge=${edge}] input`).setValue(hour)
    await vi.advanceTimersByTimeAsync(1000)
  }
  await type('24')
  expect(period()).toEqual(expected)
  await type('24')
  expect(period()).toEqual(expected)
  await type('23')
  expect(period()?.[edge]).toEqual({ ...{ date, end }[edge], hour: 23 })
})

test('Tab after an early start for a night shift reaches the end, whose day has gone', async () => {
  await ZvLanguageService.setLanguage('de')
  const { field } = mountChoice({ date: on(5, 22), end: on(6, 6) }, document.body)
  await field.get('[data-edge=date] input').setValue('06')
  field.findAll<HTMLElement>('.zv-period__day')[1]!.element.focus()
  await flushPromises()
  expect(document.activeElement).toBe(field.get('[data-edge=end] input').element)
  field.unmount()
})

test('times that come without keys: "930" from the keyboard of a phone, pasted and dictated ones', async () => {
  await ZvLanguageService.setLanguage('de')
  const { field, period } = mountChoice({ date: on(5, 18), end: on(5, 19) }, document.body)
  const [hour, minute, endHour] = field.findAll('input').slice(-4)
  hour!.element.focus()
  await hour!.setValue('93')
  expect(document.activeElement).toBe(minute!.element)
  expect(minute!.element.value).toBe('3')

  for (const [data, ...end] of [
    ['21:15', 21, 15],
    ['19:30 Uhr', 19, 30],
    ['20 Uhr 45', 20, 45],
    ['22 Uhr', 22, 0],
  ] as const) {
    await endHour!.trigger('beforeinput', { data })
    expect(period()!.end).toEqual(on(5, ...end))
  }
  field.unmount()
})

test.each([
  ['typed after the minutes', ['9', ':', '4', '5', ' ', 'a', 'm'], on(5, 9, 45)],
  ['typed right after the hour', ['9', 'A'], on(5, 9)],
  ['typed for midnight', ['1', '2', ' ', 'a', 'm'], on(5, 0)],
  ['typed after three digits that begin like another hour', ['2', '3', '0', 'p', 'm'], on(5, 14, 30)],
  ['typed after three digits and a blank', ['1', '1', '5', ' ', 'a', 'm'], on(5, 1, 15)],
  ['typed after four digits', ['1', '1', '5', '0', 'a', 'm'], on(5, 11, 50)],
  ['typed alone', ['a'], on(5, 6, 30)],
  ['pasted', ['12:15\u202fAM'], on(5, 0, 15)],
  ['dictated', ['5 p.m.'], on(5, 17)],
  ['typed on a clock of 24 hours', ['3', 'p', 'm'], on(5, 15), 'de'],
  ['typed there with minutes', ['3', ':', '4', '5', 'p', 'm'], on(5, 15, 45), 'de'],
  ['only the "a" of a word there', ['1', '2', ' ', ...'mittags'], on(5, 12, 30), 'de'],
])('the half of the day is right when it is %s', async (_name, texts, expected, language = 'en') => {
  await ZvLanguageService.setLanguage(language)
  const { field, period } = mountChoice({ date: on(5, 18, 30), end: on(5, 19) }, document.body)
  const hour = field.get('[data-edge=date] input').element as HTMLInputElement
  // As browsers do, which tell of a change when the field is left.
  hour.addEventListener('blur', () => hour.dispatchEvent(new Event('change')))
  hour.focus()
  for (const data of texts) {
    const input = document.activeElement as HTMLInputElement
    if (input.dispatchEvent(new InputEvent('beforeinput', { data, cancelable: true }))) {
      input.setRangeText(data, input.selectionStart!, input.selectionEnd!, 'end')
      input.dispatchEvent(new Event('input'))
    }
    await flushPromises()
  }
  expect(period()!.date).toEqual(expected)
  field.unmount()
})

test('an afternoon that shall begin in the morning keeps its end, however long the way to "AM" takes', async () => {
  const { field, period } = mountChoice({ date: on(5, 13), end: on(5, 17) }, document.body)
  const hour = field.get<HTMLInputElement>('[data-edge=date] input')
  hour.element.focus()
  await hour.setValue('9')
  await vi.advanceTimersByTimeAsync(5000)
  expect(field.text()).not.toContain('Duration')
  await field.get('[data-edge=date] button').trigger('click')
  hour.element.blur()
  await flushPromises()
  expect(period()).toEqual({ date: on(5, 9), end: on(5, 17) })
  field.unmount()
})

test('a proposed hour goes along with a start that is typed, until somebody has typed an end', async () => {
  await ZvLanguageService.setLanguage('de')
  const { field, period } = mountChoice({ date: on(5, 18), end: on(5, 19) })
  const type = (place: number, text: string) => field.findAll('input').slice(-4)[place]!.setValue(text)
  await type(0, '09')
  await type(1, '30')
  expect(period()).toEqual({ date: on(5, 9, 30), end: on(5, 10, 30) })
  await type(0, '22')
  await type(0, '23')
  await type(1, '10')
  await vi.advanceTimersByTimeAsync(1000)
  expect(period()).toEqual({ date: on(5, 23, 10), end: on(6, 0, 10) })
  await type(0, '9')
  await vi.advanceTimersByTimeAsync(1000)
  expect(period()).toEqual({ date: on(5, 9, 10), end: on(5, 10, 10) })
  await type(2, '12')
  await type(0, '10')
  expect(period()).toEqual({ date: on(5, 10, 10), end: on(5, 12, 10) })
})

test('an end that a late start has pushed past midnight comes back with earlier times', async () => {
  await ZvLanguageService.setLanguage('de')
  const { field, period } = mountChoice({ date: on(5, 18), end: on(5, 19) })
  for (const [place, hour] of [
    [0, '23'],
    [0, '11'],
    [2, '13'],
  ] as const) {
    await field.findAll('input').slice(-4)[place]!.setValue(hour)
    await vi.advanceTimersByTimeAsync(1000)
  }
  expect(period()).toEqual({ date: on(5, 11), end: on(5, 13) })
})

test('a form that is sent from the field gets the end of the night shift', async () => {
  await ZvLanguageService.setLanguage('de')
  const form = document.body.appendChild(document.createElement('form'))
  let saved: Period = { date: on(5, 22), end: on(5, 23) }
  const field = mount(PeriodChoice, {
    props: { modelValue: saved, 'onUpdate:modelValue': (changed) => void (saved = changed!) },
    global: { plugins: [Quasar] },
    attachTo: form,
  })
  const send = vi.fn<(period: Period) => void>()
  form.addEventListener('submit', () => send(saved))
  await field.findAll('input').at(-2)!.setValue('6')
  await field.setProps({ modelValue: saved })
  form.dispatchEvent(new Event('submit'))
  expect(send).toHaveBeenCalledWith({ date: on(5, 22), end: on(6, 6) })
  field.unmount()
  form.remove()
})

test('the fields move only when the focus has arrived where it goes', async () => {
  await ZvLanguageService.setLanguage('de')
  const { field, period } = mountChoice({ date: on(5, 18), end: on(5, 19) })
  const [hour, title] = [field.findAll('input').at(-4)!, document.createElement('input')]
  await hour.setValue('23')
  hour.element.dispatchEvent(new FocusEvent('focusout', { bubbles: true, relatedTarget: title }))
  await flushPromises()
  expect(period()).toEqual({ date: on(5, 23), end: on(5, 19) })
  title.dispatchEvent(new FocusEvent('focus'))
  await flushPromises()
  expect(period()).toEqual({ date: on(5, 23), end: on(6, 0) })
})

test('whoever types slowly keeps the field and what is typed; the end is right when it is reached, or both are left', async () => {
  await ZvLanguageService.setLanguage('de')
  const { field, period } = mountChoice({ date: on(5, 18), end: on(5, 19) }, document.body)
  const inputs = () => field.findAll('input').slice(-4)
  const type = async (place: number, text: string) => {
    const input = inputs()[place]!
    input.element.focus()
    await flushPromises()
    await input.setValue(text)
    vi.advanceTimersByTime(1000)
    await flushPromises()
    expect(input.element.isConnected).toBe(true)
  }
  await type(2, '18')
  await type(3, '30')
  expect(period()).toEqual({ date: on(5, 18), end: on(5, 18, 30) })

  await inputs()[0]!.setValue('20')
  inputs()[2]!.element.focus()
  await flushPromises()
  expect(period()).toEqual({ date: on(5, 20), end: on(5, 21) })

  await type(0, '23')
  await type(1, '45')
  inputs()[1]!.element.blur()
  await flushPromises()
  expect(period()).toEqual({ date: on(5, 23, 45), end: on(6, 0, 45) })
  field.unmount()
})

test('three days with times, and back; a time that is typed counts at once, its day a moment later', async () => {
  const { field, period } = mountChoice({ date: on(5), end: on(7) })
  expect(field.text()).toMatch(/Start date.*End date.*Duration: 3 days/s)
  await field.get('[role=checkbox]').trigger('click')
  expect(period()).toEqual({ date: on(5, 18), end: on(7, 18) })

  vi.spyOn(ZvAddDateService, 'editSingleDate').mockResolvedValue(on(5))
  await field.findAll('.zv-period__day')[1]!.trigger('click')
  await flushPromises()
  expect(period()).toEqual({ date: on(5, 18), end: on(5, 19) })
  expect(field.text()).toMatch(/in 4 days|Thursday/)

  const [hour, minute] = field.findAll('input').slice(-2)
  await hour!.setValue('4')
  expect(period()).toEqual({ date: on(5, 18), end: on(5, 16) })
  vi.advanceTimersByTime(999)
  expect(period()).toEqual({ date: on(5, 18), end: on(5, 16) })
  vi.advanceTimersByTime(1)
  await flushPromises()
  expect(period()).toEqual({ date: on(5, 18), end: on(6, 16) })

  // The minutes that somebody is typing outlive the correction, and count when they are whole.
  const type = async (text: string) => {
    minute!.element.value = text
    await minute!.trigger('input')
  }
  await hour!.setValue('8')
  await type('3')
  vi.advanceTimersByTime(1000)
  await flushPromises()
  expect(minute!.element.value).toBe('3')
  await type('30')
  expect(period()).toEqual({ date: on(5, 18), end: on(5, 20, 30) })
})
