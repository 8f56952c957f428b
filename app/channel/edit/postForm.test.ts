/*
 * Checks how a post's form becomes the record that is sent: which languages count as used, when
 * text counts as empty, and when a post is scheduled. Most of it calls the form's functions on
 * plain objects; the test of empty lines goes through a whole editor, since text is cleaned as it
 * is written there. The last table covers the end of a highlight.
 */
import { expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { ArticleService } from '../ArticleService'
import type { Channel } from '../data/Channel'
import { editedFields, hasContent, isScheduled, newPost, noTexts, postOf } from './postForm'
import { usePostEditor } from './usePostEditor'

/**
 * Holds just what the test needs of a channel. The notification types must be a list, because
 * `newPost` spreads them.
 */
const post = () => newPost({ id: 'c1', articleNotificationTypes: ['PUSH'] } as unknown as Channel)
/**
 * Any date would do: `isScheduled` looks only at whether there is one.
 */
const start = { year: 2027, month: 0, day: 4, hour: 8, minute: 0 }

test('a language that was only opened is neither a change nor sent, so that its readers see the other one', () => {
  const opened = { ...post(), languages: { de: noTexts() }, languagesDocumentGalleryIds: { de: [] } }
  expect(editedFields(opened)).toEqual(editedFields(post()))
  // French has no words but a document, which is enough to keep it; German has neither and is
  // dropped from both lists.
  const written = {
    ...opened,
    languages: { de: noTexts(), en: { ...noTexts(), heading: 'Hello' }, fr: noTexts() },
    languagesDocumentGalleryIds: { de: [], en: [], fr: ['d1'] },
  }
  const { languages, languagesDocumentGalleryIds } = postOf(written)
  expect(Object.keys(languages)).toEqual(['en', 'fr'])
  expect(languagesDocumentGalleryIds).toEqual({ en: [], fr: ['d1'] })
  expect(['de', 'en', 'fr', 'it'].map((language) => hasContent(written, language))).toEqual([false, true, true, false])
})

test('empty lines are no text: nobody publishes them, alone or at the end, and they hide no other language', () => {
  const scope = effectScope()
  const channelWrapper = { channel: { id: 'c1', articleNotificationTypes: [] } } as never
  const settings = { simplePost: true, flush: () => Promise.resolve() }
  const editor = scope.run(() => usePostEditor({ channelWrapper }, () => undefined, settings))!
  const write = (content: string) => editor.write(editor.language, { content, embeddedGalleryIds: [] })
  // Lines with nothing but spaces are stored as an empty text, so the language counts as unused
  // and the record has none at all.
  write('<p>&nbsp;</p><p>&nbsp;</p>')
  expect([editor.canSave, postOf(editor.post).languages]).toEqual([false, {}])
  // An embedded gallery is something to see, even without a word beside it.
  write('<p>{###-galleryId-G1 channelId-c1-###}</p>')
  expect(editor.canSave).toBe(true)
  // Only the empty line at the end goes; the one between a and b is spacing that the author wanted
  // kept.
  write('<p>a</p><p>&nbsp;</p><p>b</p><p>&nbsp;</p>')
  expect(editor.texts.contentText).toBe('<p>a</p><p>&nbsp;</p><p>b</p>')
  scope.stop()
})

test.each([
  ['scheduled', true, start, true],
  ['scheduled, its date cleared', true, undefined, false],
  ['a draft with a date', false, start, false],
])('%s', (_name, scheduledEnabled, publishedScheduledStart, expected) => {
  const form = { ...post(), scheduledEnabled, publishedScheduledStart }
  expect(isScheduled(form)).toBe(expected)
  // The record carries the result and not the form's own flag, so a cleared date is sent as a
  // draft.
  expect(postOf(form).scheduledEnabled).toBe(expected)
})

test.each([
  ['now on', undefined, 28],
  ['now on, when the post has been out for long', new Date(2026, 10, 1), 28],
  ['the day on which the post comes out', new Date(2026, 11, 27, 9), 30],
])('a highlight lasts three days from %s', (_when, start, day) => {
  // It is 25 December, 20:00, as months count from 0. Three days on is the 28th, also for a start
  // in November, which is past; a start on the 27th gives the 30th. The end is at 18:00 each time.
  vi.setSystemTime(new Date(2026, 11, 25, 20))
  expect(ArticleService.endOfHighlight(start)).toEqual(new Date(2026, 11, day, 18))
  vi.useRealTimers()
})
