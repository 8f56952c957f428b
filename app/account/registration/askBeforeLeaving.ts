import { onScopeDispose } from 'vue'
import { ZvActionSheetService } from '@/ui/modal/ZvActionSheetService'
import { askBeforeReload } from '@/ui/utilities/leaveWarning'

/**
 * People in the middle of a registration, or of a message to the organisation, are asked before they leave it: by the
 * returned `cancel`, which is for the dialog to offer, and by the browser when they reload the page.
 */
export function askBeforeLeaving(close: () => void, hasBegun = () => true) {
  onScopeDispose(askBeforeReload(hasBegun), true)
  return function cancel() {
    if (hasBegun()) ZvActionSheetService.showConfirmCancelActionSheet(close)
    else close()
  }
}
