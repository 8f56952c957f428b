import { ServerErrorService } from '@/shell/http/ServerErrorService'

/** Why a code opens nothing although it once did, by the name of the texts: its person has the new one, or has to ask. */
export function replacedCode(error: unknown) {
  const { getDetailValue } = ServerErrorService
  if (!getDetailValue(error, 'isReplaced')) return undefined
  return getDetailValue(error, 'isSent') === false ? 'registration_code_replaced' : 'registration_old_code_used'
}
