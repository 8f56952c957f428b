/*
 * Mounts custom fields in a small form and uses them as a person would: text goes in through the
 * inputs, and the tests read back what is stored, what is reported as a change and which errors
 * the form holds. `mountFields` ties this together, since the component writes to the same
 * reactive `values` that the test reads. Time is faked, and `type` moves it on. The answers about
 * unique values and the choice in the dialog are mocked where a test needs them.
 */
import { flushPromises, mount } from '@vue/test-utils'
import { Quasar } from 'quasar'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { defineComponent, h, reactive } from 'vue'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { UserService } from '@/shell/session/UserService'
import { useForm, type Form } from '@/ui/blocks/form'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import type { UserProfileCustomField } from '@/tenant/TenantProperties'
import { UserDataService } from '../data/UserDataService'
import * as ZvPhoneNumberService from '@/ui/utilities/ZvPhoneNumberService'
import type { CustomFieldValues } from './customFields'
import ZvEditCustomFieldComponent from './ZvEditCustomFieldComponent.vue'
import { later } from '@/testing/later'

beforeAll(async () => {
  await ZvLanguageService.start()
  await ZvPhoneNumberService.ready()
})
beforeEach(() => void vi.useFakeTimers())
// Spies sit on services that all tests share, so one left in place would answer in the next test
// too.
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

const option = (multiSelectAttributeId: string, position: number) => ({
  multiSelectAttributeId,
  position,
  names: { en: `Option ${multiSelectAttributeId}` },
  writeProtection: [],
})

/**
 * `more` is spread last, so a test can override each default, such as `type` or `mandatory`.
 */
function fieldOf(customFieldId: number, more: object = {}) {
  const names = { en: `Field ${customFieldId}` }
  const rights = { mandatory: false, readProtection: [], writeProtection: [] }
  return {
    customFieldId,
    names,
    type: 'text',
    enabled: true,
    ...rights,
    ...more,
  } as never as UserProfileCustomField
}

/** A form with some fields, as screens have it. */
function mountFields(fields: UserProfileCustomField[], stored: CustomFieldValues = {}, more: object = {}) {
  // Reactive, so that a test can also change a value from outside, as another field would, and see
  // the form redraw.
  const values = reactive(stored)
  const changes: { value: string }[] = []
  let form!: Form
  const wrapper = mount(
    defineComponent({
      setup() {
        // Has to run in the setup of the component around the fields; `form` is therefore set only
        // once `mount` has run.
        form = useForm()
        const onChange = (change: { value: string }) => void changes.push(change)
        return () =>
          fields.map((customFieldConfig) =>
            h(ZvEditCustomFieldComponent, { customFieldConfig, values, onChange, ...more }),
          )
      },
    }),
    { global: { plugins: [Quasar] }, attachTo: document.body },
  )
  const errors = () => [...form.fields.values()].flatMap((field) => field.errors)
  async function type(id: number, text: string) {
    await wrapper.get(`[name=inputUserCustomField${id}]`).setValue(text)
    // Moves the faked clock past the pause after typing and lets promises settle in between;
    // without it the expectations would come too early.
    await vi.advanceTimersByTimeAsync(500)
  }
  return { wrapper, values, changes, errors, type, submit: () => form.submit() }
}

test('a field shows while one of its options is held, and is only then asked for', async () => {
  const fields = [fieldOf(8, { mandatory: true, visibility: { 2: ['2'] } })]
  const { wrapper, values, errors, submit } = mountFields(fields, { 2: '12' })
  // The held options are a list with commas: "12" contains the sign 2 but not the entry "2",
  // whereas "12,2" below has both.
  expect(wrapper.text()).toBe('') // option 12 isn't option 2
  expect(await submit()).toBe(true)
  values[2] = '12,2'
  await flushPromises()
  expect(wrapper.text()).toContain('Field 8')
  // The form was submitted while the field was hidden; once the field shows, its error is there
  // without another submit.
  expect(errors()).toEqual(['required'])
})

// Type, typed text, stored value and errors. A wrong value is stored as it was typed, with its
// error beside it.
test.each([
  ['text', 'x', 'x', []],
  ['url', 'www.a.example', 'https://www.a.example', []],
  ['url', 'mailto:a@b.example', 'mailto:a@b.example', ['url']],
  ['url', 'https://a.example', 'https://a.example', []],
  ['url', 'javascript:alert(1)', 'javascript:alert(1)', ['url']],
  ['email', 'a@b', 'a@b', ['email']],
  ['tel', '+49 (30) 901820', '+4930901820', []],
  ['tel', '12', '12', ['email_or_phone_number']],
])('%s: %s', async (kind, typed, stored, wrong) => {
  const { values, changes, errors, type } = mountFields([fieldOf(4, { type: kind })])
  await type(4, typed)
  expect([values[4], errors(), changes.at(-1)?.value]).toEqual([stored, wrong, typed])
})

test('options are stored in their order; one that no longer exists stays until the next choice', async () => {
  const field = fieldOf(2, {
    type: 'multi-select',
    mandatory: true,
    multiSelectAttributes: [option('b', 2), option('a', 1)],
  })
  const { wrapper, values, changes, errors } = mountFields([field], { 2: 'b,gone' })
  const button = wrapper.get('button')
  expect(button.text().replace(/\s+/g, ' ')).toBe("Unknown value 'gone', Option b")
  const dialog = vi.fn<(parameters: { selectOptions: object[] }) => Promise<object[]>>()
  ZvModalService.showMultiSelect = dialog as never
  // Ticks everything that is offered. The result is "a,b" by `position`, although the field lists
  // b first, and "gone" has dropped out.
  dialog.mockImplementation(async ({ selectOptions }) => selectOptions.map((entry) => ({ ...entry, isChecked: true })))
  await button.trigger('click')
  await flushPromises()
  expect([values[2], changes[0]]).toEqual(['a,b', { value: 'a,b', valueAsArray: ['a', 'b'], fieldConfig: field }])
  // An empty choice is stored as an empty string, which a mandatory field refuses.
  dialog.mockResolvedValue([])
  await button.trigger('click')
  await flushPromises()
  expect([values[2], errors()]).toEqual(['', ['required']])
})

test('only the answer about the newest value tells whether it is taken', async () => {
  vi.spyOn(UserService, 'signedIn').mockReturnValue(true)
  // Two checks are under way at once and are answered in reverse order.
  const [old, newest] = [later<never>(), later<never>()]
  vi.spyOn(UserDataService, 'validateUniqueValueCustomField')
    .mockReturnValueOnce(old.promise)
    .mockReturnValueOnce(newest.promise)
  const { wrapper, changes, errors, type } = mountFields([fieldOf(1, { unique: true })])
  await type(1, 'old')
  await type(1, 'new')
  // The refusal of "new" comes first, then the approval of "old". If the later answer counted, the
  // error would vanish. Neither value is reported as a change.
  newest.reject({ status: 409 })
  old.resolve(undefined as never)
  await flushPromises()
  expect([errors(), changes]).toEqual([['uniqueValueAlreadyExists'], []])
  expect(wrapper.text()).toContain('another user has already set this value')
})

test('whoever takes a slip back in a colleague’s unique value can save it: it is that colleague’s own', async () => {
  vi.spyOn(UserService, 'signedIn').mockReturnValue(true)
  // Every check is refused, so "P-4" can only pass because it equals `ownValue`.
  vi.spyOn(UserDataService, 'validateUniqueValueCustomField').mockRejectedValue({ status: 409 })
  const { errors, type } = mountFields([fieldOf(1, { unique: true })], { 1: 'P-4' }, { ownValue: 'P-4' })
  await type(1, 'P-5')
  expect(errors()).toEqual(['uniqueValueAlreadyExists'])
  await type(1, 'P-4')
  expect(errors()).toEqual([])
})

test('what the server has refused is said of that value only', async () => {
  // Reactive, because the refusal arrives after mounting: the render function spreads `more` and
  // so runs again when a key is added.
  const more = reactive<object>({})
  const { wrapper, type } = mountFields([fieldOf(1, { unique: true })], { 1: 'P-4' }, more)
  Object.assign(more, { uniqueValueAlreadyExistsCustomFieldId: 1 })
  await flushPromises()
  expect(wrapper.text()).toContain('another user has already set this value')
  await type(1, 'P-5')
  expect(wrapper.text()).not.toContain('another user')
})

test('a place is stored when it is picked, and gone when its text is', async () => {
  const { wrapper, values, errors, type } = mountFields([fieldOf(7, { type: 'longitude-latitude' })])
  const input = wrapper.get('[name=inputUserCustomField7]')
  await input.trigger('focusin')
  await type(7, 'graz')
  // Typed text alone is no place: nothing is stored until a suggestion is picked.
  expect([values[7], errors()]).toEqual([undefined, ['hasToSelectAddress']])
  await input.trigger('keydown', { key: 'ArrowDown' })
  await input.trigger('keydown', { key: 'Enter' })
  await flushPromises()
  // The value is a string of JSON that holds the shown name together with the coordinates.
  expect(JSON.parse(values[7]!)).toMatchObject({ displayName: 'Murgasse 2, Graz', latitude: 47.0707 })
  expect(errors()).toEqual([])
  await type(7, '')
  // Clearing leaves an empty string rather than undefined, and no error, as the field isn't
  // mandatory.
  expect([values[7], errors()]).toEqual(['', []])
})

// Neither value is JSON with coordinates. Unlike "graz" typed above, they were stored before, so
// the form accepts them without a pick.
test.each(['Hauptstr. 5, Berlin', '10115'])('the imported address "%s" is shown and may stay', async (address) => {
  const { wrapper, submit } = mountFields([fieldOf(7, { type: 'longitude-latitude' })], { 7: address })
  expect([wrapper.get<HTMLInputElement>('input').element.value, await submit()]).toEqual([address, true])
})

test.each(['text', 'tel', 'email'])(
  'a %s that only administrators may write can be read, and never holds up the form',
  async (type) => {
    // "A1" is neither a phone number nor an e-mail address, yet submitting succeeds: whoever can't
    // write the field couldn't correct it.
    const { wrapper, submit } = mountFields([fieldOf(9, { type, mandatory: true, writeProtection: ['ADMIN'] })], {
      9: 'A1',
    })
    const input = wrapper.get<HTMLInputElement>('input')
    expect([input.element.value, input.element.disabled, await submit()]).toEqual(['A1', true, true])
  },
)
