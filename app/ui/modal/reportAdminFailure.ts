import { UserService } from '@/shell/session/UserService'
import { reportFailure } from './reportFailure'
import { tellIfImpossible } from './tellIfImpossible'

/** For what only administrators may do: somebody can have taken that role away while they were writing. */
export async function reportAdminFailure(error: unknown, logText: string) {
  if (!(await tellIfImpossible(error, UserService.hasRoleAdmin))) reportFailure(error, logText, { tell: true })
}
