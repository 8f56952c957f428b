import { Config } from '@/shell/config'

interface HapticsPlugin {
  selectionStart(): Promise<void>
  selectionChanged(): Promise<void>
  selectionEnd(): Promise<void>
  vibrate(options: { duration: number }): Promise<void>
}

let plugin: HapticsPlugin | undefined

/** A short touch that one feels: something has been chosen. Nothing in a browser. */
async function selection() {
  if (Config.IsBuildTargetBrowser) return
  const { registerPlugin } = await import('@capacitor/core')
  plugin ??= registerPlugin<HapticsPlugin>('Haptics')
  if (!Config.OS.isIOS) return plugin.vibrate({ duration: 100 })
  await plugin.selectionStart()
  await plugin.selectionChanged()
  await plugin.selectionEnd()
}

export const haptics = { selection }
