import { onScopeDispose } from 'vue'
import { deviceKeyboard } from '@/device/keyboard'
import { upperLayers } from '@/shell/upperLayers'
import { useViewEvents } from '@/shell/useViewEvents'
import { closeSoftKeyboard, startSoftKeyboard } from './softKeyboard'
import { ZvKeyboardMessagesService } from './ZvKeyboardMessagesService'

/** The screens whose selection lists need the row above the keys: without it nobody can leave the lists. */
const barOwners = new Set<string>()

const placeBar = () =>
  void upperLayers.platformReady().then(() => deviceKeyboard.setAccessoryBarVisible(barOwners.size > 0))

function activate(ownerId: string) {
  barOwners.add(ownerId)
  if (barOwners.size === 1) placeBar()
}

function deactivate(ownerId: string) {
  if (barOwners.delete(ownerId) && !barOwners.size) placeBar()
}

/** Called in the setup of a screen with selection lists: they can be left while it is shown. */
function handleHtmlSelectWoraroundForPages(ownerId: string) {
  const leave = () => deactivate(ownerId)
  activate(ownerId)
  useViewEvents({ entered: () => activate(ownerId), left: leave })
  onScopeDispose(leave)
}

function start() {
  startSoftKeyboard()
  placeBar()
  ZvKeyboardMessagesService.start()
}

/** The keyboard on the screen of a device. */
export const ZvKeyboardService = {
  start,
  closeKeyboard: closeSoftKeyboard,
  activateWorkaroundForHtmlSelects: activate,
  deactivateWorkaroundForHtmlSelects: deactivate,
  handleHtmlSelectWoraroundForPages,
}
