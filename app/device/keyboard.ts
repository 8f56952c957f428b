import { Config, zvHelper } from '@/shell/config'
import { zvRemoteLogger } from '@/shell/remoteLogger'

/** Opens the keyboard for the field that has the focus. iOS only lets the user do that. */
async function show() {
  if (!zvHelper.isNativeShellPresent() || Config.OS.isIOS) return
  const { Keyboard } = await import('@capacitor/keyboard')
  await Keyboard.show().catch((error) => zvRemoteLogger.error('keyboard: Error opening the keyboard', error))
}

/** The row above the keys that leads through the fields of a form; other systems than iOS have none. */
async function setAccessoryBarVisible(isVisible: boolean) {
  if (!zvHelper.isNativeShellPresent() || !Config.OS.isIOS) return
  const { Keyboard } = await import('@capacitor/keyboard')
  await Keyboard.setAccessoryBarVisible({ isVisible }).catch((error) =>
    zvRemoteLogger.error('keyboard: Error changing the accessory bar', error),
  )
}

export const deviceKeyboard = { show, setAccessoryBarVisible }
