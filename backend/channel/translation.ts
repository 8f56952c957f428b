import type { Article, ArticleLanguage } from '@/channel/data/Channel'
import { refuse } from '../frame/call'
import type { Tenant } from '../frame/tenant'

/** Stands in for a translation: the language's code before the text, inside its first paragraph. */
export function translate(tenant: Tenant, text: string, language: string) {
  if (!tenant.properties.languageTranslationEnabled || !/^[a-z]{2}$/i.test(language)) refuse(400, 'no translation')
  return text.replace(/^(?:<[^>]+>)*(?=.)/s, `$&[${language}] `)
}

/** The post with a further language, which isn't stored. */
export function translateArticle(tenant: Tenant, article: Article, from: string, to: string): Article {
  const texts = article.languages[from] ?? refuse(400, 'no text in this language')
  const translated: ArticleLanguage = {
    heading: translate(tenant, texts.heading, to),
    subHeading: translate(tenant, texts.subHeading, to),
    teaserText: translate(tenant, texts.teaserText, to),
    contentText: translate(tenant, texts.contentText, to),
  }
  return { ...article, languages: { ...article.languages, [to]: translated } }
}
