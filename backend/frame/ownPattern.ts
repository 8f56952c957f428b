import { createContext, Script } from 'node:vm'
import { forTerminal } from './terminal'

/** In milliseconds. Some patterns take years for a text that nearly fits, and nobody else would get an answer meanwhile. */
const LONGEST = 50

const context = createContext({ pattern: '', text: '' })
const test = new Script('new RegExp(pattern, "i").test(text)')

/** Whether a text fits a pattern that an administrator has written; not when that can't be told soon. */
export function fitsPattern(text: string, pattern: string) {
  Object.assign(context, { pattern, text })
  try {
    return test.runInContext(context, { timeout: LONGEST }) === true
  } catch (error) {
    console.error(forTerminal(`A pattern of the organisation can't be used: ${(error as Error).message}`))
    return false
  }
}
