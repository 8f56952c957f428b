/** The nought of "+49 (0)40 …" counts only where the country's code is left out, but for Italy's. */
export const dialled = (number: string) => number.replace(/^(\D*(?:\+|00)(?!39)\d{1,3}\D*)\(0\)/, '$1')
