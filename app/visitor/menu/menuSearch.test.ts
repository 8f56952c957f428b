/*
 * Checks that a search finds articles by heading, body text or document name whatever the case,
 * while markup and an empty search find none.
 */
import { expect, test } from 'vitest'
import type { ArticleWrapper } from '@/channel/ChannelWrapper'
import { findArticles } from './menuSearch'

// A text in another language counts where the app's language has none: "kai" stands in a German
// heading beside an English one, "ebbe" in an article with German alone.
test.each([
  ['Quay', ['heading', 'text']],
  ['strong', []], // markup
  ['plan.pdf', ['file']],
  ['kai', []], // there is an English text
  ['ebbe', ['german']],
  ['', []],
])('"%s" is found in %o', (search, expected) => {
  const article = (id: string, languages: object, files: object = {}) =>
    ({ article: { id, languages }, languagesArticleDocuments: files }) as unknown as ArticleWrapper
  const articles = [
    article('heading', { en: { heading: 'Ships < 90 m: new QUAY' }, de: { heading: 'Neuer Kai' } }),
    article('text', { en: { contentText: '<p>On the <strong>quay</strong></p>' } }),
    article('file', { en: {} }, { en: [{ filename: 'Plan.pdf' }] }),
    article('german', { de: { teaserText: 'Ebbe und Flut' } }),
  ]
  expect(findArticles(articles, search).map((found) => found.article.id)).toEqual(expected)
})
