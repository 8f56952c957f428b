import { expect, it, vi } from 'vitest'
import { ScrollUtilService } from './ScrollUtilService'

it('hides what is registered for the area on the way down and shows it on the way up', () => {
  vi.useFakeTimers()
  document.body.innerHTML = `
    <div id="home-main"><div class="scrollArea"></div></div>
    <div id="app-admin-home-main"><div class="scrollArea"></div></div>
    <div id="bar"></div>`
  const everywhere = { show: vi.fn<() => void>(), hide: vi.fn<() => void>() }
  ScrollUtilService.registerHideElementOnScrollDown('bar', true, false)
  ScrollUtilService.registerHideFunctionOnScrollDown('guide', everywhere, true, true)
  vi.advanceTimersByTime(500)

  const scroll = (frame: string, top: number) => {
    const box = document.querySelector(`#${frame} .scrollArea`)!
    box.scrollTop = top
    box.dispatchEvent(new Event('scroll'))
    vi.advanceTimersByTime(1000)
  }
  const bar = () => document.getElementById('bar')!.className

  scroll('app-admin-home-main', 10)
  scroll('app-admin-home-main', 200)
  expect([bar(), everywhere.hide.mock.calls.length]).toEqual(['', 1])

  const steps: [number, string][] = [
    [100, ''], // where the scrolling is measured from
    [250, ''],
    [251, 'hidden'],
    [101, 'hidden'],
    [100, 'visible'],
  ]
  for (const [top, state] of steps) {
    scroll('home-main', top)
    expect([top, bar()]).toEqual([top, state])
  }
  scroll('home-main', 400)
  ScrollUtilService.manualShowElements()
  expect(bar()).toBe('visible')
})
