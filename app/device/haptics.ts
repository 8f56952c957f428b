import { Config, zvHelper } from '@/shell/config'
import { zvRemoteLogger } from '@/shell/remoteLogger'

async function touch() {
  if (!zvHelper.isNativeShellPresent()) return
  const { Haptics } = await import('@capacitor/haptics')
  if (!Config.OS.isIOS) return Haptics.vibrate({ duration: 100 })
  await Haptics.selectionStart()
  await Haptics.selectionChanged()
  await Haptics.selectionEnd()
}

/** Lets the user feel that something has begun. A device that can't doesn't keep anything from going on. */
export function vibrateShort() {
  touch().catch((error) => zvRemoteLogger.error('VibrateService: Error', error))
}
