import { h } from 'vue'
import { t } from '@/shell/languages/texts'
import UserText from '@/ui/html/UserText.vue'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import type { FlowState, FormInstance } from '../data/Form'
import { FormCacheService } from '../data/FormCacheService'
import { isWaiting } from '../data/unsentForms'
import type { FormDraft } from './formDraft'

/** Tells that a form has come to its next state. */
export function tellStep(flowState: FlowState, form: FormInstance) {
  if (!FormCacheService.getWrittenMessage(flowState, form))
    NotificationFactory.successWithLongShowTime(FormCacheService.getUsualMessage(flowState, form))
}

/** What somebody has written for that stays until it is read, wherever the sender is by then, and with the form. */
export function tellWritten(flowState: FlowState, form: FormInstance) {
  const text = FormCacheService.getWrittenMessage(flowState, form)
  if (text) void ZvPopupService.alert(FormCacheService.getUsualMessage(flowState, form), () => h(UserText, { text }))
}

/** Who has sent a form can read what its processor writes there: nothing waits to be sent. */
export const keptBy = ({ type, flowState }: FormInstance) => (type === 'form' && flowState !== 'INIT' ? '.editor' : '')

/** Tells whoever leaves a form with answers in it that nobody has got them. "Saved" would be taken for that, and isn't so offline. */
export function tellKept({ form, wasSaved, isChanged }: FormDraft) {
  if ((wasSaved || isChanged) && !isWaiting(form.id))
    NotificationFactory.info(t(`form-template-view.notification.kept_for_later${keptBy(form)}`))
}
