/*
 * Checks the rules for channels and posts case by case, with the app set to English. The first
 * cases are about words: the one line that stands for a post, the choice between two languages,
 * and whom the newest entry names. The later ones are about layout, colours and the right to
 * rewrite. Their inputs are sparse objects cast past the types, so the compiler won't tell when a
 * rule starts to read another field.
 */
import { expect, test } from 'vitest'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import type { ArticleWrapper } from '../ChannelWrapper'
import { articleText } from './articleTexts'
import { colorsOfChannel, containsLimitedContent, inLanguage, mayRewrite } from './channelRules'
import { describeNewest } from './newestPosts'

// Has to come before the cases run: 'Post published' is expected in English, and `inLanguage` asks
// for the current language at each call.
await ZvLanguageService.setLanguage('en')
const languages = (texts: object, language = 'en') => ({ [language]: texts }) as any

test.each([
  ['a heading goes first', languages({ heading: '5 < 6', contentText: '<p>More</p>' }), '5 < 6'],
  ['markup that was written as text stays text', languages({ contentText: '<p>&lt;b&gt; is bold</p>' }), '<b> is bold'],
  ['pictures have no words', languages({ contentText: '<p>{###-galleryId-1 channelId-2-###}</p>' }), 'Post published'],
  ['the other language helps', languages({ heading: 'Hallo' }, 'de'), 'Hallo'],
  ['170 characters are whole', languages({ heading: 'x'.repeat(170) }), 'x'.repeat(170)],
  ['171 are cut', languages({ heading: 'x'.repeat(171) }), `${'x'.repeat(170)}\u00A0…`],
])('a post in one line: %s', (_case, texts, expected) => {
  expect(articleText({ languages: texts }, 'dashboard.newest_entry.label.post_published')).toBe(expected)
})

test('a post whose text was translated shows its readers the files of the other language, unless theirs has some', () => {
  // A list of length 0 is passed over like a missing one, so the German files stand in.
  expect(inLanguage({ de: ['Plan'], en: [] })).toEqual(['Plan'])
  expect(inLanguage({ de: ['Plan'], en: ['Map'] })).toEqual(['Map'])
})

test('the newest of a channel names nobody who is hidden', () => {
  const article = { languages: languages({ heading: 'New' }), authorUserId: 'u1', showAuthorEnabled: false } as any
  expect(describeNewest({ article })).toEqual([{ text: 'New' }, undefined])
  expect(describeNewest({ article: { ...article, showAuthorEnabled: true } })).toEqual([{ text: 'New' }, 'u1'])
  expect(describeNewest({ reaction: { userId: 'u2' } })).toEqual([{ text: 'New like', isLike: true }, 'u2'])
})

test.each([
  [{}, 'news_channel', true],
  [{ languages: languages({ contentText: 'x'.repeat(800) }) }, 'news_channel', false],
  [{ languagesDocumentGalleryIds: { en: ['d1'] } }, 'news_channel', false],
  [{ languagesDocumentGalleryIds: { de: ['d1'] } }, 'news_channel', false],
  [{ pinEnabled: true }, 'news_channel', false],
  [{}, 'static_content', false],
] as const)('a post with %o in a %s can stand beside another: %s', (more, channelType, expected) => {
  // `more` comes last so that a row can replace the text: 799 characters are still below the limit
  // of 800, the 800 of the second row are not.
  const article = { published: true, languages: languages({ contentText: 'x'.repeat(799) }), ...more }
  expect(containsLimitedContent({ channelType }, { article } as unknown as ArticleWrapper, 'en')).toBe(expected)
})

// The number 0 is a colour: it becomes '0' before the check for an empty value, and picks the
// first entry. Colour 1 is '#445566' in both palettes, which makes the light background count as
// bright.
test.each([
  [undefined, 'white', true],
  ['-1', 'white', true],
  [0, '#112233', false],
  ['1', '#445566', true],
])('the colour %s is %s', (color, expected, lightBright) => {
  const palette = {
    backgroundColorSchemeMerge: ['#112233', '#445566'],
    backgroundColorSchemeLightMerge: ['#8899aa', '#445566'],
  }
  expect(colorsOfChannel({ options: { color } }, palette)).toMatchObject({
    backgroundColor: expected,
    brightBackgroundColorLight: lightBright,
  })
})

test.each([
  ['a draft', {}, {}, true],
  ['a post that is out', { published: true }, {}, false],
  ['a post that waits for its date', { scheduledEnabled: true }, {}, false],
  ['a post in an open channel', { published: true }, { articleCreateForEveryoneEnabled: true }, true],
])('whether somebody who is no author of the channel can rewrite what they wrote: %s', (_what, post, channel, may) => {
  // The wrapper has neither owner nor author flag, so only the state of the post and the open
  // channel can decide.
  expect(mayRewrite({ channel: { articleCreateForEveryoneEnabled: false, ...channel } } as never, post as never)).toBe(
    may,
  )
})
