import { popupTexts } from '@/shell/languages/popupTexts'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { isNobody, type EditedSettings } from './settings'

/** Whether visitors can send a form: they can't choose who gets it, so it needs one list with somebody in it. */
export function isReadyForVisitors({ flowType, recipients }: EditedSettings) {
  if (flowType === 'LEVEL_ZERO') return true
  const [first, second] = recipients.L1 ?? []
  const isMissing = !first || isNobody(first.restriction)
  if (!second && !isMissing) return true
  const problem = second ? 'only_one_recipient_may_be' : 'recipient_has_to_be'
  const name = `${problem}_configured_in_public_area` as const
  void ZvPopupService.alert(...popupTexts('form-template-settings.popup', name))
  return false
}
