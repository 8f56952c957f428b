import { languageName } from '@/shell/languages/languageName'
import { t } from '@/shell/languages/texts'
import { ZvPopupService } from '@/ui/modal/ZvPopupService'
import type { FormContent } from '../data/Form'

type Texts = Pick<FormContent, 'title' | 'description'>

/** The languages in which a campaign or survey still says what its template does, though that was rewritten in another one. */
export function oldLanguages(form: Texts, template: Texts) {
  const languages = Object.keys(form.title)
  const old = (['title', 'description'] as const).flatMap((field) => {
    const given = languages.filter((language) => template[field][language])
    const left = given.filter((language) => form[field][language] === template[field][language])
    return left.length < given.length ? left : []
  })
  return languages.filter((language) => old.includes(language))
}

/** Asks what becomes of these languages; nothing when the user has closed the question. */
export function askAboutOld(languages: string[]) {
  const names = { languages: languages.map(languageName).join(', ') }
  return ZvPopupService.show<'edit' | 'keep'>(
    t('form-view-questions.popup.title.old_text', names),
    t('form-view-questions.popup.body.old_text', names),
    {
      buttons: [
        { text: t('form-view-questions.button.keep_text'), onTap: () => 'keep' },
        { text: t('common.button.edit'), isMain: true, onTap: () => 'edit' },
      ],
    },
  )
}
