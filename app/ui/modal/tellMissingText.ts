import { t } from '@/shell/languages/texts'
import type { Multilingual } from '@/shell/records'
import { ZvPopupService } from './ZvPopupService'

/** Every language of a record needs its name: says in which one it is missing; false when none is. */
export function tellMissingText(texts: Multilingual) {
  const language = Object.keys(texts).find((key) => !texts[key]?.trim())
  if (!language) return false
  const name = 'form_not_valid_in_this_language'
  const title = t(`common.notification.title.${name}`, { language: t(`common.language.${language}`) })
  void ZvPopupService.alert(title, t(`common.notification.body.${name}`))
  return true
}
