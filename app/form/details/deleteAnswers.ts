import type { Id } from '@/shell/records'
import { UserService } from '@/shell/session/UserService'
import { reportFailure } from '@/ui/modal/reportFailure'
import type { FormWrapper } from '../data/Form'
import { FormCacheService } from '../data/FormCacheService'

/**
 * Whether the user may delete a form. Where the server doesn't say so, its sender can't take it back, nor can who has only passed it
 * on, unless they have ended it as well. Where people may send only so often, forms stay: they are counted.
 */
export function mayDeleteForm({ form, formL1UserId, formDoneUserId, formCancelUserId }: FormWrapper) {
  if (typeof form.currentUserHasPermissionToDelete === 'boolean') return form.currentUserHasPermissionToDelete
  if (form.preview) return true
  const { oncePerUser, waitSecondsBeforeNextRunPerUser } = form.config
  if (oncePerUser || waitSecondsBeforeNextRunPerUser) return false
  const myId = UserService.getUserId()
  return formDoneUserId === myId || formCancelUserId === myId || (!form.createdByMe && formL1UserId !== myId)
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
