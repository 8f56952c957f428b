import { computed, type Ref } from 'vue'
import { t, type KeyUnder } from '@/shell/languages/texts'
import type { TenantProperties } from '@/tenant/TenantProperties'
import type { FieldErrors } from '@/ui/blocks/form'
import { isWebAddress } from '@/ui/open-url/isWebAddress'
import { ZvEmailService } from '@/ui/utilities/ZvEmailService'
import { visibleText } from '@/ui/utilities/visibleText'

/** So many members the setting can allow for a chat; without a number there is no limit. */
const FEWEST = 2
const MOST = 999

/**
 * The number that was typed. Browsers give nothing for "8 people" in a field for numbers: such a text stays as it is,
 * and is told to be wrong.
 */
export function numberOf(typed: unknown) {
  const text = String(typed ?? '').trim()
  if (!text) return undefined
  return /^\d+$/.test(text) ? Number(text) : (text as unknown as number)
}

const error = (isWrong: boolean, key: KeyUnder<'common.error'>) => isWrong && t(`common.error.${key}`)

const addressErrors = (address = ''): FieldErrors => ({
  required: error(!address.trim(), 'required'),
  url: error(!isWebAddress(address), 'url'),
})

/** A list such as "a.com, b.org" is none: no address would fit it. Within brackets, commas and blanks are right. */
function isPattern(text: string) {
  try {
    return !/[,;\s](?![^[]*\]|[^{]*\})/.test(text.trim()) && Boolean(new RegExp(text, 'i'))
  } catch {
    return false
  }
}

/** What is wrong with the settings, by their fields. */
export const errorsOf = (record: TenantProperties) => {
  const { title = '', supportEmail, emailWhitelistRegex = '', maxMembersInRapidGroup: members } = record
  return {
    title: {
      required: error(!visibleText(title), 'required'),
      minlength: error(visibleText(title).length < 2, 'minlength'),
    },
    appInfosUrl: addressErrors(record.appInfosUrl),
    docURL: addressErrors(record.docURL),
    supportEmail: {
      email: error(Boolean(supportEmail) && !ZvEmailService.isValidEmailAddress(supportEmail!), 'email'),
    },
    emailWhitelistRegex: { regexp: error(!isPattern(emailWhitelistRegex), 'regexp') },
    maxMembersInRapidGroup: {
      number: error(members !== undefined && !Number.isInteger(members), 'number'),
      number_min: error(members !== undefined && members < FEWEST, 'number_min'),
      number_max: error(members !== undefined && members > MOST, 'number_max'),
    },
  } satisfies Record<string, FieldErrors>
}

export const generalErrors = (record: Ref<TenantProperties>) => computed(() => errorsOf(record.value))
