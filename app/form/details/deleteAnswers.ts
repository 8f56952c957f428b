import type { Id } from '@/shell/records'
import { UserService } from '@/shell/session/UserService'
import { reportFailure } from '@/ui/modal/reportFailure'
import type { FormWrapper } from '../data/Form'
import { FormCacheService } from '../data/FormCacheService'

/**
 * Whether the user may delete a form. Its sender can't take it back, unless they have ended it as well. Where people
 * may send only so often, forms stay: they are counted.
 */
export function mayDeleteForm({ form, formDoneUserId, formCancelUserId }: FormWrapper) {
  if (form.preview) return true
  const { oncePerUser, waitSecondsBeforeNextRunPerUser } = form.config
  if (oncePerUser || waitSecondsBeforeNextRunPerUser) return false
  const myId = UserService.getUserId()
  return !form.createdByMe || formDoneUserId === myId || formCancelUserId === myId
}

/** Asks first; tells whether the form, or all of a sending, is gone. */
export async function deleteAnswers(id: Id, isPreview: boolean) {
  try {
    return Boolean(await FormCacheService.deleteFormWithPopup(id, isPreview))
  } catch (error) {
    reportFailure(error, 'FormAnswerDetailsController: Error deleting a form', { tell: true })
    return false
  }
}
