import { Config } from '@/shell/config'

/**
 * For what would be lost with the page: until the returned function is called, the browser asks before it reloads or
 * leaves the page, provided that `isNeeded` says so then.
 */
export function askBeforeReload(isNeeded = () => true) {
  const ask = (event: Event) => void (isNeeded() && event.preventDefault())
  if (Config.IsBuildTargetBrowser) addEventListener('beforeunload', ask)
  return () => removeEventListener('beforeunload', ask)
}
