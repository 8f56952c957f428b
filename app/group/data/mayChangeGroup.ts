import { UserService } from '@/shell/session/UserService'
import type { Group } from '../Group'

/** Administrators look after managed groups without being in them. */
export const isAdministrated = ({ managed }: Group) => managed && UserService.hasRoleAdmin()

/** Whether the user may change and delete a group. */
export const mayChangeGroup = (group: Group) => isAdministrated(group) || UserService.isGroupOwner(group.id)

/** Administrators end groups that aren't theirs, too, without seeing what is in them. */
export const endsAsAdmin = (group: Group) =>
  isAdministrated(group) || (UserService.hasRoleAdmin() && !UserService.isGroupOwner(group.id))
