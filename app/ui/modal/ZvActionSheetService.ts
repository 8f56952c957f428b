import { shallowReactive } from 'vue'
import { t } from '@/shell/languages/texts'
import type { IconName } from '../directives/ZvIcon.vue'
import type { PopupText } from './markupText'
import { ModalPresenterService } from './ModalPresenterService'

interface ActionSheetButton {
  text: string
  icon?: IconName
  className?: string
  /** Why it can't be chosen now. */
  reason?: string
}
export interface ActionSheetOptions {
  titleText?: PopupText
  buttons?: ActionSheetButton[]
  /** Called with the place of the chosen button; returns true to close the sheet. */
  buttonClicked?(index: number): boolean
  destructiveText?: string
  destructiveButtonClicked?(): boolean
  cancelText?: string
  cancel?(): void
}
export interface OpenSheet {
  id: number
  options: ActionSheetOptions
  /** Where the clicked element was; without one the sheet opens in the middle. */
  anchor?: Position
  /** What screen readers call the sheet: the name of the clicked element. */
  name: string
  isOpen: boolean
}
interface Position {
  left: number
  top: number
}
interface Size {
  width: number
  height: number
}

export const sheets = shallowReactive<OpenSheet[]>([])
let lastId = 0

const MARGIN = 10
const HALF_WIDTH = 130

/** The place of a sheet: left of the clicked element and level with it, or above it where the window ends. */
export function placeSheet(screen: Size, sheet: Size, anchor?: Position): Position {
  if (!anchor) return { left: screen.width / 2 - HALF_WIDTH, top: screen.height / 2 - HALF_WIDTH }
  const left = anchor.left - sheet.width
  const top = anchor.top + sheet.height > screen.height ? anchor.top - sheet.height : anchor.top
  return { left: left < 0 ? MARGIN : left, top: top <= 0 ? MARGIN : top }
}

/** Opens a sheet beside the element that was clicked. Screens call `showActions`, whose entries carry their action. */
function show(options: ActionSheetOptions, clickEvent?: Event) {
  const clicked = clickEvent?.currentTarget
  // A row that opens a sheet as a whole has dots at its end.
  const sign = clicked instanceof Element ? (clicked.querySelector('.zv-row__sign') ?? clicked) : undefined
  const anchor = sign?.getBoundingClientRect()
  const name = (clicked instanceof Element && clicked.ariaLabel) || t('common.button.menu')
  sheets.push(shallowReactive({ id: ++lastId, options, anchor, name, isOpen: true }))
}

export function removeSheet(sheet: OpenSheet) {
  const at = sheets.indexOf(sheet)
  if (at >= 0) sheets.splice(at, 1)
}

/** Asks whether to drop what has been edited. */
function showConfirmCancelActionSheet(onDismiss?: () => void, titleText = t('common.label.confirm_cancel_edit')) {
  const options: ActionSheetOptions = {
    titleText,
    destructiveText: t('common.asbutton.dismiss_changes'),
    destructiveButtonClicked() {
      options.cancel = undefined // a dialog that closes takes back what it asks, and that would mean staying
      onDismiss?.()
      return true
    },
    cancelText: t('common.asbutton.cancel'),
    cancel: ModalPresenterService.stay,
  }
  show(options)
}

export const ZvActionSheetService = { show, showConfirmCancelActionSheet }
