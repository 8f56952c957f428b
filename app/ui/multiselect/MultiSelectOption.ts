/** One choice of the multi-select dialog. */
export interface MultiSelectOption<Value = unknown> {
  value: Value
  description: string
  isChecked?: boolean
  /** The user may not change it. */
  disabled?: boolean
}

export interface MultiSelectParameters {
  /** Shown as it stands. */
  title: string
  selectOptions: MultiSelectOption[]
}
