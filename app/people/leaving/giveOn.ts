import type { Id } from '@/shell/records'
import { UserService } from '@/shell/session/UserService'
import { openDialog } from '@/ui/modal/openDialog'
import { reportFailure } from '@/ui/modal/reportFailure'
import { withSpinner } from '@/ui/modal/withSpinner'
import { ZvModalService } from '@/ui/modal/ZvModalService'

/**
 * Shows administrators what nobody looks after once these people have gone, so that they can give it on before. False when they
 * don't want to go on.
 */
export async function giveOn(userIds: Id[]) {
  if (!UserService.hasRoleAdmin()) return true
  try {
    const kinds = await withSpinner(async () => (await import('./onlyTheirs')).findOnlyTheirs(userIds))
    if (kinds.every(({ found }) => !found?.length)) return true
    return Boolean(await openDialog(ZvModalService.showOnlyTheirs({ userIds, kinds })))
  } catch (error) {
    reportFailure(error, 'giveOn: Error finding what only they look after')
    return true
  }
}
