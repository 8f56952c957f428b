import './editorEvents'
import { watch } from 'vue'
import { deviceKeyboard } from '@/device/keyboard'
import { Config } from '@/shell/config'
import { appEvents } from '@/shell/events'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { ModalPresenterService } from '../modal/ModalPresenterService'
import { isEnlarged } from '../screen/enlarged'
import { LOW_HEIGHT } from '../screen/widths'
import { fieldInUse, TURNED } from './fieldInUse'
import { softKeyboard } from './softKeyboard'

const OPEN = 'zv-messages-keyboard-open'
/** After a resume the device closes the keyboard at some moment of its own. */
const OPEN_AGAIN_AFTER = [500, 1000]
/** Phones with keys of their own show a narrow bar above the page's end while a field has the focus. */
const HAS_KEYS = /^BB[FEB]100/
const BAR_OF_KEYS = 40
/** No keyboard is lower; the address bar of a browser is. */
const LEAST_KEYBOARD = 150
/** Above the keyboard of a small phone, title and buttons of a dialog would leave two lines to what is written. */
const LOW_WITH_KEYBOARD = 340
/** Suggestions above the keys come and go while somebody writes. */
const SUGGESTIONS = 60
/** No address bar is higher; of a page beside another app the keyboard may cover little more. */
const ADDRESS_BAR = 80

let footer: HTMLElement | undefined
/** What lies over the page and has a keyboard of its own. */
const pausedBy = new Set<string>()
let isRaised = false
let coveredBefore = 0
/** How high the page was that the keyboard left to see. */
let seenHeight = 0
let seenWidth = 0
/** The page while no keyboard is open. */
let fullSize = { width: 0, height: 0 }

/** How much of the page's end lies under the keyboard. */
function coveredHeight() {
  if (Config.isBuildTargetBrowserAndMobileDevice) {
    const { height = innerHeight, offsetTop = 0 } = visualViewport ?? {}
    return isEnlarged() ? 0 : Math.max(0, Math.round(innerHeight - height - offsetTop))
  }
  if (HAS_KEYS.test(Config.deviceModel ?? '')) return footer?.contains(document.activeElement) ? BAR_OF_KEYS : 0
  // Some devices make the page smaller themselves.
  const lost = fullSize.width === innerWidth ? Math.max(0, fullSize.height - innerHeight) : 0
  return Math.max(0, softKeyboard.height - lost)
}

function measurePage() {
  if (softKeyboard.isOpen) return
  // Browsers don't say that their keyboard has made the page lower.
  const isSame = Config.isBuildTargetBrowserAndMobileDevice && fullSize.width === innerWidth
  fullSize = { width: innerWidth, height: isSame ? Math.max(fullSize.height, innerHeight) : innerHeight }
}

const hasKeyboardOfBrowser = () =>
  Boolean(Config.isBuildTargetBrowserAndMobileDevice && footer?.contains(document.activeElement)) &&
  fullSize.height - innerHeight >= LEAST_KEYBOARD

/** Dialogs keep their form while a finger moves the page above an iPhone's keyboard: that leaves as much to see. */
function noteLowness() {
  const { classList } = document.documentElement
  const { height = innerHeight, scale = 1 } = window.visualViewport ?? {}
  const seen = Math.min(seenHeight, height * scale)
  const withKeyboard = LOW_WITH_KEYBOARD + (classList.contains('zv-low') ? SUGGESTIONS : 0)
  classList.toggle('zv-low', seen <= (fullSize.height - seen < LEAST_KEYBOARD ? LOW_HEIGHT : withKeyboard))
}

/** Dialogs end above the keyboard (`--zv-keyboard`), and the field in use stays in sight when the page gets lower or is turned. */
function makeRoom(covered: number) {
  // The browser computes the style of the whole page anew, also for the same value.
  if (covered !== coveredBefore) document.documentElement.style.setProperty('--zv-keyboard', `${covered}px`)
  coveredBefore = covered
  const lost = seenHeight - (innerHeight - covered)
  seenHeight = innerHeight - covered
  const isTurned = seenWidth !== innerWidth
  seenWidth = innerWidth
  noteLowness()
  const field = fieldInUse.get()
  // Browsers show the line that is being written, but not the button below it that sends it.
  const sender = field?.closest('.composer') ?? field?.closest('form')?.querySelector('.zv-submit')
  if (lost > ADDRESS_BAR) sender?.scrollIntoView({ block: 'nearest' })
  const show = () => field?.isContentEditable || field?.scrollIntoView({ block: 'nearest' })
  if (lost > 0 || isTurned) show()
  if (isTurned) setTimeout(show, TURNED)
}

function place() {
  measurePage()
  const covered = coveredHeight()
  makeRoom(covered)
  if (!footer) return
  const height = pausedBy.size ? 0 : covered
  isRaised = height > 0 || ((softKeyboard.isOpen || hasKeyboardOfBrowser()) && !pausedBy.size)
  footer.style.marginBottom = height ? `${height}px` : ''
  document.body.classList.toggle(OPEN, isRaised)
}

const placeSoon = () => setTimeout(place) // the focus has moved by then

/** Keeps the bar for writing above the keyboard; what lies over it gets smaller. */
function initMessagesKeyboard(footerBar: HTMLElement) {
  removeMessagesKeyboard()
  footer = footerBar
  footer.addEventListener('focusin', placeSoon)
  footer.addEventListener('focusout', placeSoon)
  place()
}

/** A screen that leaves names its own bar: the next screen can have come already. */
function removeMessagesKeyboard(footerBar = footer) {
  if (!footer || footerBar !== footer) return
  footer.removeEventListener('focusin', placeSoon)
  footer.removeEventListener('focusout', placeSoon)
  footer.style.marginBottom = ''
  footer = undefined
  isRaised = false
  document.body.classList.remove(OPEN)
}

/** Something lies over the page now: the bar stays down until that is gone. */
function pauseListener(ownerId: string) {
  if (softKeyboard.isOpen) appEvents.send('area-outside-editor-clicked')
  pausedBy.add(ownerId)
  place()
}

function removePauseListener(ownerId: string) {
  pausedBy.delete(ownerId)
  place()
}

function openAgain() {
  const wasRaised = isRaised
  place()
  for (const delay of OPEN_AGAIN_AFTER)
    setTimeout(() => {
      if (wasRaised && footer && !pausedBy.size && !softKeyboard.isOpen) void deviceKeyboard.show()
    }, delay)
}

function start() {
  fieldInUse.start()
  place()
  watch(softKeyboard, place, { flush: 'sync' })
  window.addEventListener('resize', place)
  visualViewport?.addEventListener('resize', place)
  visualViewport?.addEventListener('scroll', place)
  ZvUpdateService.onResumeOrOnline('keyboard', openAgain)
  ZvUpdateService.onSignInAndSignOut('keyboard', undefined, () => removeMessagesKeyboard())
  ModalPresenterService.pauseWhileOpen((modalId) => {
    pauseListener(modalId)
    return () => removePauseListener(modalId)
  })
}

/** Keeps the bar of a chat or an article in which people write above the keyboard. */
export const ZvKeyboardMessagesService = {
  start,
  initMessagesKeyboard,
  removeMessagesKeyboard,
  pauseListener,
  removePauseListener,
}
