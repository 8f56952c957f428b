import type { DocumentForUploadResult } from '@/document/upload/DocumentForUploadResult'
import { WHITE } from '@/ui/color-scheme/schemeColors'
import type { Group, GroupDetails, GroupOptions } from '../Group'
import { GroupCacheService } from '../data/GroupCacheService'
import type { Roles } from '../data/groupRules'

/** What can be set of a group, while it is created and later. */
export interface GroupForm extends Required<Omit<GroupDetails, 'description'>> {
  /** Of a new group: sent again after a lost answer, or after the app has died, it stays one. */
  cmId?: string
  roles: Roles
  /** A new picture, which is sent when the form is. */
  picked?: DocumentForUploadResult
}

const newOptions: GroupOptions = {
  color: WHITE,
  messageCreateByOwnerOnly: false,
  groupInvitationByAnyUser: true,
  eventCreationByAnyUser: true,
}

/** The form of a group, or of a new one. */
export function groupFormOf(group?: Group): GroupForm {
  const { readerRestriction, authorRestriction, ownerRestriction } = group ?? {}
  const roles = { readerRestriction, authorRestriction, ownerRestriction }
  GroupCacheService.initRestrictions(roles)
  return { name: group?.name ?? '', options: optionsOf(group), roles: roles as Roles }
}

/** What the form says of the group, without its picture. */
export const settingsOf = ({ picked: _picked, roles, ...details }: GroupForm) => ({
  ...details,
  ...roles,
  name: details.name.trim(),
})

/** An absent option is off. */
function optionsOf(group?: Group): GroupOptions {
  if (!group) return newOptions
  const { options } = group
  return {
    color: options?.color ?? WHITE,
    messageCreateByOwnerOnly: Boolean(options?.messageCreateByOwnerOnly),
    groupInvitationByAnyUser: Boolean(options?.groupInvitationByAnyUser),
    eventCreationByAnyUser: Boolean(options?.eventCreationByAnyUser),
  }
}
