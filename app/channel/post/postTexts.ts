import { computed, shallowRef, watch } from 'vue'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import type { Article, ArticleLanguage } from '../data/Channel'

type Field = 'heading' | 'subHeading' | 'teaserText' | 'contentText'
type WithTexts = Pick<Article, 'languages'>

const wanted = () => [ZvLanguageService.getLanguage(), ZvLanguageService.getFallbackLanguage()]
const hasTexts = (texts?: ArticleLanguage) =>
  Boolean(texts && (texts.heading || texts.subHeading || texts.teaserText || texts.contentText))

/** The language in which a reader of the app sees a post; none when it has no words. */
export const languageOf = ({ languages }: WithTexts) => wanted().find((language) => hasTexts(languages[language]))

/** A text of a post: translated, in the app's language, or else in the other one. */
export const textOf = ({ languages }: WithTexts, field: Field, translation?: ArticleLanguage) =>
  translation?.[field] || wanted().flatMap((language) => languages[language]?.[field] || [])[0] || ''

/** The language in which a text of a post is written, for voices and spell checkers. */
export function languageOfText({ languages }: WithTexts, field: Field, translation?: ArticleLanguage) {
  if (translation?.[field]) return translation.languageScore?.isoCode639_1
  const language = wanted().find((code) => languages[code]?.[field])
  return language && (languages[language]!.languageScore?.isoCode639_1 || language)
}

/**
 * What a translation belongs to: it holds while this is the same. The date of a post doesn't tell, as it changes with
 * each like, reader and comment.
 */
export function versionOfTexts(article: Article) {
  const { heading, subHeading, teaserText, contentText } = article.languages[languageOf(article) ?? ''] ?? {}
  return JSON.stringify([article.id, heading, subHeading, teaserText, contentText])
}

/** What a card or dialog shows of a post's texts. It holds the translation, which never gets into the record. */
export function usePostTexts(article: () => Article) {
  const translation = shallowRef<ArticleLanguage>()
  watch(
    () => versionOfTexts(article()),
    () => (translation.value = undefined),
  )
  const shown = (field: Field) => computed(() => textOf(article(), field, translation.value))
  return {
    /** To be filled by `PostTranslation`. */
    translation,
    heading: shown('heading'),
    subHeading: shown('subHeading'),
    teaser: shown('teaserText'),
    content: shown('contentText'),
    languageOf: (field: Field) => languageOfText(article(), field, translation.value),
  }
}
