import { reactive, watchEffect } from 'vue'
import { closeSoftKeyboard, softKeyboard } from '../keyboard/softKeyboard'
import { homeButton } from './homeButton'
import { ZvScreenDimensionsService } from '../screen/ZvScreenDimensionsService'
import { pushThemeColorSidemenuOpen, setThemeColorDefault } from '@/tenant/themeColor'
import { appEvents } from '@/shell/events'
import { router } from '@/shell/router'
import { zvStorage } from '@/shell/storage/zvStorage'
import { followPointer } from './menuPointer'

const DOCKED = 'leftSideMenuLockEnabled'
/** Up to this width, in pixels, the content needs all of the window. */
const NARROW = 1130
const OWNER = 'side_menu_left'

type MenuState = 'closed' | 'open' /** Only while the pointer is near. */ | 'peeking'

const state = reactive({
  left: 'closed' as MenuState,
  right: false,
  isPageLocked: false,
  /** What the user wants on wide windows; a narrow one never docks the menu. */
  wantsDock: true,
  width: 0,
})
let started = false

const mayDock = () => state.width > NARROW
const isDocked = () => state.wantsDock && mayDock()
const isLeftOpen = () => state.left !== 'closed'

/** The editor has to let go of the focus first, or it would take the keyboard back. */
function leaveText() {
  if (softKeyboard.isOpen) appEvents.send('area-outside-editor-clicked')
  closeSoftKeyboard()
}

const coversPage = () => state.left === 'open' || state.right
const lockPage = () => void (state.isPageLocked = coversPage())

/** The one place that opens and closes the menus. */
function show(left: MenuState, right = false) {
  const wasCovered = isLeftOpen() || state.right
  state.left = isDocked() ? 'closed' : left
  state.right = right
  const isCovered = isLeftOpen() || right
  state.isPageLocked = false
  if (isLeftOpen()) homeButton.hide(OWNER)
  else homeButton.show(OWNER)
  if (wasCovered === isCovered) return
  if (!isCovered) return setThemeColorDefault()
  pushThemeColorSidemenuOpen()
  leaveText()
}

const openLeftSideMenu = () => show('open')
const closeSideMenus = () => show('closed')

/** For what a menu leads to. */
function leaveFor(open: () => unknown) {
  closeSideMenus()
  open()
}

function setDock(wanted: boolean) {
  state.wantsDock = wanted
  zvStorage.set(DOCKED, wanted)
}

/** Docks the left menu beside the content, or lets it lie over the content again. */
function lockLeftSideMenu() {
  setDock(!isDocked())
  show('peeking') // the pointer is still over it
}

function forceCloseLeftSideMenu() {
  if (isDocked()) setDock(false)
  closeSideMenus()
}

function resized(width: number) {
  const wasDocked = isDocked()
  state.width = width
  if (wasDocked !== isDocked()) show('closed', state.right)
}

/** Each frame with a left menu calls this when it is built; the menus behave the same in all of them. */
function handleSideMenus() {
  if (started) return
  started = true
  state.wantsDock = zvStorage.p[DOCKED] !== false
  ZvScreenDimensionsService.onInitAndResize(resized)
  watchEffect(() => document.body.classList.toggle('lock-enabled', isDocked()))
  followPointer({
    isOpen: isLeftOpen,
    isKept: () => state.left === 'open' || isDocked(),
    open: () => show('peeking'),
    close: closeSideMenus,
  })
  document.addEventListener('keydown', lockPage, true)
  router.afterEach((to, from, failure) => {
    const isSamePath = to.path === from.path
    // The browser's back button may only have closed something. All groups share their paths.
    if (failure || (isSamePath && to.query.groupId === from.query.groupId)) return
    closeSideMenus()
    if (!isSamePath) leaveText()
  })
  appEvents.on('app-admin-console-opened-or-closed', ({ opened }) => (opened ? openLeftSideMenu() : closeSideMenus()))
}

/** The menus at the left and right edge of the app's frames. Templates follow what it tells. */
export const SideMenuService = {
  handleSideMenus,
  isDocked,
  mayDock,
  isLeftOpen,
  isRightOpen: () => state.right,
  /** The user has opened a menu, which lies over the page until it closes. */
  coversPage,
  /** Keys can't reach the page, all of which is styled anew for that: people who use none needn't wait for it. */
  isPageLocked: () => state.isPageLocked,
  openLeftSideMenu,
  /** The menu button: it also puts a docked menu away. */
  toggleLeftSideMenu: () => (isDocked() || isLeftOpen() ? forceCloseLeftSideMenu() : openLeftSideMenu()),
  toggleRightSideMenu: () => show('closed', !state.right),
  closeSideMenus,
  leaveFor,
  lockLeftSideMenu,
  forceCloseLeftSideMenu,
}
