import { createContext, Script } from 'node:vm'
import { forTerminal } from './terminal'

/** In milliseconds. Some patterns take years for a text that nearly fits, and nobody else would get an answer meanwhile. */
const LONGEST = 80

const context = createContext({ pattern: '', text: '' })
const script = new Script('new RegExp(pattern, "i").test(text)')
const run = () => script.runInContext(context, { timeout: LONGEST }) === true

/** Whether a text fits a pattern that an administrator has written; not when that can't be told soon. */
export function fitsPattern(text: string, pattern: string) {
  Object.assign(context, { pattern, text })
  try {
    return run()
  } catch {
    // The machine may have had other things to do.
  }
  try {
    return run()
  } catch (error) {
    console.error(forTerminal(`The organisation's pattern for addresses can't be used: ${(error as Error).message}`))
    return false
  }
}
