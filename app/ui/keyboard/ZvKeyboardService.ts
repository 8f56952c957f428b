import { deviceKeyboard } from '@/device/keyboard'
import { upperLayers } from '@/shell/upperLayers'
import { closeSoftKeyboard, softKeyboard, startSoftKeyboard } from './softKeyboard'
import { ZvKeyboardMessagesService } from './ZvKeyboardMessagesService'

/** The screen whose selection lists need the row above the keys: without it nobody can leave them. */
let barOwner: string | undefined

function setBarOwner(ownerId: string | undefined) {
  barOwner = ownerId
  void upperLayers.platformReady().then(() => deviceKeyboard.setAccessoryBarVisible(ownerId !== undefined))
}

function start() {
  startSoftKeyboard()
  setBarOwner(undefined)
  ZvKeyboardMessagesService.start()
}

/** The keyboard on the screen of a device. */
export const ZvKeyboardService = {
  start,
  closeKeyboard: closeSoftKeyboard,
  showKeyboard() {
    if (!softKeyboard.isOpen) void deviceKeyboard.show()
  },
  isKeyboardOpen: () => softKeyboard.isOpen,
  activateWorkaroundForHtmlSelects: (ownerId: string) => void (barOwner === undefined && setBarOwner(ownerId)),
  deactivateWorkaroundForHtmlSelects: (ownerId: string) => void (barOwner === ownerId && setBarOwner(undefined)),
}
