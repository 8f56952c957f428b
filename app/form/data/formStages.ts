import type { FormInstance } from './Form'

/** The stage whose people get the form next; nothing when the step ends its way. */
export function nextStage({ flowType, flowState }: FormInstance) {
  if (flowType === 'LEVEL_ZERO') return 'CONFIRM'
  if (flowState === 'INIT') return 'L1'
  return flowType === 'LEVEL_TWO' && flowState === 'L1' ? 'L2' : undefined
}

/** Whether a dialog will ask for the recipients when the form is sent. */
export const asksForRecipients = (form: FormInstance) => {
  const stage = nextStage(form)
  return stage !== undefined && form.recipients?.[stage]?.length !== 1
}
