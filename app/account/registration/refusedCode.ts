import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { replacedCode } from './replacedCode'

/** Why a code, or the registration that it has opened, leads nowhere, by the name of the texts; nothing for other failures. */
export function refusedCode(error: unknown) {
  if (ServerErrorService.conflict(error)) return 'registration_already_completed_error'
  return replacedCode(error) ?? (ServerErrorService.notFound(error) ? 'no_code_in_link_error' : undefined)
}
