import { t } from '@/shell/languages/texts'
import type { UserProfileCustomField } from '@/tenant/TenantProperties'

/** What the control of each type of field gets. It reports each change by the user as `changed`. */
export interface ControlProps {
  field: UserProfileCustomField
  name: string
  label: string
  required: boolean
  disable: boolean
  /** Browsers may fill in what they know of their user. */
  isOwn: boolean
  /** The value is as it was, and may stay so. */
  isLeft: boolean
  /** Somebody else has the value. */
  isTaken: boolean
  /** Shown whatever the state of the form. */
  message?: string
  loading: boolean
}

/** Without it the field isn't marked as one that must be filled. */
export const missingText = (required: boolean, isMissing: boolean) =>
  required ? isMissing && t('editprofile.error.common.required') : undefined
