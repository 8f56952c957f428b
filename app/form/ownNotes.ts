import { UserService } from '@/shell/session/UserService'
import type { FormInstance } from './data/Form'
import { FormCacheService } from './data/FormCacheService'

/** What somebody has written for those who take a step with a form: the user reads again what they were told after theirs. */
export function ownNotes(form: FormInstance) {
  const { config, createdByMe, flowState, histories } = form
  // Who stays anonymous isn't named to themselves either. Of a sending each reader has a form of their own.
  const isMine = ({ from, userId }: FormInstance['histories'][number]) => {
    if (from === 'INIT') return createdByMe
    return userId ? userId === UserService.getUserId() : config.multiple
  }
  const steps = histories.filter(({ to }) => flowState !== 'CANCEL' || to === flowState) // "You will hear from us" is over
  const notes = steps.filter(isMine).map(({ to }) => FormCacheService.getWrittenMessage(to, form))
  return [...new Set(notes.filter(Boolean))]
}
