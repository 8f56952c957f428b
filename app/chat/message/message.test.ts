/*
 * Checks how messages are read, dated, sorted and offered for actions, mostly by comparing plain
 * results without drawing a component. The sheets are tested through a spy that keeps the options
 * of the last one, so the expected button names show which rights were granted. Dates are built
 * from local parts, which keeps the expected hours the same in each time zone. The last test
 * guards the running time of the text functions, not their results.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { ZvActionSheetService, type ActionSheetOptions } from '@/ui/modal/ZvActionSheetService'
import { ZvScreenDimensionsService } from '@/ui/screen/ZvScreenDimensionsService'
import { Config } from '@/shell/config'
import { UserService } from '@/shell/session/UserService'
import { arrange } from '@/document/list/arrange'
import type { GroupWrapper } from '@/group/GroupWrapper'
import type { CachedMessage } from '../data/CachedMessage'
import { limitedFiles } from '../quote-message/limitedFiles'
import { textInOneLine } from '@/ui/utilities/htmlText'
import { withoutEmptyEnd } from '../composer/draftText'
import { beginsWithFewEmoji } from './emojiOnly'
import { hasText } from '@/ui/utilities/htmlText'
import { filesOf } from './messageFiles'
import { MessageActionSheetService } from './MessageActionSheetService'
import { copiedText } from './copiedText'
import { showMessageActionSheet } from './messageActions'
import { dayText, messageTime, nextThreshold, usualThreshold } from './messageTime'

/**
 * Only the fields the tests need, hence the cast; `more` is spread last and can replace any of
 * them.
 */
const by = (userId: string, more = {}) => ({ id: 'm', userId, content: '', ...more }) as CachedMessage

// One more character may follow the emoji, which lets "👍!" pass. The fourth sign in "👍🎉🚢✅" is
// itself in the list of signs and can't be that character. "12" lacks the mark that makes a digit
// a keycap, and a family counts as one emoji because joiners hold its signs together.
test.each([
  ['👍', true],
  ['👍🎉🚢', true],
  ['👍🎉🚢✅', false],
  ['👍!', true],
  ['❤️❤️', true],
  ['🇩🇪🇫🇷🇮🇹', true],
  ['1️⃣', true],
  ['👨‍👩‍👧‍👦👍🏽👩🏿‍🚀', true],
  ['Moin 👍', false],
  ['12', false],
  ['', false],
])('%j is shown large: %j', (text, isLarge) => expect(beginsWithFewEmoji(`<p>${text}</p>`)).toBe(isLarge))

test('the time is relative for eight hours, and a tap changes that', () => {
  // Months count from 0, so 4 is May.
  const now = new Date(2026, 4, 20, 12).getTime()
  const message = { creationDate: now - 7 * 3_600_000 } as CachedMessage
  // Seven hours are within the eight, so the time is relative. The next threshold turns it round:
  // noon less seven hours is 5:00 AM.
  expect(messageTime(message, now)).toBe('7 hours ago')
  expect(messageTime(message, now, nextThreshold(usualThreshold))).toBe('May 20, 2026 5:00 AM')
  const old = { creationDate: new Date(2025, 4, 20, 12).getTime() } as CachedMessage
  expect(messageTime(old, now)).toBe('May 20, 2025 12:00 PM')
  // An old message goes the other way, from its date to the relative time.
  expect(messageTime(old, now, nextThreshold(0))).toBe('a year ago')
  // Two steps lead back to the usual threshold, so a second tap undoes the first.
  expect(nextThreshold(nextThreshold(0))).toBe(usualThreshold)
  // Created five seconds after `now`, as when two clocks differ: it must not be announced as
  // something to come.
  expect(messageTime({ creationDate: now + 5000 } as CachedMessage, now)).toBe('a few seconds ago')
})

test('the day above a message goes with the time while the chat stays open', () => {
  // Two minutes apart, but on both sides of midnight and of the new year. The first argument of
  // `dayText` is the message, the second the present; a message from the day after still reads
  // "Today".
  const [before, after] = [new Date(2026, 11, 31, 23, 59), new Date(2027, 0, 1, 0, 1)].map(Number) as [number, number]
  expect([dayText(before, before), dayText(before, after), dayText(after, before)]).toEqual([
    'Today',
    'Yesterday',
    'Today',
  ])
})

test('the text of a message keeps its lines, and whatever looks like markup', () => {
  // A lone "#" leads nowhere that could be written down, so the link leaves only its words.
  // Escaped brackets are text and must not vanish like tags.
  expect(copiedText('<p>One <a href="#">two</a></p><p>a &lt;b&gt; c<br>d</p>')).toBe('One two\na <b> c\nd')
  // A tab goes only between two cells of a row: the last cell is followed by the end of the row,
  // not by another cell.
  expect(copiedText('<table><tr><th>Day</th><th>Hours</th></tr><tr><td>12</td><td>8</td></tr></table>')).toBe(
    'Day\tHours\n12\t8',
  )
  // Each list numbers its own direct points: the outer one begins at 2 and goes on with 3 after
  // the inner list, which counts a, b by its style.
  const steps = '<li>Order<ol style="list-style-type: lower-latin;"><li>Bolts</li><li>Nuts</li></ol></li><li>Pay</li>'
  expect(copiedText(`<ol start="2">${steps}</ol>`)).toBe('2. Order\na. Bolts\nb. Nuts\n3. Pay')
  // Whether a box is ticked is read from its `checked` attribute, so the markup has to carry it.
  const box = (isDone: boolean, text: string) =>
    `<li><label class="todo-list__label"><input type="checkbox"${isDone ? ' checked="checked"' : ''} disabled=""><span class="todo-list__label__description">${text}</span></label></li>`
  expect(
    copiedText(`<p>To do:</p><ul><li>Flags</li><li>Bolts</li></ul><ul>${box(true, 'a')}${box(false, 'b')}</ul>`),
  ).toBe('To do:\n- Flags\n- Bolts\n☑ a\n☐ b')
  // The first and the last link say something other than where they lead, so the target is added
  // in brackets. The middle two already name it, once the scheme and the closing slash are taken
  // off.
  const links = [
    ['https://x.org/plan?a=1', 'the plan'],
    ['https://x.org/', 'x.org'],
    ['mailto:a@x.org', 'a@x.org'],
    ['mailto:a@x.org', 'Anna'],
  ]
  expect(copiedText(links.map(([href, text]) => `<p><a href="${href}">${text}</a></p>`).join(''))).toBe(
    'the plan (https://x.org/plan?a=1)\nx.org\na@x.org\nAnna (a@x.org)',
  )
  // Hard and ordinary blanks alternate here, two of each, and come out as four ordinary ones.
  // Trimming only touches the ends of the whole text, so the indent stays.
  expect(copiedText('<p>if x:<br>&nbsp; &nbsp; run()</p>')).toBe('if x:\n    run()') // others couldn't run hard blanks
  expect(copiedText('')).toBe('')
})

test('a quote shows fifty pictures, and one file while the answer is written', () => {
  // Sixty pictures are ten more than a quote shows, and the documents are out of order on purpose.
  const pictures = Array.from({ length: 60 }, (_, n) => ({ galleryId: `p${n}`, isImage: true }))
  const documents = ['c', 'a', 'b'].map((galleryId) => ({ galleryId, filenameWithoutExtension: galleryId }))
  const files = filesOf(by('you', { messageType: 'TEXT', addedDocuments: [...pictures, ...documents] }))
  const seen = (isShort?: boolean) => {
    const { media, files: others, hasMore } = limitedFiles(files, isShort)
    return [media.length, others.map(({ galleryId }) => galleryId).join(), hasMore]
  }
  // By their names, as the message lists them.
  expect(seen(true)).toEqual([50, 'a', true])
  // `hasMore` is false although ten pictures are left out: it doesn't tell of those.
  expect(seen()).toEqual([50, 'a,b,c', false])
})

test('pictures keep their room and order while their records are on the way; deleted ones are gone', () => {
  const film = { galleryId: 'film', category: 'video' as const }
  const plan = { galleryId: 'plan', category: 'pdf' as const }
  const message = by('you', { messageType: 'TEXT', imageEmbeddedGalleryIds: ['a', 'b', 'c'] })
  // Without an argument `addedDocuments` is undefined, as long as no records have come.
  const ids = (addedDocuments?: CachedMessage['addedDocuments']) => {
    const { media, files } = filesOf({ ...message, addedDocuments })
    return [media, files].map((list) => list.map(({ galleryId }) => galleryId).join())
  }
  // The embedded ids alone already give each picture its place.
  expect(ids()).toEqual(['a,b,c', ''])
  const deleted = { galleryId: 'b', isImage: true, fileAlreadyDeleted: true }
  // The film isn't embedded and comes before the pictures; "b" is dropped as deleted; "c" has no
  // record yet and keeps its place. The plan is no picture or film and goes to the files.
  expect(ids([plan, deleted, film, { galleryId: 'a', isImage: true }])).toEqual(['film,a,c', 'plan'])
})

test('pictures that wait for a line stand in the order in which they were chosen, whichever leaves first', () => {
  // The second picture has left first and is the only one with an id in the message. The times of
  // upload, one second apart, hold the order in which they were chosen.
  const addedDocuments = [1, 2, 3].map((n) => ({
    galleryId: n === 2 ? 'sent' : '',
    keptAs: `kept${n}`,
    isImage: true,
    uploadAt: `2026-12-29T12:00:0${n}Z`,
  }))
  const { media } = filesOf(by('me', { messageType: 'TEXT', imageEmbeddedGalleryIds: ['sent'], addedDocuments }))
  const shown = arrange(media, { sortVideoAndImageAtTheTop: true }).media
  // Those that still wait come out under their `keptAs`. A list that put the sent picture in front
  // would fail here.
  expect(shown.map(({ galleryId }) => galleryId)).toEqual(['kept1', 'sent', 'kept3'])
})

describe('what people may do with a message', () => {
  // Keeps the last sheet across calls and tests: if a call opens none, `names` still reads the one
  // before.
  let sheet: ActionSheetOptions
  beforeEach(() => {
    // Makes `by('me')` the user's own message and `by('you')` that of another.
    vi.spyOn(UserService, 'getUserId').mockReturnValue('me')
    // Nothing is drawn; the spy only stores what the sheet was to show.
    vi.spyOn(ZvActionSheetService, 'show').mockImplementation((options) => void (sheet = options))
  })
  const group = (isCurrentUserGroupOwner: boolean, rapid = false) =>
    ({ isCurrentUserGroupOwner, group: { id: 'g', rapid } }) as GroupWrapper
  // Compares by the last part of the text key: "messages.asbutton.copy_text" becomes "copy_text".
  const names = () => sheet.buttons!.map(({ text }) => text.split('.').at(-1))
  const quote = () => undefined

  // The fourth row differs from the third only in `rapid`, which takes the deletion away. In the
  // last one a callback for quoting is passed too, but a line of the system isn't quoted.
  test.each([
    ['a member, the text of another', group(false), by('you'), ['quote', 'copy_text']],
    ['a member, their own text', group(false), by('me'), ['quote', 'copy_text', 'delete_message']],
    ['an owner, the text of another', group(true), by('you'), ['quote', 'copy_text', 'delete_message']],
    ['somebody in a chat, the text of another', group(true, true), by('you'), ['quote', 'copy_text']],
    [
      'an owner, a line of the system',
      group(true),
      by('you', { systemMessage: true }),
      ['copy_text', 'delete_message'],
    ],
  ])('%s', (_who, wrapper, message, expected) => {
    MessageActionSheetService.showTextMessageActionSheet(wrapper, message, 'text', true, quote)
    expect(names()).toEqual(expected)
  })

  test('a held message offers it on a tablet too, however wide; at a desk the button does', () => {
    // A precondition: the screen counts as a desk throughout, so only the kind of device can make
    // the difference below.
    expect(ZvScreenDimensionsService.getScreenDimensions().isDesktop).toBe(true)
    for (const isTablet of [true, false]) {
      // Without this the call from the tablet would still be counted in the second round, which
      // expects none.
      vi.mocked(ZvActionSheetService.show).mockClear()
      Config.isMobileOrTablet = isTablet
      showMessageActionSheet(group(false), by('you', { messageType: 'TEXT' }))
      expect(ZvActionSheetService.show).toHaveBeenCalledTimes(Number(isTablet))
    }
  })

  test('only words can be copied, which pictures come without', () => {
    // The test before leaves this at false, and then no sheet would open.
    Config.isMobileOrTablet = true
    // An empty paragraph counts as no words, just like no content at all.
    for (const content of ['<p>Hi</p>', '<p></p>', '']) {
      showMessageActionSheet(group(false), by('you', { messageType: 'TEXT', content }), quote)
      expect(names()).toEqual(content.includes('Hi') ? ['quote', 'copy_text'] : ['quote'])
    }
  })

  test('in a chat everybody may delete pictures, and long texts only shorten the title', () => {
    MessageActionSheetService.showImageMessageActionSheet(group(true, true), by('you'), quote)
    // The message has no `imageUrl`, so saving isn't offered on any platform.
    expect(names()).toEqual(['quote', 'delete_image'])
    // The two sides of the limit: 100 characters stay as they are, the 101st is replaced by the
    // dots.
    for (const length of [100, 101]) {
      MessageActionSheetService.showTextMessageActionSheet(group(false), by('you'), 'x'.repeat(length), true)
      expect(sheet.titleText).toBe('x'.repeat(100) + (length > 100 ? '...' : ''))
    }
  })
})

// Each row names a function and the pieces that its patterns begin with or look for, as those are
// where a search could start over and over.
test.each([
  ['the line of a list', textInOneLine, [' ', '\n', '<', '&', '<li>', '<ol><li>', '</li>', '&nbsp;']],
  ['whether there is text', hasText, [' ', '<', '&nbsp;', '<p>', '<img']],
  ['whether it is emoji', beginsWithFewEmoji, ['<p', '<p>', '😀', '👩\u200d']],
  ['what the action sheet says', copiedText, ['<blockquote', '</li>']],
  ['a draft without its empty end', withoutEmptyEnd, ['<p>', '<p></p>', '<li></li>', '&nbsp;']],
] as [string, (html: string) => unknown, string[]][])('a text without end holds nobody up: %s', (_, read, signs) => {
  for (const sign of signs) {
    // About 400,000 characters whatever the length of the sign: "&nbsp;" is repeated 66,666 times,
    // since `repeat` drops the fraction. The paragraph is never closed, so a search for its end
    // runs through everything in vain.
    const text = `<p>${sign.repeat(400_000 / sign.length)}x`
    const begun = performance.now()
    read(text)
    // Some milliseconds; a pattern that begins anew at each sign takes many seconds.
    expect.soft(performance.now() - begun, sign).toBeLessThan(1500)
  }
})
