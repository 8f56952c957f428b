/** Spreadsheet programs take a text that begins so for a formula, which a name must not bring along. */
const FORMULA = /^[=+\-@\t\r]/
export const withoutFormula = (text: string) => (FORMULA.test(text) ? `'${text}` : text)

/** The text as it was: what the app has written can be corrected and read again. Other programs write ="007" for 007. */
export const asWritten = (text: string) => text.replace(/^="(.*)"$/, '$1').replace(/^'(?=[=+\-@])/, '')
