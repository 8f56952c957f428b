import { t } from '@/shell/languages/texts'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import { isNobody, type EditedSettings } from './settings'

/** Whether visitors can send a form: they can't choose who gets it, so it needs one list with somebody in it. */
export function isReadyForVisitors({ flowType, recipients }: EditedSettings) {
  if (flowType === 'LEVEL_ZERO') return true
  const [first, second] = recipients.L1 ?? []
  const isMissing = !first || isNobody(first.restriction)
  if (!second && !isMissing) return true
  const problem = second ? 'only_one_recipient_may_be' : 'recipient_has_to_be'
  const text = (part: 'title' | 'body') =>
    t(`form-template-settings.popup.${part}.${problem}_configured_in_public_area`)
  void ZvPopupService.alert(text('title'), text('body'), t('common.button.ok_got_it'))
  return false
}
