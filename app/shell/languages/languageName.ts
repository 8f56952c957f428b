import { t, type TextKey } from './texts'

/** The name of a language, in the language in use. */
export const languageName = (code: string) => t(`common.language.${code}` as TextKey)
