/*
 * Drives the one shared menu state through window sizes, menu calls and mouse events, and checks
 * which menus are open or docked afterwards. The tests depend on their order: between them only
 * the open menus and the dialog flag are reset, while the window width and the wish to dock carry
 * over. The pointer test needs the menu undocked, as the test of the user's choice leaves it,
 * because a docked menu ignores the pointer.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { ZvScreenDimensionsService } from '../screen/ZvScreenDimensionsService'
import { zvStorage } from '@/shell/storage/zvStorage'
import { openingWidth } from './menuPointer'
import { SideMenuService as menus } from './SideMenuService'

/**
 * Mocks are moved above the imports, so the flag they read has to be hoisted as well.
 */
const dialog = vi.hoisted(() => ({ isOpen: false }))
vi.mock('../modal/ModalPresenterService', () => ({
  ModalPresenterService: { isModalDialogOpen: () => dialog.isOpen },
}))

function resize(width: number) {
  const page = document.documentElement
  Object.defineProperty(page, 'clientWidth', { value: width, configurable: true })
  Object.defineProperty(page, 'clientHeight', { value: 800, configurable: true })
  window.dispatchEvent(new Event('resize'))
  vi.runAllTimers()
}
function point(clientX: number, clientY: number) {
  document.dispatchEvent(new MouseEvent('mousemove', { clientX, clientY }))
  return menus.isLeftOpen()
}

beforeAll(() => {
  vi.useFakeTimers()
  ZvScreenDimensionsService.start()
  resize(1600)
  menus.handleSideMenus()
  menus.handleSideMenus() // another frame: still one set of listeners
})
beforeEach(() => {
  dialog.isOpen = false
  menus.closeSideMenus()
})

test('docked on wide windows, over the content on narrow ones, and docked again when the window grows', () => {
  // One pixel above the limit of 1130, so the first width that docks.
  resize(1131)
  expect(menus.isDocked()).toBe(true)
  menus.toggleRightSideMenu()
  resize(1130)
  expect([menus.isDocked(), menus.isLeftOpen(), menus.isRightOpen()]).toEqual([false, false, true])
  menus.toggleLeftSideMenu()
  expect(menus.isLeftOpen()).toBe(true)
  resize(1131)
  expect([menus.isDocked(), menus.isLeftOpen()]).toEqual([true, false])
})

test('the choice of the user is kept', () => {
  menus.lockLeftSideMenu()
  // Undocking leaves the menu peeking over the content; docking again closes that overlay.
  expect([menus.isDocked(), menus.isLeftOpen()]).toEqual([false, true])
  expect(zvStorage.p.leftSideMenuLockEnabled).toBe(false)
  resize(1000)
  resize(1600)
  expect(menus.isDocked()).toBe(false)
  menus.lockLeftSideMenu()
  expect([menus.isDocked(), menus.isLeftOpen()]).toEqual([true, false])
  menus.forceCloseLeftSideMenu()
  expect([menus.isDocked(), menus.isLeftOpen()]).toEqual([false, false])
})

// A value equal to a limit belongs to the next step: width 2000 with height 300 gives 220.
test.each([
  [1024, 95, 40],
  [1499, 500, 40],
  [1600, 150, 60],
  [1600, 250, 90],
  [1799, 300, 100],
  [1900, 199, 50],
  [2000, 300, 220],
])('in a window of %i px, at the height %i, the pointer opens the menu within %i px', (width, y, expected) => {
  expect(openingWidth(width, y)).toBe(expected)
})

test('the menu follows the pointer, unless the user has opened it or something else is open', () => {
  resize(1600)
  // The opening width is 60 at height 150, so 61 is too far and 59 opens; 55 fails because height
  // 80 lies within the header's 90.
  expect([point(55, 80), point(61, 150), point(59, 150)]).toEqual([false, false, true])
  expect([point(310, 400), point(311, 400)]).toEqual([true, false])

  menus.toggleLeftSideMenu()
  expect(point(900, 400)).toBe(true)
  menus.closeSideMenus()

  dialog.isOpen = true
  expect(point(10, 400)).toBe(false)
  dialog.isOpen = false
  resize(1023)
  expect(point(10, 400)).toBe(false)
  resize(1024)
  expect([point(41, 400), point(39, 400)]).toEqual([false, true])
  document.documentElement.dispatchEvent(new MouseEvent('mouseleave'))
  expect(menus.isLeftOpen()).toBe(false)
})
