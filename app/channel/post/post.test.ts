/*
 * Checks how posts are shown: their marks, the cut of long texts, translations, the language of a
 * heading, the contents of small cards and the click that opens a post. Small builders make
 * partial records that are cast to the full types, so a case names just the fields it is about.
 * Text lookups give back their keys here, which is why expectations hold keys instead of words.
 * Composables run in an effect scope of their own, and their late updates are awaited before
 * anything is compared.
 */
import { flushPromises } from '@vue/test-utils'
import { effectScope, shallowRef } from 'vue'
import { describe, expect, it, test } from 'vitest'
import type { DocumentMetadata } from '@/document/data/DocumentMetadata'
import { useShortenedText } from '@/ui/html/useShortenedText'
import type { ArticleWrapper } from '../ChannelWrapper'
import type { Article } from '../data/Channel'
import { newsContent, shortTexts } from './newsContent'
import { isForPost } from './openPost'
import { marksOf } from './postMarks'
import { languageOfText, usePostTexts } from './postTexts'

const texts = (heading = '', contentText = '', teaserText = '') => ({
  heading,
  subHeading: '',
  teaserText,
  contentText,
})
/**
 * A published post with an id gets no draft or schedule mark, so the cases that leave these
 * defaults alone see the news by themselves. Fields in `more` go on the wrapper, not on the
 * article.
 */
const wrap = (article: object, more: object = {}) =>
  ({
    article: { id: 'a1', languages: {}, published: true, ...article } as Article,
    languagesArticleDocuments: {},
    ...more,
  }) as ArticleWrapper

test.each([
  [
    'the newest news win',
    {},
    { wasReportedAsNew: true, wasReportedWithNewComment: true },
    'channel.label.post_reported_new',
  ],
  [
    'a comment is more than a like',
    {},
    { wasReportedWithNewComment: true, wasReportedWithNewReaction: true },
    'channel.label.post_reported_new_comment',
  ],
  [
    'a draft, for all who may see it',
    { published: false, publicEnabled: true },
    {},
    'channel.label.post_state_draft PUBLIC',
  ],
  [
    'a date alone plans nothing',
    { published: false, publishedScheduledStart: { year: 2999, month: 1, day: 4, hour: 8, minute: 0 } },
    {},
    'channel.label.post_state_not_scheduled',
  ],
])('marks: %s', (_name, article, more, expected) => {
  // Joined into one string, the marks are also checked for their number and order: two news flags
  // must still give a single mark.
  expect(
    marksOf(wrap(article, more))
      .map(({ text }) => text)
      .join(' '),
  ).toBe(expected)
})

describe('a long text', () => {
  const shown = (html: string) => new DOMParser().parseFromString(html, 'text/html').body.textContent
  const inScope = async (content: string) => {
    // There is no component here to own the effects of the composable, so a scope does. `run`
    // gives undefined only for a scope that was stopped, hence the assertion.
    const text = effectScope().run(() =>
      useShortenedText(
        () => content,
        () => ({ embeddedType: 'embedded-type-channel' }),
      ),
    )!
    await flushPromises()
    return text
  }

  it('opens in steps and folds at once, however far it was open', async () => {
    const text = await inScope(`<p>${'x'.repeat(12_000)}</p>`)
    const lengths = []
    // The first step does nothing, so that the length before any tap is recorded too.
    for (const step of [() => undefined, text.showMore, text.showMore, text.showLess]) {
      step()
      await flushPromises()
      // Only the x letters count; the label of a control would otherwise add to the length.
      lengths.push(shown(text.html.value).replace(/[^x]/g, '').length)
    }
    // The first step adds 10,000 to 600. A second one would reach 20,600, more than the text has,
    // so all 12,000 show. A single showLess then returns to 600 and not to 10,600.
    expect(lengths).toEqual([600, 10_600, 12_000, 600])
  })

  it('has controls only where there is something to do', async () => {
    const text = await inScope('<p>short</p>')
    expect(shown(text.html.value)).toBe('short')
    text.showMore() // by the control of a teaser
    await flushPromises()
    // Once opened, even a text that was never cut gets the control that folds it. Its label
    // follows without a space because textContent joins the elements as they are.
    expect(shown(text.html.value)).toBe('shortcommon.label.show_less')
  })
})

it('shows a translation until the post changes, and leaves the record alone', async () => {
  const article = shallowRef(wrap({ languages: { de: texts('Kran') }, lastModified: '1' }).article)
  const post = effectScope().run(() => usePostTexts(() => article.value))!
  expect(post.heading.value).toBe('Kran')
  post.translation.value = texts('Crane')
  expect([post.heading.value, article.value.languages]).toEqual(['Crane', { de: texts('Kran') }])
  // A shallowRef reacts to a new object, not to a changed field, so the post is replaced by a
  // copy. Its texts are equal and versionOfTexts leaves out lastModified, so the watcher stays
  // quiet and the translation holds.
  article.value = { ...article.value, languages: { de: texts('Kran') }, lastModified: 'after a like' }
  await flushPromises()
  expect(post.heading.value).toBe('Crane')
  // Now the heading differs, and with it the version: the watcher drops the translation. It
  // doesn't run at once, so the flush below is needed before the new heading can be read.
  article.value = { ...article.value, languages: { de: texts('Kräne') }, lastModified: '2' }
  await flushPromises()
  expect(post.heading.value).toBe('Kräne')
})

test.each([
  ['where the server has looked', { de: { ...texts('Bonjour'), languageScore: { isoCode639_1: 'fr' } } }, 'fr'],
  ['as its writer has said', { de: texts('Moin') }, 'de'],
  ['of the one that shows', { en: texts(''), de: texts('Moin') }, 'de'],
  ['not known without words', { en: texts('') }, undefined],
])('a heading names its language: %s', (_where, languages, expected) => {
  // The key of a text is only the fallback: a text under de with the code fr gives fr. An empty en
  // heading is passed over for the German one, and without any heading there is no language.
  expect(languageOfText({ languages }, 'heading')).toBe(expected)
})

describe('a small card', () => {
  test.each([
    [300, 50, 240, ''],
    [10, 300, 10, 230],
    [10, 20, 10, 20],
  ])('heading of %i and text of %i characters share 240', (heading, text, shownHeading, shownText) => {
    // The heading takes its share first and the teaser gets the rest: 300 characters are cut to
    // 240 and leave none, 10 leave 230. An ellipsis is removed before counting, so it is not part
    // of the 240. An empty teaser stands as '' in the table.
    const cut = shortTexts('h'.repeat(heading), 't'.repeat(text), 240)
    expect([cut.heading.replace('…', '').length, cut.teaser.replace('…', '').length || '']).toEqual([
      shownHeading,
      shownText,
    ])
  })

  const image = { isImage: true, imageUrl: '/picture' } as DocumentMetadata
  const video = { category: 'video', filename: 'video' } as DocumentMetadata
  const pdf = { category: 'pdf', filename: 'pdf' } as DocumentMetadata
  const outside = '<p>a</p><img src="https://else.example/?a=1&amp;b=2">'
  test.each([
    [
      'its own picture first',
      { lastModifiedImage: '1', languages: { en: texts('A') } },
      [image],
      { picture: '/teaser' },
    ],
    [
      'a teaser with its signs',
      { languages: { en: { ...texts('A'), teaserText: 'R&D <Nord>: wind < 15 m/s' } } },
      [],
      { teaser: 'R&D <Nord>: wind < 15 m/s' },
    ],
    [
      'points and cells apart',
      {
        languages: {
          en: texts(
            'A',
            '<h3>Today</h3><p>Please:</p><ul><li>call Tom</li><li>vote</li></ul><table><tr><td>8:00</td><td>&nbsp;</td><td>Hall</td></tr></table>',
          ),
        },
      },
      [],
      { teaser: 'Today · Please: call Tom · vote · 8:00 · Hall' },
    ],
    ['a picture among the files', { languages: { en: texts('A') } }, [pdf, video, image], { picture: '/picture' }],
    ['a video beside words', { languages: { en: texts('A') } }, [pdf, video], { video }],
    ['a file only where there are no words', {}, [pdf], { file: pdf }],
    ['no file beside words', { languages: { en: texts('A') } }, [pdf], { file: undefined }],
    [
      'no picture of another host, which would learn who reads',
      { languages: { en: texts('', `${outside}<img src="/own.png">`) } },
      [],
      { picture: '/own.png' },
    ],
  ])('shows %s', (_name, article, documents, expected) => {
    // Each case has this picture on the wrapper, yet the case with a picture among the files
    // expects that one: its article has no lastModifiedImage.
    const wrapper = wrap(article, { imageUrl: '/teaser', languagesArticleDocuments: { en: documents } })
    // Only the fields that a case names are compared, so each row tests one choice and leaves the
    // rest of the content open.
    expect(newsContent(wrapper, 240)).toMatchObject(expected)
  })
})

test.each([
  [0, true],
  [1, true], // the mouse has slipped
  [9, false],
])('a click that has marked %i letters opens the post: %s', (letters, opens) => {
  document.body.innerHTML = '<p>Hafenfest</p>'
  const text = document.querySelector('p')!
  // Marks the first letters of the nine in the word. isForPost lets fewer than three pass, so 0
  // and 1 open the post and 9 do not.
  getSelection()!.setBaseAndExtent(text.firstChild!, 0, text.firstChild!, letters)
  // A bare object will do as the event, since isForPost reads nothing but its target.
  expect(isForPost({ target: text } as unknown as Event)).toBe(opens)
})
