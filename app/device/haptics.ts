import { Config, zvHelper } from '@/shell/config'

/** A short touch that one feels: something has been chosen. Nothing in a browser. */
async function selection() {
  if (!zvHelper.isNativeShellPresent()) return
  const { Haptics } = await import('@capacitor/haptics')
  if (!Config.OS.isIOS) return Haptics.vibrate({ duration: 100 })
  await Haptics.selectionStart()
  await Haptics.selectionChanged()
  await Haptics.selectionEnd()
}

export const haptics = { selection }
