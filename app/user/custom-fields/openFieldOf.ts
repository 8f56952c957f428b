import { quoted } from '@/shell/languages/quoted'
import { AppSystemService } from '@/tenant/AppSystemService'
import { nameOf } from '@/user/custom-fields/customFields'
import { mayOwnersWrite } from './mayOwnersWrite'

/** The name of the field that identifies people, as long as they may write it themselves: nothing is delivered by it. */
export function openFieldOf({ customFieldId: id }: { customFieldId?: string }) {
  const field = AppSystemService.getUserProfileCustomFields().find(({ customFieldId }) => String(customFieldId) === id)
  return field && mayOwnersWrite(field) ? quoted(nameOf(field.names)) : undefined
}
