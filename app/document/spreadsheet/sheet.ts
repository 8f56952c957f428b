export interface SheetReadResult {
  /** The first row. */
  cols: { fieldId: number; fieldName: string }[]
  /** The rows with content below it: texts by the number of their column; empty cells are missing. */
  data: Record<number, { fieldName: string | undefined; value: string }>[]
  /** The number that each of them has in the file. */
  lines: number[]
}

/** A row of the file by its number, which counts from 1. */
export interface Line {
  line: number
  cells: string[]
}

/** What is wrong with a line of a text table: its quotation marks, the number of its cells, or the encoding of its letters. */
export type LineFault = 'quotation' | 'cells' | 'letters'

/** Why a file couldn't be read. */
export interface SheetReadFailure {
  error: unknown
  fileIsPasswordProtectedError: boolean
  fileIsEmptyError: boolean
  brokenLine?: { line: string; fault: LineFault }
}

export const EMPTY = 'The file has no rows'

export const LINE_END = /\r\n|[\r\n]/

/** Refuses a text table for what stands at a place of it. The worker passes on nothing but the message. */
export function refuseLineAt(text: string, place: number, fault: LineFault): never {
  throw new Error(`Line ${text.slice(0, place).split(LINE_END).length}: ${fault}`)
}

export function failureOf(error: unknown): SheetReadFailure {
  const [, line, fault] = /^Error: Line (\d+): (\w+)$/.exec(String(error)) ?? []
  return {
    error,
    fileIsPasswordProtectedError: /password-protected|encrypt/i.test(String(error)),
    fileIsEmptyError: String(error) === `Error: ${EMPTY}`,
    brokenLine: line ? { line, fault: fault as LineFault } : undefined,
  }
}
