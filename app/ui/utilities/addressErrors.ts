import { UserService } from '@/shell/session/UserService'
import { ZvEmailService } from './ZvEmailService'
import * as ZvPhoneNumberService from './ZvPhoneNumberService'

interface AddressOptions {
  /** Takes e-mail addresses only. */
  excludePhone?: boolean
  allowFixedLine?: boolean
}

/**
 * What is wrong with an address, by the keys of a form field's errors: texts are the screen's own. An empty value has no
 * error. Templates and computed values that ask about a phone number follow when the numbering plans have loaded.
 */
export interface AddressErrors {
  email: boolean
  email_or_phone_number: boolean
}

const { isValidEmailAddress, isEmailAddressInWhitelist } = ZvEmailService
const { isValidMobilePhoneNumber, isValidMobileOrFixedLinePhoneNumber } = ZvPhoneNumberService

export const zvEmailRegexp = (value = '') => ({ email: value !== '' && !isValidEmailAddress(value) })

export function zvCheckEmailOrPhoneNumber(
  value = '',
  { excludePhone = false, allowFixedLine = false }: AddressOptions = {},
): AddressErrors {
  const isWrong = zvEmailRegexp(value).email
  const isPhoneNumber = allowFixedLine ? isValidMobileOrFixedLinePhoneNumber : isValidMobilePhoneNumber
  return {
    email: excludePhone && isWrong,
    email_or_phone_number: !excludePhone && isWrong && !isPhoneNumber(value),
  }
}

/** As above; besides, the organisation can restrict whose addresses its members use. Administrators and superiors choose freely. */
export function zvCheckEmailOrPhoneNumberWithWhitelist(value = '', { excludePhone }: AddressOptions = {}) {
  const isFree = UserService.hasRoleAdmin() || UserService.hasRoleSuperior()
  return {
    ...zvCheckEmailOrPhoneNumber(value, { excludePhone }),
    email_whitelist: !isFree && isValidEmailAddress(value) && !isEmailAddressInWhitelist(value),
  }
}
