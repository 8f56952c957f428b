import { getCurrentInstance } from 'vue'
import { clipboard } from '@/device/clipboard'
import { Config } from '@/shell/config'
import { t } from '@/shell/languages/texts'
import { clearViewCache } from '@/shell/viewCache'
import { useViewEvents } from '@/shell/useViewEvents'
import { NotificationFactory } from '../modal/NotificationFactory'
import { getTextWithoutHtmlTags } from './htmlText'
import { getAppLink, getWebBaseUrlDynamic } from './ownLinks'
import { printModal } from './printModal'
import { reportFailure } from '../modal/reportFailure'

async function copyTextToClipboard(text: string, stripHtml = false) {
  try {
    await clipboard.copy(stripHtml ? getTextWithoutHtmlTags(text) : text)
  } catch (error) {
    return reportFailure(error, 'ZvUtilsService: Error copying to the clipboard', {
      tell: !Config.IsBuildTargetBrowser,
    })
  }
  NotificationFactory.success(Config.IsBuildTargetBrowser ? '' : t('common.notification.copied_to_clipboard_success'))
}

/** Compares major, minor and revision as numbers; a part that one of them lacks counts as equal. */
function isVersionOutdated(current: string, required: string | undefined) {
  if (!required) return false
  const [currentParts, requiredParts] = [current, required].map((version) =>
    version.split('.').map((part) => parseInt(part)),
  )
  for (const index of [0, 1, 2]) {
    const [mine, needed] = [currentParts![index], requiredParts![index]]
    if (mine === undefined || needed === undefined) return false
    if (mine !== needed) return mine < needed
  }
  return false
}

/** Stops what plays in the calling screen whenever it is left. */
function pauseAllVideosOnLeave() {
  const screen = getCurrentInstance()?.proxy
  useViewEvents({
    left() {
      const page: unknown = screen?.$el
      if (!(page instanceof Element)) return
      for (const video of page.querySelectorAll('video')) video.pause()
      // A foreign page only stops when it is loaded anew.
      for (const frame of page.querySelectorAll<HTMLIFrameElement>('iframe[src]'))
        frame.setAttribute('src', frame.getAttribute('src')!)
    },
  })
}

export const ZvUtilsService = {
  copyTextToClipboard,
  getAppLink,
  getWebBaseUrlDynamic,
  isVersionOutdated,
  pauseAllVideosOnLeave,
  /** Whenever the calling screen has been entered, all others are built anew at their next visit. */
  clearHistory: () => useViewEvents({ entered: () => void clearViewCache() }),
  printModal,
}
