import {
  mdiEmailOutline,
  mdiFormatListChecks,
  mdiFormatText,
  mdiLinkVariant,
  mdiMapMarkerOutline,
  mdiPhoneOutline,
} from '@quasar/extras/mdi-v7'
import type { UserProfileCustomField } from '@/tenant/TenantProperties'

/** What a profile field can hold, each with its icon, in the order in which they are offered. */
export const fieldTypes: Record<UserProfileCustomField['type'], string> = {
  text: mdiFormatText,
  'multi-select': mdiFormatListChecks,
  email: mdiEmailOutline,
  tel: mdiPhoneOutline,
  url: mdiLinkVariant,
  'longitude-latitude': mdiMapMarkerOutline,
}
