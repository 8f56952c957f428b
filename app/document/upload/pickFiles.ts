import { Config } from '@/shell/config'
import { openDialog } from '@/ui/modal/openDialog'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import type { BrowserUploadParameters } from './BrowserUpload.vue'
import { chooseFiles } from './chooseFiles'

/** Nothing can be dragged to a phone's page, whatever its browser says that it is. */
const isPhone = () => Config.isMobileOrTablet || matchMedia('(hover: none) and (pointer: coarse)').matches

/**
 * Lets the user pick files in a browser: phones open their own chooser at once, elsewhere a dialog also takes what is dropped and
 * pasted. Gives nothing when the user leaves it.
 */
export function pickFiles(parameters: BrowserUploadParameters, failure: string) {
  if (!isPhone()) return openDialog(ZvModalService.showBrowserUploadDialog(parameters), failure)
  const kind = parameters.onlyImages ? 'image' : 'document'
  return chooseFiles(parameters.multipleUpload ? `${kind}s` : kind, parameters)
}
