/*
 * Checks the pure rules that turn records into what the screens show: names and pictures of chats,
 * colours of groups, the line for the newest entry, the limit of today and the sums of badges. The
 * tables feed one row at a time into a single call and compare the result with literal values. The
 * texts of the app must be loaded before the cases run, since names and entry lines are compared
 * with English wording.
 */
import { expect, it, vi } from 'vitest'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import type { ChatMessage, Group } from '../Group'
import type { GroupWrapper } from '../GroupWrapper'
import { chatFieldsOf } from './chatNames'
import { badgeCountSum, colorsOf, isOlderThanMidnight } from './groupRules'
import { newestEntryText } from './newestEntry'

// The mock takes the place of the real logger, so a case that makes the code report an error sends
// nothing.
vi.spyOn(zvRemoteLogger, 'error').mockReturnValue()
await ZvLanguageService.start()

/**
 * `more` is spread last, so it overrides the defaults, as `enabled: false` does for somebody
 * locked out. The cast lets this partial profile pass for a full one.
 */
const person = (userId: string, more = {}) => ({
  userId,
  smallProfile: {
    userDisplayName: `Berg, ${userId}`,
    userDisplayNameShort: userId,
    enabled: true,
    profileAvatarImageUrl: `${userId}.png`,
    ...more,
  } as never,
})

// A minus before an id marks a member who is locked out. That sets the last flag only with a
// single other person: `me, -A` gives true, `me, -A, B` gives false.
it.each([
  ['one other', ['me', 'A'], 'Berg, A', 'Berg, A', 'A', ['A.png'], false],
  ['two others', ['A', 'me', 'B'], 'A & B', 'A & B and you', undefined, ['A.png', 'B.png'], false],
  [
    'three others',
    ['A', 'B', 'C', 'me'],
    'A, B & C',
    'A, B & C and you',
    undefined,
    ['A.png', 'B.png', 'C.png'],
    false,
  ],
  ['nobody else', ['me'], 'Berg, me', 'Berg, me', undefined, [], false],
  ['nobody at all', [], 'Deleted user', 'Deleted user', undefined, [], false],
  ['somebody who was locked out', ['me', '-A'], 'Berg, A', 'Berg, A', 'A', ['A.png'], true],
  // The mark lets titles begin on the left, with that name.
  [
    'علي',
    ['علي', 'me', 'B'],
    '\u200Eعلي & B',
    '\u2068\u200Eعلي & B\u2069 and you',
    undefined,
    ['علي.png', 'B.png'],
    false,
  ],
  ['others, one locked out', ['me', '-A', 'B'], 'A & B', 'A & B and you', undefined, ['A.png', 'B.png'], false],
])('a chat with %s', (_case, ids, displayName, displayNameWithSuffixYourself, otherPersonUserId, avatars, locked) => {
  // `-A` becomes person `A` with `enabled: false`, so the minus never reaches a name. The expected
  // member count includes the user: `A, me, B` gives 3, though only two avatars are shown.
  const members = ids.map((id) => (id[0] === '-' ? person(id.slice(1), { enabled: false }) : person(id)))
  expect(chatFieldsOf(members, 'me')).toEqual({
    displayName,
    displayNameWithSuffixYourself,
    otherPersonUserId,
    rapidGroupAvatarImageUrls: avatars,
    rapidGroupMemberCount: ids.length,
    oneToOneAndMemberDeactivated: locked,
  })
})

/**
 * The colour option is a position in both lists: '1' takes `#102030` and `#405060`, while '5' lies
 * past their end and falls back to the primary colours.
 */
const tenant = {
  backgroundColorSchemeMerge: ['#ffe0e0', '#102030'],
  backgroundColorSchemeLightMerge: ['#fffafa', '#405060'],
}
const primary = ['var(--zvPrimaryColor)', 'var(--zvPrimaryColorLight)', false]
it.each([
  [false, '-1', ['white', 'white', true]],
  [false, '0', ['#ffe0e0', '#fffafa', true]],
  [false, '1', ['#102030', '#405060', false]],
  [false, '5', primary],
  [false, '', primary],
  [false, undefined, primary],
  [true, '-1', primary],
  [true, '0', primary],
])('colours: chat %s, option %s', (rapid, color, expected) => {
  // An undefined colour tests a group without any options. The values are compared in the order of
  // the keys that `colorsOf` returns, so reordering these breaks the test.
  const options = color === undefined ? undefined : ({ color } as Group['options'])
  expect(Object.values(colorsOf({ rapid, options }, tenant))).toEqual(expected)
})

it.each<[string, Partial<ChatMessage> & { payload?: string }]>([
  ['Event poll created', { systemMessage: true, content: '{"type":"EVENT_NEW"}' }],
  ['Event updated', { systemMessage: true, content: '{"type":"EVENT_UPDATED_FINALIZED"}' }],
  ['Event updated', { systemMessage: true, content: 'updated it', payload: '{"type":"EVENT_UPDATED_FINALIZED"}' }],
  ['', { systemMessage: true, content: '{"type":"GROUP_INVITATION"}' }],
  ['', { systemMessage: true, content: 'no JSON' }],
  ['Hi & bye', { content: '<p>Hi &amp; <b>bye</b></p>' }],
  ['Monday: helmets', { content: '<p>Monday:<br>helmets</p>' }],
  [
    'Soup 3.20 € Salad Enjoy!',
    { content: '<ul><li>Soup<ul><li>3.20 €</li></ul></li></ul><table><tr><td>Salad</td></tr></table><p>Enjoy!</p>' },
  ],
  ['Document / image sent', { content: '' }],
  ['Document / image sent', { content: '<p></p>' }],
  ['Image sent', { messageType: 'IMAGE', content: 'd1' }],
  ['Voice message sent', { messageType: 'VOICE', content: 'd1' }],
  ['Message sent', { messageType: 'STICKER' as never, content: 'd1' }],
])('newest entry "%s"', (text, message) => {
  // The defaults come first, so a row names only what differs from an empty text message.
  expect(newestEntryText({ systemMessage: false, messageType: 'TEXT', content: '', ...message })).toBe(text)
})

it('what counts as older than today', () => {
  const noon = new Date(2030, 4, 5, 12).getTime()
  const created = (date: Date) => ({ createdAt: date.toISOString(), creationDate: date.getTime() }) as Group
  expect(isOlderThanMidnight(created(new Date(2030, 4, 4, 23, 59)), noon)).toBe(true)
  expect(isOlderThanMidnight(created(new Date(2030, 4, 5, 0, 0)), noon)).toBe(false)
  // Later than the given noon, this gives true just like the day before.
  expect(isOlderThanMidnight(created(new Date(2030, 4, 5, 13)), noon)).toBe(true)
})

it('sums up the badges; groups without a sum have no say', () => {
  // Without a number, `sum` is undefined, and adding it as it is would turn the total into NaN.
  const wrapper = (rapid: boolean, sum?: number) => ({ group: { rapid }, badges: { sum } }) as GroupWrapper
  expect(badgeCountSum([wrapper(false), wrapper(false, 2), wrapper(true, 3), wrapper(true, 1)])).toEqual({
    newBadgeCountGroups: 2,
    newBadgeCountRapidGroups: 4,
  })
})
