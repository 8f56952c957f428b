import { mdiEyeOffOutline } from '@quasar/extras/mdi-v7'
import { t } from '@/shell/languages/texts'
import { rolesOf, type Id, type Restriction } from '@/shell/records'
import { isInUse } from '@/tenant/inUse'
import { nameOf } from '@/user/custom-fields/customFields'
import { isForEverybody, isVeryLimited, type Areas } from '@/user/roles/PermissionService'
import { shortName } from '@/ui/utilities/shortened'
import type { RecordWithEntries } from '../ContentRecord'

/** What a row of an administrators' list says of its record. */
export interface RowTexts {
  id: Id
  name: string
  /** An icon in place of the list's. */
  icon?: string
  /** A line about the record. */
  text?: string
  /** Where the record shows. */
  status?: string
  /** The record shows nowhere. */
  isOff?: boolean
  /** Users have no page of the record, whatever rights they have: its editor is all there is to see. */
  hasNoPage?: boolean
  /** How many people see the record. */
  visibility?: string
  /** Warns that too few people see the record, or too many. */
  warning?: { icon: string; text: string }
}

/** Where a record shows: to users, to visitors, to both or nowhere. */
export function areaTexts({ activeInInternalArea, ...areas }: Areas) {
  const activeInPublicArea = areas.activeInPublicArea && isInUse('publicArea')
  if (activeInInternalArea && activeInPublicArea) return { status: t('common.label.public_and_internal_enabled') }
  if (activeInInternalArea) return { status: t('common.label.internal_enabled') }
  if (activeInPublicArea) return { status: t('common.label.public_enabled'), hasNoPage: true }
  return { status: t('common.label.disabled'), isOff: true, hasNoPage: true }
}

/** Who sees a record by its restrictions, with a warning when that is hardly anybody. */
export function visibilityTexts(restrictions: (Partial<Restriction> | undefined)[], areas?: Areas) {
  const count = (kind: 'userIds' | 'userGroupIds') => new Set(restrictions.flatMap((one) => one?.[kind] ?? [])).size
  if (isForEverybody(restrictions)) return { visibility: t('common.label.all_users') }
  const tooFew = { icon: mdiEyeOffOutline, text: t('common.label.visibility_very_limited') }
  return {
    visibility: t('common.label.visibility_user_and_user_groups', {
      userCount: count('userIds'),
      userGroupCount: count('userGroupIds'),
    }).replaceAll(': ', ':\u00a0'), // no number alone on a line
    warning: isVeryLimited(restrictions, areas) ? tooFew : undefined,
  }
}

/** The texts of calendars and maps. */
export const recordTexts = <T extends RecordWithEntries<unknown, unknown>>(record: T): RowTexts => ({
  id: record.id,
  name: shortName(nameOf(record.names)),
  ...areaTexts(record),
  ...visibilityTexts(rolesOf(record), record),
})
