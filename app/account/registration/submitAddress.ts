import { nextTick, type Ref } from 'vue'
import type { Form } from '@/ui/blocks/form'
import * as ZvPhoneNumberService from '@/ui/utilities/ZvPhoneNumberService'

/**
 * Submits a form with an address that can be a phone number. Whoever is faster than the numbering plans load isn't told that
 * the number is wrong. Fails when they can't be loaded.
 */
export async function submitAddress(form: Form, address: Ref<string>) {
  for (const field of form.fields.values()) field.flush()
  await nextTick()
  await ZvPhoneNumberService.getFormattedPhoneNumberE164(address.value)
  return form.submit()
}
