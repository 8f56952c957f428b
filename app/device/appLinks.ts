import { zvHelper } from '@/shell/config'

/** Calls back with each link that opens the installed app, also with the one that has started it. */
export async function onAppLink(handler: (url: string) => void) {
  if (!zvHelper.isNativeShellPresent()) return
  const { App } = await import('@capacitor/app')
  await App.addListener('appUrlOpen', ({ url }) => handler(url))
}
