/*
 * Scrolls a box on a fake clock and checks when the registered callbacks run; the first 500
 * milliseconds let the service find the box.
 */
import { expect, it, vi } from 'vitest'
import { ScrollUtilService } from './ScrollUtilService'

it('hides what is registered on the way down and shows it on the way up', () => {
  vi.useFakeTimers()
  document.body.innerHTML = '<div id="home-main"><div class="scrollArea"></div></div>'
  let state = ''
  ScrollUtilService.registerHideFunctionOnScrollDown('bar', {
    show: () => void (state = 'visible'),
    hide: () => void (state = 'hidden'),
  })
  vi.advanceTimersByTime(500)

  const scroll = (top: number) => {
    const box = document.querySelector('.scrollArea')!
    box.scrollTop = top
    box.dispatchEvent(new Event('scroll'))
    vi.advanceTimersByTime(1000)
  }
  // A move has to exceed 150 pixels: 250 - 100 is just too little, 251 hides and becomes the new
  // reference, and 100 is 151 above it on the page.
  const steps: [number, string][] = [
    [100, ''], // where the scrolling is measured from
    [250, ''],
    [251, 'hidden'],
    [101, 'hidden'],
    [100, 'visible'],
  ]
  for (const [top, expected] of steps) {
    scroll(top)
    expect([top, state]).toEqual([top, expected])
  }
  scroll(400)
  ScrollUtilService.manualShowElements()
  expect(state).toBe('visible')
})
