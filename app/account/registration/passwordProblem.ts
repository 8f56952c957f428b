import type { TextKey } from '@/shell/languages/texts'
import { ServerErrorService } from '@/shell/http/ServerErrorService'

export const TOO_COMMON = 'common.error.password.too_common_pw'

/** The text of the language tables for a password that the server has refused; nothing when it failed for another reason. */
export function passwordProblem(error: unknown): TextKey | undefined {
  if (ServerErrorService.isViolated(error, 'password', 'TOO_COMMON')) return TOO_COMMON
  if (ServerErrorService.isViolated(error, 'password', 'TOO_WEAK')) return 'common.error.password.too_weak_pw'
  return undefined
}
