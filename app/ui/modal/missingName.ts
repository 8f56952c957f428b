import { languageName } from '@/shell/languages/languageName'
import { t, type TextKey } from '@/shell/languages/texts'
import type { Multilingual } from '@/shell/records'
import { ZvPopupService } from './ZvPopupService'
import { visibleText } from '../utilities/visibleText'

/** What is wrong with the field of a name: one in which nothing can be seen is none. */
export const requiredName = (name: string | undefined, textKey: TextKey = 'common.error.required') => ({
  required: !visibleText(name) && t(textKey),
})

/** Each leads to what is missing in a language. The last one belongs to the uppermost editor. */
export const waysToLanguage = new Set<(language: string) => unknown>()

/** Tells in which language something is missing, and what is wrong if that is known; then leads there. */
export function tellIncomplete(language: string, problem?: string) {
  const name = 'form_not_valid_in_this_language'
  const title = t(`common.notification.title.${name}`, { language: languageName(language) })
  const told = ZvPopupService.alert(title, problem ?? t(`common.notification.body.${name}`))
  void told.then(() => [...waysToLanguage].at(-1)?.(language))
}

/** Whether a name is missing in one of the languages: tells the user in which. */
export function isNameMissing(names: Multilingual) {
  const language = Object.keys(names).find((key) => !visibleText(names[key]))
  if (language) tellIncomplete(language)
  return Boolean(language)
}
