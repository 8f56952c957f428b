export interface SheetReadResult {
  /** The first row. */
  cols: { fieldId: number; fieldName: string }[]
  /** The rows with content below it: texts by the number of their column; empty cells are missing. */
  data: Record<number, { fieldName: string | undefined; value: string }>[]
}

/** Why a file couldn't be read. */
export interface SheetReadFailure {
  error: unknown
  fileIsPasswordProtectedError: boolean
  fileIsEmptyError: boolean
}

export const EMPTY = 'The file has no rows'

export const failureOf = (error: unknown): SheetReadFailure => ({
  error,
  fileIsPasswordProtectedError: /password-protected|encrypt/i.test(String(error)),
  fileIsEmptyError: String(error) === `Error: ${EMPTY}`,
})
