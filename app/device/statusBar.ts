import { Config, zvHelper } from '@/shell/config'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { zvPlatformReady } from '@/shell/update/zvPlatformReady'

/** Dialogs that replace each other change the colour several times in a row; the bar only gets the last one. */
const DELAY = 100

let pending: ReturnType<typeof setTimeout> | undefined

async function colorDeviceBar(color: string, darkText: boolean) {
  try {
    const { StatusBar, Style } = await import('@capacitor/status-bar')
    // The plugin names its styles after the background.
    await StatusBar.setStyle({ style: darkText ? Style.Light : Style.Dark })
    if (Config.OS.isAndroid) await StatusBar.setBackgroundColor({ color })
  } catch (error) {
    zvRemoteLogger.error('statusBar: Error setting the colour', error)
  }
}

/** Colours the frame around the app: the browser's own bars, and on devices the status bar. */
function setColor(color: string, darkText: boolean) {
  for (const meta of document.getElementsByName('theme-color')) meta.setAttribute('content', color)
  if (!zvHelper.isNativeShellPresent()) return
  void zvPlatformReady().then(() => {
    clearTimeout(pending)
    pending = setTimeout(() => void colorDeviceBar(color, darkText), DELAY)
  })
}

/** The device's own bar goes while a picture fills the screen. */
async function setVisible(isVisible: boolean) {
  if (!zvHelper.isNativeShellPresent()) return
  try {
    const { StatusBar } = await import('@capacitor/status-bar')
    await (isVisible ? StatusBar.show() : StatusBar.hide())
  } catch (error) {
    zvRemoteLogger.error('statusBar: Error showing or hiding the bar', error)
  }
}

export const statusBar = { setColor, setVisible }
