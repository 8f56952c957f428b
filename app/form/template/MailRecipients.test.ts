/*
 * Mounts the recipient lists inside a form and checks that the form's validity follows the
 * addresses while lists are removed, added and named.
 */
import { mount } from '@vue/test-utils'
import { Quasar } from 'quasar'
import { h, nextTick, reactive } from 'vue'
import { expect, test } from 'vitest'
import { useForm, type Form } from '@/ui/blocks/form'
import MailRecipients from './MailRecipients.vue'
import { newList, removeMailList } from './settings'

test('a recipient whose address is wrong is noticed, also after one before it was removed and another added', async () => {
  const lists = reactive([newList('office@a.de'), newList('no address')])
  let form: Form
  const setup = () => {
    form = useForm()
    return () => h(MailRecipients, { lists, language: 'de' })
  }
  mount({ setup }, { global: { plugins: [Quasar] } })
  // The list with the wrong address moves from index 1 to 0, and its error has to survive that.
  removeMailList(lists, 0)
  await nextTick()
  expect(form!.isValid).toBe(false)
  // Both lists get a title, so that only the wrong address can still keep the form invalid.
  lists.push({ ...newList('head@a.de'), title: { de: 'Leitung' } })
  lists[0]!.title = { de: 'Büro' }
  await nextTick()
  expect(form!.isValid).toBe(false)
  lists[0]!.restriction.emails = ['office@a.de']
  await nextTick()
  expect(form!.isValid).toBe(true)
})
