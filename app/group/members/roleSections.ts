/*
 * Builds the three role lists of a group with their titles, help texts and the one action offered
 * in each. Running an action only calls `give`; nothing is changed or saved here. The sections
 * hold the restrictions of the `roles` passed in, not copies, so they must be built again when
 * that object is replaced.
 */
import { t } from '@/shell/languages/texts'
import type { Id } from '@/shell/records'
import type { PersonAction } from '@/user/roles/RoleSectionController'
import { usersAbove, type Role, type Roles } from '../data/groupRules'

/** The roles of a group for its lists of people, each with the action by which somebody gets another role. */
export function roleSections(roles: Roles, give: (role: Role, userId: Id) => unknown) {
  const promote: PersonAction = {
    text: t('userprofile.button.make_group_owner'),
    isFor: ({ deleted }) => !deleted,
    run: (userId) => give('ownerRestriction', userId),
  }
  // Leads to plain reader, also for somebody who was an author before becoming an owner.
  const demote: PersonAction = {
    text: t('userprofile.button.remove_group_owner_role'),
    run: (userId) => give('readerRestriction', userId),
  }
  // The permission is only part of the help text's key: 'read' gives
  // 'creategroup.helptext.read_permission'.
  const section = (role: Role, title: string, permission: 'read' | 'read_and_write' | 'read_and_write_and_admin') => ({
    role,
    title,
    helpTextKey: `creategroup.helptext.${permission}_permission` as const,
    restriction: roles[role],
    higherUserIds: usersAbove(role, roles),
    action: role === 'ownerRestriction' ? demote : promote,
  })
  return [
    section('ownerRestriction', t('common.label.group_owners'), 'read_and_write_and_admin'),
    section('readerRestriction', t('common.label.members'), 'read'),
    section('authorRestriction', t('common.label.members_with_extended_permissions'), 'read_and_write'),
  ]
}
