import { t } from '@/shell/languages/texts'
import { AppSystemService } from '@/tenant/AppSystemService'
import { nameOf } from '@/user/custom-fields/customFields'

/** By what files can name their people: the user id, or a profile field whose values are unique. */
export const identifierFields = () => [
  { value: '', name: t('common.label.user-id'), createdAt: undefined },
  ...AppSystemService.getUserProfileCustomFields()
    .filter(({ type, unique }) => type === 'text' && unique)
    .map(({ customFieldId, names, createdAt }) => ({ value: String(customFieldId), name: nameOf(names), createdAt })),
]
