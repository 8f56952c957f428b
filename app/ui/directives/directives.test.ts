/*
 * Sends synthetic events to small pages in the document's body and checks which of them get
 * through the click guard, the swipe helper and three directives. The guard is started once for
 * all cases, while the body and the build target are set back after each. Time is faked, so a case
 * moves the clock itself, and the order of presses, notes to the guard and waits is what it tests.
 * Directives are mounted through mountWith, which lets a case change the bound value later.
 */
import { mount } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { defineComponent, h, withDirectives, type Directive } from 'vue'
import { Config } from '@/shell/config'
import { router } from '@/shell/router'
import { ZvOpenUrlService } from '../open-url/ZvOpenUrlService'
import { wholeSwipe } from '../screen/wholeSwipe'
import { noteRevealed, noteOpened, startClickGuard } from './clickGuard'
import { vZvAnimateElementIntoViewWhenKeyboardOpens } from './zvAnimateElementIntoViewWhenKeyboardOpens'
import { vZvBrowserHref } from './zvBrowserHref'
import { vZvSelectOnFocus } from './zvSelectOnFocus'

startClickGuard()
beforeEach(() => void vi.useFakeTimers())
// Config is shared by all cases, and the keyboard case below sets the build target to false.
afterEach(() => {
  Config.IsBuildTargetBrowser = true
  document.body.innerHTML = ''
})

it.each([
  ['zv-popup', ' ', 200, false],
  ['zv-popup', ' ', 1500, true],
  ['page', ' ', 200, true],
  ['zv-popup', 'Enter', 200, false],
  ['zv-popup', 'Enter', 1500, true],
])('in a %s, "%s" %i ms after a letter presses a button: %s', (place, key, pause, presses) => {
  document.body.innerHTML = `<input><div class="${place}"><button></button></div>`
  const press = (selector: string, pressed: string, time: number) => {
    const event = new KeyboardEvent('keydown', { key: pressed, bubbles: true, cancelable: true })
    // An event's timeStamp can't be passed to its constructor, so an own property hides the
    // built-in one. dispatchEvent returns false when a listener has called preventDefault, so true
    // means that the key still presses the button.
    return document.querySelector(selector)!.dispatchEvent(Object.defineProperty(event, 'timeStamp', { value: time }))
  }
  press('input', 'a', 0)
  expect(press('button', key, pause)).toBe(presses)
  // Whoever has sent the text is done with it, and means the answer.
  press('input', 'a', 5000)
  // Enter in the field makes the difference: the key on the button comes only 100 ms later and
  // passes, while 200 ms after a plain letter it is refused in the popup.
  press('input', 'Enter', 5100)
  expect(press('button', key, 5200)).toBe(true)
})

it.each([
  ['', [0, 300, 600], [0, 600]],
  ['', [0, 450, 550], [0, 550]], // the time runs from the accepted click
  ['zv-allow-fastclick="true"', [0, 300, 600], [0, 300, 600]],
  ['class="zv-tool"', [0, 300, 600], [0, 300, 600]],
  ['class="zv-tool" aria-pressed="false"', [0, 300, 600], [0, 600]],
])('<button %s> clicked at %j runs at %j', (attribute, clicks, runs) => {
  document.body.innerHTML = `<button ${attribute}><i></i></button>`
  const start = performance.now()
  const ran: number[] = []
  document.querySelector('button')!.addEventListener('click', () => ran.push(performance.now() - start))
  for (const at of clicks) {
    // The moments in the table count from the start, not from the click before: for 0, 450, 550
    // the clock moves by 0, 450 and 100.
    vi.advanceTimersByTime(start + at - performance.now())
    // The click starts at the icon inside the button, so the guard has to find the button from a
    // child.
    document.querySelector('i')!.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true }))
  }
  expect(ran).toEqual(runs)
})

it('who writes and sends fast sends each word', () => {
  document.body.innerHTML = '<input><button></button>'
  const sent = vi.fn<() => void>()
  document.querySelector('button')!.addEventListener('click', sent)
  for (const _word of ['ok', 'lol']) {
    // Typing between two clicks makes the second a new one. The clicks on the button come at 0, 0,
    // 300 and 300 ms; one of each pair runs, although a click after 300 ms without typing is
    // dropped in the table above.
    document.querySelector('input')!.dispatchEvent(new InputEvent('input', { bubbles: true }))
    document.querySelector('button')!.click()
    document.querySelector('button')!.click()
    vi.advanceTimersByTime(300)
  }
  expect(sent).toHaveBeenCalledTimes(2)
})

it('who presses again while the next screen loads opens nothing on the one before', async () => {
  document.body.innerHTML = '<button>in the menu</button><button>below it</button>'
  const clicked: string[] = []
  document.body.onclick = ({ target }) => void clicked.push((target as Element).textContent)
  // The component never arrives, so the navigation stays pending for the whole case. Awaiting the
  // push below would hang.
  router.addRoute({ path: '/slow', component: () => new Promise(() => undefined) })
  function press(button: Element) {
    button.dispatchEvent(new Event('pointerdown', { bubbles: true }))
    button.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true, detail: 1 }))
  }
  const [first, second] = document.querySelectorAll('button')
  press(first!)
  void router.push('/slow')
  // Even 2000 ms later the press is swallowed: here the pending navigation counts, not the time
  // since the last click.
  await vi.advanceTimersByTimeAsync(2000)
  press(second!)
  expect(clicked).toEqual(['in the menu'])
  noteOpened(document.body) // a question before one leaves
  vi.advanceTimersByTime(1000)
  press(second!)
  expect(clicked).toHaveLength(2)
})

it('a double click on the text of a choice ticks it', () => {
  document.body.innerHTML = '<label><input type="checkbox"><span>Tool</span></label>'
  // A click on the text of a label makes the browser send another to its checkbox. Both belong to
  // one press, and the box changes only if the second gets through too.
  const click = () => document.querySelector('span')!.click()
  click()
  vi.advanceTimersByTime(100)
  click()
  // Had the click at 100 ms counted, the box would be unticked again. The one 600 ms later does
  // count.
  expect(document.querySelector('input')!.checked).toBe(true)
  vi.advanceTimersByTime(600)
  click()
  expect(document.querySelector('input')!.checked).toBe(false)
})

it('who goes over choices with the arrow keys can come back at once', () => {
  document.body.innerHTML = '<input type="radio" name="scale"><input type="radio" name="scale">'
  const [three, four] = document.querySelectorAll('input')
  for (const choice of [three!, four!, three!]) choice.click() // as the keys do
  expect(three!.checked).toBe(true)
})

it.each(['button', 'option'])('a double click on a %s does nothing to what its first click has opened', (role) => {
  document.body.innerHTML = `<div role="${role}">own password</div><button>create account</button>`
  const clicked: string[] = []
  document.body.onclick = ({ target }) => void clicked.push((target as Element).textContent)
  const [first, second] = document.body.children
  // `detail` is the system's count of clicks in a row, `clientX` the place, and `rests` the
  // milliseconds between pointerdown and click.
  function click(target: Element, detail: number, clientX: number, rests = 0) {
    target.dispatchEvent(new Event('pointerdown', { bubbles: true }))
    vi.advanceTimersByTime(rests)
    target.dispatchEvent(new MouseEvent('click', { bubbles: true, cancelable: true, detail, clientX }))
  }
  click(first!, 1, 50)
  vi.advanceTimersByTime(200)
  click(second!, 2, 52)
  expect(clicked).toEqual(['own password'])
  // Still the second click by the system's count, but 98 pixels from the one before, so it is a
  // press of its own.
  click(second!, 2, 150)
  expect(clicked).toEqual(['own password', 'create account'])
  vi.advanceTimersByTime(700)
  click(first!, 2, 152) // by the clock of somebody who has set a slow double click
  expect(clicked).toHaveLength(2)
  // The first one, pressed again and again on a slow phone, opens the second at last.
  click(first!, 1, 50)
  vi.advanceTimersByTime(900)
  noteOpened(second!)
  vi.advanceTimersByTime(100)
  // This comes 1000 ms after the click on the first, but only 100 ms after the second was opened,
  // so it is swallowed. Another 500 ms later the same press counts.
  click(second!, 1, 50)
  expect(clicked).toHaveLength(3)
  vi.advanceTimersByTime(500)
  click(second!, 1, 50)
  expect(clicked).toHaveLength(4)
  // It saves for a while, and the press that comes just after it has closed is still meant for it.
  // What it has opened can be left by other ways, and the next press is meant for what lies below.
  for (const [wait, runs, opens] of [
    [900, 5],
    [20, 7],
    [900, 9, true],
  ] as const) {
    vi.advanceTimersByTime(1000)
    click(first!, 1, 50)
    if (opens) noteOpened(first!)
    vi.advanceTimersByTime(wait)
    noteRevealed()
    vi.advanceTimersByTime(100)
    // The finger goes down 100 ms after noteRevealed and is lifted 700 ms later. Starting from 4
    // clicks, the first row adds only its own click (5), the second adds both (7), and so does the
    // third, where noteOpened came in between (9).
    click(second!, 1, 50, 700)
    expect(clicked).toHaveLength(runs)
  }
  vi.advanceTimersByTime(1000)
  click(first!, 1, 50)
  noteOpened(document.body)
  click(second!, 0, 50) // a key, of which Safari says the same place
  expect(clicked).toHaveLength(11)
  document.body.onclick = null
})

it.each([
  ['slips and is lifted', [16, 30], 'touchend', false],
  ['goes on', [16, 40, 80], 'touchmove', true],
  ['goes back', [16, 0, -60], 'touchend', false],
  ['has gone far at once', [120], 'touchmove', true],
  ['is taken over by the system', [16, 90], 'touchcancel', false],
  ['is joined by another', [16, 90], 'touchmove', false, 2],
])('a finger that %s (%j, %s) has swiped: %s', (_, way, last, isSwipe, fingers = 1) => {
  const act = vi.fn<() => void>()
  // Each event carries the same number of fingers, and `x` is measured from a touch that began at
  // 0.
  const move = (x: number, type = 'touchmove') => {
    const event = Object.assign(new Event(type), {
      changedTouches: [{ clientX: x, clientY: 0 }],
      touches: { length: fingers },
    })
    document.body.dispatchEvent(event)
    return event
  }
  const [first, ...others] = way
  wholeSwipe(act)({ evt: move(first!), direction: 'right', distance: { x: first, y: 0 } })
  // Only the last position gets the event name of the row. With the single position 120 nothing is
  // sent here.
  others.forEach((x, at) => move(x, at === others.length - 1 ? last : undefined))
  move(200) // of the next touch
  // The count is exact, so a swipe that ran again on the move to 200 would fail as well.
  expect(act).toHaveBeenCalledTimes(Number(isSwipe))
})

function mountWith<T>(tag: string, directive: Directive, value: T) {
  const component = defineComponent({
    props: ['value'],
    // The value goes through a prop, so setProps renders again and the directive's `updated` hook
    // runs. Being attached to the document lets the element take the focus and be found by
    // selectors.
    setup: (props) => () => withDirectives(h(tag), [[directive, props.value]]),
  })
  return mount(component, { props: { value }, attachTo: document.body })
}

it('opens the present address of a link, and no script', async () => {
  const open = vi.spyOn(ZvOpenUrlService, 'openUrl').mockReturnValue()
  const link = mountWith('a', vZvBrowserHref, 'https://a.example/1')
  await link.setProps({ value: 'https://a.example/ä?x=%26' })
  await link.trigger('click')
  await link.setProps({ value: 'javascript:alert(1)' })
  await link.trigger('click')
  // Only the second address is opened: the first was replaced before any click, and the script
  // leaves no href. The letter ä is encoded, while %26 stays as it is and doesn't become %2526.
  expect(open.mock.calls).toEqual([['https://a.example/%C3%A4?x=%26']])
  expect(link.attributes('href')).toBeUndefined()
})

it.each([
  [400, 300, ''],
  [200, 300, 'translateY(-130px)'],
  [200, undefined, 'translateY(-88px)'],
])('with %i pixels below the field a keyboard of %s moves it: "%s"', (roomBelow, keyboardHeight, moved) => {
  // In a browser build the directive returns before it listens to anything.
  Config.IsBuildTargetBrowser = false
  Element.prototype.animate = vi.fn<typeof Element.prototype.animate>()
  vi.spyOn(document.documentElement, 'clientHeight', 'get').mockReturnValue(800)
  const field = mountWith('input', vZvAnimateElementIntoViewWhenKeyboardOpens, { target: 'input' })
  // The window is 800 pixels high, so the field's bottom is at 800 - roomBelow. With 200 below and
  // a keyboard of 300 the offset is 200 - 300 - 30 = -130; without a height 258 is taken, which
  // gives -88. With 400 below there is room to spare, and nothing moves.
  field.element.getBoundingClientRect = () => new DOMRect(0, 0, 100, 800 - roomBelow)
  window.dispatchEvent(Object.assign(new Event('keyboardWillShow'), { keyboardHeight }))
  expect(field.element.style.transform).toBe(moved)
  window.dispatchEvent(new Event('keyboardWillHide'))
  expect(field.element.style.transform).toBe('')
  // Unmounting aborts the listeners on the window; else this field would answer the keyboard
  // events of the next row too.
  field.unmount()
})

it('who types as soon as a field has the focus replaces its text, and keeps each letter', () => {
  const field = mountWith('input', vZvSelectOnFocus, undefined).element as HTMLInputElement
  field.value = 'Option 2'
  field.focus()
  const type = (letter: string) => field.setRangeText(letter, field.selectionStart!, field.selectionEnd!, 'end')
  // The focus has selected all of "Option 2", so S replaces it and the cursor stands behind it. If
  // the text were selected again within the next 20 ms, p would replace the S.
  type('S')
  vi.advanceTimersByTime(20)
  type('p')
  expect(field.value).toBe('Sp')
})
