import { keptForm } from '@/ui/modal/keptForm'
import type { FlowState, FormInstance } from '../data/Form'
import { keptNameOf } from '../data/unsentForms'
import { restoreContent, takeAlong, type WrittenContent } from './writtenContent'

/** The states in which a form is written in, one after the other. */
const stages: FlowState[] = ['INIT', 'L1', 'L2']

/** Keeps in this browser what the server doesn't have yet of a form, for each of its stages. */
export function keepWords(form: FormInstance, saved: WrittenContent) {
  const fields = Object.keys(saved)
  const keptIn = (flowState: FlowState) =>
    keptForm<WrittenContent>({ name: keptNameOf({ id: form.id, flowState }), fields })

  /** Puts back what was left. Gives answers from an earlier stage that have no place any more. */
  const restore = () =>
    stages.flatMap((stage) => {
      const kept = keptIn(stage).take(saved)
      if (kept && stage !== form.flowState) return takeAlong(form, kept.edited, kept.before)
      restoreContent(form, kept?.edited ?? {})
      return []
    })

  return {
    restore,
    keep: (now: WrittenContent, before: WrittenContent) => keptIn(form.flowState).keep(now, before, before),
    forget: (forgotten = stages) => forgotten.forEach((stage) => keptIn(stage).forget(saved)),
  }
}
