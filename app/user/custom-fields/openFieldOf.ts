import { quoted } from '@/shell/languages/quoted'
import type { Id } from '@/shell/records'
import { AppSystemService } from '@/tenant/AppSystemService'
import { giversOf } from '@/tenant/giversOf'
import { mayOwnersWrite } from '@/tenant/mayOwnersWrite'
import type { UserProfileCustomField } from '@/tenant/TenantProperties'
import { nameOf } from './customFields'

const isGivenFreely = ({ multiSelectAttributes = [] }: UserProfileCustomField, options: Id[]) =>
  multiSelectAttributes.some(
    (option) =>
      options.includes(option.multiSelectAttributeId) && mayOwnersWrite({ writeProtection: giversOf(option) }),
  )

/** The name of a field by whose values people are known, as long as they may write them, or one of these options, themselves. */
export function openFieldOf({ customFieldId: id, options }: { customFieldId?: string; options?: Id[] }) {
  const field = AppSystemService.getUserProfileCustomFields().find(({ customFieldId }) => String(customFieldId) === id)
  const isOpen = field && mayOwnersWrite(field) && (!options || isGivenFreely(field, options))
  return isOpen ? quoted(nameOf(field.names)) : undefined
}
