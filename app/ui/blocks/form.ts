import { computed, inject, nextTick, onBeforeUnmount, provide, reactive, type InjectionKey } from 'vue'
import * as ZvPhoneNumberService from '../utilities/ZvPhoneNumberService'

/** What is wrong with a value, by error key: the text that says so, or `true` when there is none. */
export type FieldErrors = Record<string, string | boolean | undefined>

export interface FieldState {
  /** It had the focus. */
  touched: boolean
  /** The user has changed its value. */
  dirty: boolean
  /** Keys of its errors, the one that is shown first. */
  readonly errors: string[]
  /** Takes over at once what was typed. */
  flush(): void
  element(): HTMLElement | null
}

export interface Form {
  /** Its fields by their names. */
  readonly fields: Map<string, FieldState>
  readonly isValid: boolean
  /** False once the user has been at work and the form isn't right yet: for the button that sends it. */
  readonly canSubmit: boolean
  /** Call it before sending. When something is wrong it shows all messages, goes to the first such field and says no. */
  submit(): Promise<boolean>
}

const formKey: InjectionKey<Form> = Symbol('form')

/** Knows the state of every `FormField` below the calling component. */
export function useForm(): Form {
  const fields = reactive(new Map<string, FieldState>())
  const all = () => [...fields.values()]
  const isValid = computed(() => all().every(({ errors }) => !errors.length))
  const isInUse = computed(() => all().some(({ touched }) => touched) && all().some(({ dirty }) => dirty))

  async function submit() {
    for (const field of all()) field.flush()
    await nextTick() // the errors follow the values
    if (!isValid.value) await ZvPhoneNumberService.settled() // a right number counts as wrong until then
    for (const field of all()) field.touched = field.dirty = true
    if (isValid.value) return true
    await nextTick()
    focusFirst(all().filter(({ errors }) => errors.length))
    return false
  }

  const form = reactive({ fields, isValid, canSubmit: computed(() => isValid.value || !isInUse.value), submit }) as Form
  provide(formKey, form)
  return form
}

export const useFormAround = () => inject(formKey, undefined)

/** The form for a piece that checks its fields, unless what stands around it does so itself. */
export const useFormUnlessAround = () => (useFormAround() ? undefined : useForm())

const FOCUSABLE = 'input:not([type="hidden"]), textarea, select, button, [tabindex="0"]'

function focusFirst(fields: FieldState[]) {
  const [first] = fields
    .map((field) => field.element())
    .filter((element) => element !== null)
    .toSorted((a, b) => (a.compareDocumentPosition(b) & Node.DOCUMENT_POSITION_FOLLOWING ? -1 : 1))
  if (first) focusWithin(first)
}

/** Brings people to the first control of a field that isn't right yet. */
export function focusWithin(field: HTMLElement) {
  field.querySelector<HTMLElement>(FOCUSABLE)?.focus()
  field.scrollIntoView({ block: 'nearest' }) // its message too
}

/** Makes a field known to the form around it, if there is one. */
export function useFormField(
  name: string,
  errors: () => FieldErrors,
  control: Pick<FieldState, 'flush' | 'element'>,
): FieldState {
  const wrong = computed(() => Object.keys(errors()).filter((key) => errors()[key]))
  const field = reactive({ touched: false, dirty: false, errors: wrong, ...control })
  const form = useFormAround()
  form?.fields.set(name, field)
  onBeforeUnmount(() => {
    if (form?.fields.get(name) === field) form.fields.delete(name)
  })
  return field
}
