import { Config } from '@/shell/config'

interface AppPlugin {
  addListener(event: 'appUrlOpen', listener: (data: { url: string }) => void): Promise<unknown>
}

/** Calls back with each link that opens the installed app, also with the one that has started it. */
export async function onAppLink(handler: (url: string) => void) {
  if (Config.IsBuildTargetBrowser) return
  const { mayHavePlugin, withPlugin } = await import('./plugin')
  if (!mayHavePlugin('App')) return
  await withPlugin<AppPlugin, unknown>('App', (plugin) => plugin.addListener('appUrlOpen', ({ url }) => handler(url)))
}
