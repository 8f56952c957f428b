/*
 * Checks which entries the menu of a post offers, in which order, and which link it copies. Each
 * row of the first table describes a user, a channel and a post, and lists the expected texts from
 * top to bottom. The actions are built directly, without a menu on the screen. The public area is
 * switched on for the whole file, and the administrator's role is set anew for each row of that
 * table.
 */
import { expect, test, vi } from 'vitest'
import { BASE_CONFIG } from '@/shell/config'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { UserService } from '@/shell/session/UserService'
import { ZvUtilsService } from '@/ui/utilities/ZvUtilsService'
import { articleActions } from './articleActions'

await ZvLanguageService.setLanguage('en')
BASE_CONFIG.switches.enablePublicArea = true
const isAdmin = vi.spyOn(UserService, 'hasRoleAdmin')

const published = { published: true }
const author = { isCurrentUserChannelAuthor: true }
const owner = { isCurrentUserChannelOwner: true }
/**
 * These three stand side by side in every menu with a channel, because subscribing comes directly
 * before the ways to pass a post on. Sharing is missing, as it needs a post that is public.
 */
const READER = ['Get notifications for this post', 'Copy post link', 'Print post']
/**
 * The wording for a post that has neither mark yet; with a mark set, the entry would offer to
 * remove it.
 */
const MARKS = ['Highlight post on start page', 'Mark as important']

// A channel of undefined makes the user a visitor. The two dates decide the wording for a draft:
// one in 2100 is still ahead and gives "Schedule", one in 2020 has passed and gives "Publish now".
test.each([
  ['a visitor', undefined, { ...published, publicEnabled: true }, [], ['Copy post link', 'Share post', 'Print post']],
  ['a reader', {}, published, [], READER],
  ['an author, of a draft', author, {}, ['edits'], ['Publish now', ...READER, 'Delete post']],
  [
    'an author, of a draft with a date',
    author,
    { publishedScheduledStart: { year: 2100, month: 0, day: 4 } },
    ['edits'],
    ['Schedule', ...READER, 'Delete post'],
  ],
  [
    'an author, of a draft whose date has passed',
    author,
    { publishedScheduledStart: { year: 2020, month: 0, day: 4 } },
    ['edits'],
    ['Publish now', ...READER, 'Delete post'],
  ],
  [
    'an author, of a post that waits for its date',
    author,
    { publishedScheduledStart: {}, scheduledEnabled: true },
    ['edits'],
    [...READER, 'Cancel schedule', 'Delete post'],
  ],
  ['an owner', owner, published, ['edits'], [...MARKS, 'Pin to the top', ...READER, 'Unpublish', 'Delete post']],
  [
    'an owner of lasting information',
    { ...owner, channelType: 'static_content' },
    published,
    ['edits'],
    [...READER, 'Unpublish', 'Delete post'],
  ],
  [
    'whoever wrote a post in an open channel',
    { channelType: 'channel_for_everyone' },
    {},
    ['edits'],
    [...READER, 'Delete post'],
  ],
  ['an administrator', {}, published, ['admin'], [...MARKS, 'Pin to the top', 'Show in public area', ...READER]],
] as const)('the menu of %s', (_who, channel, article, rights, expected) => {
  // Set in every row, since the answer of the spy would otherwise carry over from the row before.
  isAdmin.mockReturnValue((rights as readonly string[]).includes('admin'))
  // The channel type of a row replaces the default, because it is spread after it. The right to
  // edit is given directly and isn't derived from the user's role.
  const opened = {
    channelWrapper: channel && { channelType: 'news_channel', ...channel },
    articleWrapper: { article: { id: 'a', channelId: 'c', ...article } },
    mayEdit: (rights as readonly string[]).includes('edits'),
  }
  const actions = articleActions(opened as never, new Event('click'), () => undefined)
  // Offers that don't apply are left in the list as false or undefined; they are dropped here and
  // the order is kept.
  expect(actions.flatMap((action) => (action ? [action.text] : []))).toEqual(expected)
})

// The same post yields two links: whether a channel is present decides between the public page and
// the one for members.
test.each([
  ['a visitor', undefined, '#/publiclink?channelId=c&articleId=a'],
  ['a member', {}, '#/content/c?articleId=a'],
])('%s copies a link that their like can open', (_who, channelWrapper, link) => {
  // The clipboard is replaced, so nothing is really copied. The spy lasts through both rows, hence
  // the look at the last call only.
  const copy = vi.spyOn(ZvUtilsService, 'copyTextToClipboard').mockResolvedValue(undefined)
  const opened = { channelWrapper, articleWrapper: { article: { id: 'a', channelId: 'c', publicEnabled: true } } }
  const actions = articleActions(opened as never, new Event('click'), () => undefined).filter((action) => !!action)
  void actions.find(({ text }) => text === 'Copy post link')!.run()
  expect(copy).toHaveBeenLastCalledWith(expect.stringContaining(link))
})
