import type { KeyUnder } from '@/shell/languages/texts'
import { isMarkedAnonymous } from './data/anonymity'
import type { FormInstance, FormWrapper } from './data/Form'

/** Who has brought a form to a stage, under a heading given as the key of its text. */
interface EditorStage {
  heading: KeyUnder<'form-view-answers.label'>
  name: 'formStart' | 'formL1' | 'formDone'
}

export const doneHeadings = { form: 'completed_by', campaign: 'confirmed_by', survey: 'filled_by' } as const

const isOver = ({ flowState }: FormInstance) => flowState === 'CONFIRM' || flowState === 'CANCEL'

/** Whether the sender is named: an anonymous one only where somebody is expected. */
const hasCreator = ({ form, formStartAnonymous }: FormWrapper) =>
  form.flowType !== 'LEVEL_ZERO' && (!formStartAnonymous || form.type === 'form')

export function editorStages(wrapper: FormWrapper, hideCreator = false): EditorStage[] {
  const { form } = wrapper
  const { type, flowType, flowState } = form
  const end = flowType === 'LEVEL_ZERO' ? ('form_created' as const) : doneHeadings[type]
  return [
    ...(!hideCreator && hasCreator(wrapper)
      ? [{ heading: `${type}_created` as const, name: 'formStart' as const }]
      : []),
    ...(flowType === 'LEVEL_TWO' && (flowState === 'L2' || isOver(form))
      ? [{ heading: 'first_receiver' as const, name: 'formL1' as const }]
      : []),
    ...(isOver(form) ? [{ heading: end, name: 'formDone' as const }] : []),
  ]
}

export const stateNames = { L1: 'in_process', L2: 'in_process', CONFIRM: 'completed', CANCEL: 'rejected' } as const

/** The state of a form as the key of its text. Nothing in a campaign or survey, and before a form is sent. */
export function stateKey({ config, flowState }: FormInstance) {
  return config.multiple || flowState === 'INIT' ? undefined : stateNames[flowState]
}

/** Whether people should know that someone's name is hidden: they should while the form is worked on. */
export const isAnonymous = (form: FormInstance) => form.flowState === 'L1' && isMarkedAnonymous(form.type, form)
