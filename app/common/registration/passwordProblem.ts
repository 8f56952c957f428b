import { ServerErrorService } from '../../shell/http/ServerErrorService'

/** The text of the language tables for a password that the server has refused; nothing when it failed for another reason. */
export function passwordProblem(error: unknown): string | undefined {
  if (ServerErrorService.isViolated(error, 'password', 'TOO_COMMON')) return 'common.error.password.too_common_pw'
  if (ServerErrorService.isViolated(error, 'password', 'TOO_WEAK')) return 'common.error.password.too_weak_pw'
  return undefined
}
