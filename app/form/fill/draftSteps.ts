import { is } from 'quasar'
import { UnfitFile } from '@/document/upload/uploadFailures'
import { appEvents } from '@/shell/events'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { inTime } from '@/shell/outbox/inTime'
import { withSpinner } from '@/ui/modal/withSpinner'
import type { FormAction, FormInstance } from '../data/Form'
import { ALREADY_SENT } from '../data/formInstances'
import * as formSteps from '../data/formSteps' // with what sends a form, whose line can be lost while it is open
import type { FormDraft } from './formDraft'
import type { ServerContent } from './serverContent'
import { contentOf } from './writtenContent'

/** In milliseconds: so long people wait for news before they send a form. The step itself looks again. */
const LOOK = 1000

/** 'left behind': it was sent elsewhere without the last words. */
export type Phase = 'open' | 'over' | 'left behind'

/** An open draft, with what only its steps need of it. */
export interface DraftWork {
  draft: { -readonly [Field in keyof FormDraft]: FormDraft[Field] }
  server: ServerContent
  isPublic: boolean
  phase(): Phase
  /** Brings what is new once everything has ended that was begun before. Gives the form when it has gone on meanwhile. */
  catchNews(): Promise<FormInstance | undefined>
  /** The form was sent with everything. */
  close(): void
  withdrawWarning(): void
}

/** Brings what is new before a step, as far as that comes in a moment. */
function lookFirst({ draft, catchNews }: DraftWork) {
  const news = catchNews()
    .catch(() => undefined)
    .finally(() => (draft.isOutOfReach = false))
  draft.isOutOfReach = true
  return withSpinner(() => inTime(news, LOOK))
}

/** For `FormDraft.send`. */
export async function sendDraft<Result>(
  work: DraftWork,
  step: () => Promise<Result | undefined>,
  isRejection = false,
): Promise<Result | undefined> {
  const { draft, phase } = work
  const before = { phase: phase(), flowState: draft.form.flowState }
  if (before.phase === 'left behind') return void (await draft.catchUp()) // tells it once more
  draft.hasLostFile = false
  const stopListening = appEvents.on('spinner:left', () => void (draft.isOnItsWay = true))
  try {
    const reached = (await lookFirst(work))?.flowState
    if (reached)
      appEvents.send(ALREADY_SENT, {
        formId: draft.form.id,
        isOverruled: isRejection !== (reached === 'CANCEL'),
      })
    if (reached || phase() !== before.phase || draft.form.flowState !== before.flowState) return undefined // the user is told
    work.withdrawWarning() // the step tells how it ends
    const result = await step()
    if (result !== undefined) work.close()
    return result
  } catch (error) {
    if (!work.isPublic && ServerErrorService.notFound(error)) draft.finish()
    throw error
  } finally {
    stopListening()
    draft.isOnItsWay = false
  }
}

/** For `FormDraft.passOn`. */
export async function passDraftOn(work: DraftWork, action: FormAction, isWanted = () => true) {
  const { draft, server } = work
  const { form } = draft
  await draft.filesArrived()
  if (draft.hasLostFile) throw new UnfitFile('A file of the form is lost')
  const reached = await work.catchNews().catch((error) => {
    if (ServerErrorService.isPassing(error)) throw error // else the step itself tells what is wrong
  })
  const tellsNothing = action.actionType === 'ABORT' && form.type !== 'form'
  if (reached && !(formSteps.hasTaken(reached, action) && (tellsNothing || server.isAllIn(reached))))
    throw Object.assign(new Error('The form has gone on without the step'), { status: 409 })
  if (!isWanted()) return undefined
  const words = server.noteSending()
  const passed = reached ?? (await formSteps.passOn(form, action, work.isPublic, isWanted))
  if (!passed) return undefined
  if (is.deepEqual(words, contentOf(form))) {
    work.close()
    return passed
  }
  appEvents.send(ALREADY_SENT, { formId: form.id }) // its writer has taken it back, and written on
  return undefined
}
