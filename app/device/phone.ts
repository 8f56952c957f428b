import { Config } from '@/shell/config'

/** Hands a number to the phone app: "tel:…". */
function call(url: string) {
  if (Config.OS.isAndroid && !Config.IsBuildTargetBrowser) window.open(url, '_system')
  else location.href = url
}

export const phone = { call }
