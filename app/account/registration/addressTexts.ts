import { t } from '@/shell/languages/texts'
import { zvCheckEmailOrPhoneNumber, zvCheckEmailOrPhoneNumberWithWhitelist } from '@/ui/utilities/addressErrors'

const isTooLong = (address: string) => address.length > 64

/** Nobody could sign in with a longer address. */
export const longAddressText = (address = '') => isTooLong(address) && t('register.error.email.maxlength')

/** What is wrong with the address of a member. */
export const memberAddressTexts = (address: string) => ({
  required: !address && t('signin.error.email_or_phone_number.required'),
  email_or_phone_number:
    zvCheckEmailOrPhoneNumber(address).email_or_phone_number && t('signin.error.email_or_phone_number.invalid'),
  maxlength: isTooLong(address) && t('signin.error.email_or_phone_number.maxlength'),
})

/** What is wrong with the address of somebody who wants to join. Some who were invited can have any. */
export function newAddressTexts(address: string, excludePhone: boolean, takesAny?: boolean) {
  const wrong = zvCheckEmailOrPhoneNumberWithWhitelist(address, { excludePhone })
  return {
    required: !address && t(`register.error.${excludePhone ? 'email' : 'email_or_phone_number'}.required`),
    email: wrong.email && t('register.error.email.invalid'),
    email_or_phone_number: wrong.email_or_phone_number && t('register.error.email_or_phone_number.invalid'),
    email_whitelist: !takesAny && wrong.email_whitelist && t('register.error.email.not_in_whitelist'),
    maxlength: longAddressText(address),
  }
}
