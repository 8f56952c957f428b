import { textOfWord } from './texts'

/** The name of a language, in the language in use. */
export const languageName = (code: string) => textOfWord('common.language', code)
