import type { Article, ArticleLanguage } from '@/channel/data/Channel'
import { partOf, refuse } from '../frame/call'

/** Stands in for a translation: the language's code before the text, inside its first paragraph. */
export function translate(text: string, language: string) {
  if (!/^[a-z]{2}$/i.test(language)) refuse(400, 'no translation')
  return text.replace(/^(?:<[^>]+>)*(?=.)/s, `$&[${language}] `)
}

/** The post with a further language, which isn't stored. */
export function translateArticle(article: Article, from: string, to: string): Article {
  const texts = partOf(article.languages, from) ?? refuse(400, 'no text in this language')
  const translated: ArticleLanguage = {
    heading: translate(texts.heading, to),
    subHeading: translate(texts.subHeading, to),
    teaserText: translate(texts.teaserText, to),
    contentText: translate(texts.contentText, to),
  }
  return { ...article, languages: { ...article.languages, [to]: translated } }
}
