import { onScopeDispose } from 'vue'
import { deviceKeyboard } from '@/device/keyboard'
import { upperLayers } from '@/shell/upperLayers'
import { useViewEvents } from '@/shell/viewEvents'
import { closeSoftKeyboard, softKeyboard, startSoftKeyboard } from './softKeyboard'
import { ZvKeyboardMessagesService } from './ZvKeyboardMessagesService'

/** The screen whose selection lists need the row above the keys: without it nobody can leave them. */
let barOwner: string | undefined

function setBarOwner(ownerId: string | undefined) {
  barOwner = ownerId
  void upperLayers.platformReady().then(() => deviceKeyboard.setAccessoryBarVisible(ownerId !== undefined))
}

const activate = (ownerId: string) => void (barOwner === undefined && setBarOwner(ownerId))
const deactivate = (ownerId: string) => void (barOwner === ownerId && setBarOwner(undefined))

/** Called in the setup of a screen with selection lists: they can be left while it is shown. */
function handleHtmlSelectWoraroundForPages(ownerId: string) {
  const leave = () => deactivate(ownerId)
  activate(ownerId)
  useViewEvents({ entered: () => activate(ownerId), left: leave })
  onScopeDispose(leave)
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
  activateWorkaroundForHtmlSelects: activate,
  deactivateWorkaroundForHtmlSelects: deactivate,
  handleHtmlSelectWoraroundForPages,
}
