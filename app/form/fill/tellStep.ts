import { h } from 'vue'
import UserText from '@/ui/html/UserText.vue'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import type { FlowState, FormInstance } from '../data/Form'
import { FormCacheService } from '../data/FormCacheService'

/** Tells that a form has come to its next state. What somebody has written for that stays until it is read, and with the form. */
export function tellStep(flowState: FlowState, form: FormInstance) {
  const usual = FormCacheService.getUsualMessage(flowState, form)
  const written = FormCacheService.getWrittenMessage(flowState, form)
  if (!written) return NotificationFactory.successWithLongShowTime(usual)
  void ZvPopupService.alert(usual, () => h(UserText, { text: written }))
}
