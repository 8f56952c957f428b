import { reactive } from 'vue'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { subjects } from '@/shell/subjects'
import { reportFailure } from '@/ui/modal/reportFailure'
import { canRegister } from '@/user/data/smallProfile'
import type { UserWrapper } from '@/user/data/User'
import { RegistrationDataService } from '../registration/RegistrationDataService'
import * as RegistrationService from '../registration/RegistrationService'
import type { InvitingGroup } from './records'

/** Somebody who hasn't registered yet, while the code loads, when that has failed, and with the code. */
export interface InviteeWithCode {
  userWrapper: UserWrapper
  code?: string
  hasFailed: boolean
  /** The person may do more than the signed-in user, who could win that by the code: another try won't bring it. */
  isSecret?: boolean
}

export const inviteeOf = (userWrapper: UserWrapper, code?: string): InviteeWithCode =>
  reactive({ userWrapper, code, hasFailed: false })

export const isUnregistered = ({ smallProfile }: UserWrapper) => canRegister(smallProfile)

/** Whether the sheet can tell the way in: with a company account nobody needs a code. */
export const hasWayIn = ({ code }: InviteeWithCode) => Boolean(code) || !RegistrationService.hasPasswords()

/** Never fails: the invitee holds what has come of it. Owners of a group get the codes of its members there. */
export async function loadCode(invitee: InviteeWithCode, groupWrapper?: InvitingGroup) {
  const { id } = invitee.userWrapper.user
  invitee.hasFailed = false
  if (hasWayIn(invitee)) return
  try {
    const answer = groupWrapper
      ? await subjects.group!.getInvitationCode(id, groupWrapper.group.id)
      : await RegistrationDataService.getInvitationCode(id)
    invitee.code = answer.code
  } catch (error) {
    invitee.hasFailed = true
    invitee.isSecret = ServerErrorService.badRequest(error)
    if (invitee.isSecret) return
    reportFailure(error, 'InviteeSignUpInstructionsController: An error occurred while loading invitation details')
  }
}
