/**
 * Describes a multiple choice whose options carry their own ticks and locks.
 */
export interface MultiSelectOption<Value = unknown> {
  value: Value
  description: string
  isChecked?: boolean
  disabled?: boolean
}

export interface MultiSelectParameters {
  /** Shown as it stands. */
  title: string
  selectOptions: MultiSelectOption[]
}
