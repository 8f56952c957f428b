/*
 * Mounts the list entry of a group with small hand-made wrappers and checks what a user would see
 * or trigger: marks, icons, titles, times and the action sheet. `wrapperOf` builds the data and
 * `draw` mounts it, as a menu entry or in the main list. Sheets land in a list shared by all
 * tests, from which they are read back. The last table tests the age texts directly, without
 * mounting anything.
 */
import { mount } from '@vue/test-utils'
import { Quasar } from 'quasar'
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { NavigationService } from '@/navigation/NavigationService'
import { sheets } from '@/ui/modal/ZvActionSheetService'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { ageText, briefAgeText } from '@/ui/utilities/ageText'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { router } from '@/shell/router'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { GroupDataService } from '@/group/data/GroupDataService'
import * as groupStore from '@/group/data/groupStore'
import type { GroupWrapper } from '@/group/GroupWrapper'
import type { User } from '@/user/data/User'
import * as userStore from '@/user/data/userStore'
import GroupEntity from './GroupEntity.vue'
import { later } from '@/testing/later'

// Vue Router throws for a route name that it doesn't know; an empty component is enough to make
// the name resolvable.
router.addRoute({ name: 'home.main.group.messages', path: '/group/messages', component: {} })
beforeAll(() => ZvLanguageService.start())
// Emptied in place, because the list is a shared module object: `sheets.at(-1)` must not find a
// sheet of an earlier test.
beforeEach(() => void sheets.splice(0))

interface Shown extends Omit<Partial<GroupWrapper>, 'badges'> {
  badges?: { sum: number; messageSum?: number; newGroup?: boolean }
}
/**
 * `group` comes after the spread, so `fields` can't replace it; each call makes a new group object
 * with the same id.
 */
const wrapperOf = (fields: Shown = {}, rapid = false) =>
  ({ displayName: 'Harbour', ...fields, group: { id: 'g1', rapid, favorite: false } }) as unknown as GroupWrapper
const draw = (groupWrapper: GroupWrapper, styleAs?: 'main-list-view') =>
  mount(GroupEntity, { props: { groupWrapper, styleAs }, global: { plugins: [Quasar] } })

const due: Shown = { userHasToVote: true, hasUnreadAndImportantDocument: true }
// The columns are the name, the wrapper's fields, whether the group is a chat, the text beside the
// title, the icon labels in order, and whether the entry is emphasized.
test.each<[string, Shown, boolean, string, string[], boolean]>([
  ['nothing new', {}, false, '', [], false],
  ['news hide what is due', { badges: { sum: 4, messageSum: 1 }, ...due }, false, '4', [], true],
  ['a new document, all messages read', { badges: { sum: 1, messageSum: 0 } }, false, '1', [], false],
  ['due when there are no news', { badges: { sum: 0 }, ...due }, false, '', ['Documents', 'Events'], false],
  ['a new group', { badges: { sum: 0, newGroup: true } }, false, 'new', [], true],
  ['a new chat', { badges: { sum: 0, newGroup: true }, rapidGroupMemberCount: 2 }, true, '', [], false],
  ['a larger chat', { rapidGroupMemberCount: 3 }, true, '3', ['Members'], false],
])('%s', (_name, fields, rapid, marks, icons, emphasized) => {
  // Both styles have to give the same marks, icons and emphasis.
  for (const styleAs of [undefined, 'main-list-view'] as const) {
    const entry = draw(wrapperOf(fields, rapid), styleAs)
    const avatars = entry.findAll('.zv-avatar')
    // A missing count becomes NaN, which isn't greater than 2, so it gives one avatar, as 2 does;
    // 3 gives two.
    expect(avatars).toHaveLength(Number(fields.rapidGroupMemberCount) > 2 ? 2 : 1)
    // Any text inside the avatars would otherwise be read as part of the marks.
    for (const { element } of avatars) element.remove()
    expect(entry.text().replace('Harbour', '').trim()).toBe(marks)
    expect(entry.findAll('[role=img]').map((icon) => icon.attributes('aria-label'))).toEqual(icons)
    expect(entry.classes('is-emphasized')).toBe(emphasized)
  }
})

test('chats with people of the same name say what differs, in lists and menus', () => {
  const chats = ['a@b.example', 'c@d.example'].map((email, index) => {
    // `map` finishes before the first entry is drawn, so both users of the same name are in the
    // store by then.
    const { user, smallProfile } = userStore.update({ id: `u${index}`, lastname: 'Müller', email } as User)
    const newestEntry = { author: smallProfile, text: 'Hello' }
    return wrapperOf({ displayName: 'Müller', otherPersonUserId: user.id, newestEntry }, true)
  })
  const shown = (part: string, styleAs?: 'main-list-view') =>
    chats.map((chat) => draw(chat, styleAs).get(`.zv-row__${part}`).text())
  // The address joins the title in a menu, but the message text in the main list.
  expect(shown('title')).toEqual(['Müller · a@b.example', 'Müller · c@d.example'])
  expect(shown('text', 'main-list-view')).toEqual(['a@b.example · Hello', 'c@d.example · Hello'])
})

test('the time beside a message is its own, whatever has happened in the group since', () => {
  const [written, joined] = ['2026-01-05T08:00:00.000Z', '2026-01-09T08:00:00.000Z']
  // The message has its date in milliseconds and the badge an ISO string; the `datetime` attribute
  // is expected as ISO for both.
  const newestEntry = { text: 'Who can come on Saturday?', message: { id: 'm1', creationDate: Date.parse(written) } }
  // The first entry has a message from 5 January, which wins over the badge date of 9 January. The
  // second has none and falls back to the badge date.
  const times = [{ newestEntry }, {}].map((fields) =>
    draw(wrapperOf({ newestBadgeDate: joined, ...fields }), 'main-list-view')
      .get('time')
      .attributes('datetime'),
  )
  expect(times).toEqual([written, joined])
})

test('the sheet of a chat can also hide it; it opens without opening the chat', async () => {
  const open = vi.spyOn(NavigationService, 'navigateToGroup')
  for (const [rapid, buttons] of [
    [false, ['Mark as favorite']],
    [true, ['Mark as favorite', 'Hide chat']],
  ] as const) {
    const entry = draw(wrapperOf({}, rapid))
    await entry.get('[aria-label="Menu: Harbour"]').trigger('click')
    // In the second round the first sheet is still in the list, so the last one is the one just
    // opened.
    const { options } = sheets.at(-1)!
    expect([options.titleText, options.buttons?.map(({ text }) => text)]).toEqual(['Harbour', buttons])
    // The click on the menu button must not count as a click on the entry around it.
    expect(open).not.toHaveBeenCalled()
  }
})

test('a favourite shows at once, and no more when the server refuses', async () => {
  vi.spyOn(zvRemoteLogger, 'error').mockReturnValue()
  const told = vi.spyOn(NotificationFactory, 'unexpectedError').mockReturnValue(undefined)
  // The test itself decides when the server answers, so the state in between can be checked.
  const answer = later<never>()
  const save = vi.spyOn(GroupDataService, 'markGroupAsFavorite').mockReturnValue(answer.promise)
  const wrapper = groupStore.createWrapper(wrapperOf().group)
  await draw(wrapper).get('[aria-label^=Menu]').trigger('click')
  // Button 0 is the favourite one, the first in the sheet.
  sheets.at(-1)!.options.buttonClicked!(0)
  // Checked before the answer is there: the flag is already set while the request is pending.
  expect([wrapper.group.favorite, save.mock.calls]).toEqual([true, [['g1', true]]])
  answer.reject({ status: 500 })
  await vi.waitFor(() => expect(told).toHaveBeenCalledOnce())
  expect(wrapper.group.favorite).toBe(false)
})

// A date 2 minutes ahead counts as now. Hours are rounded to days, so 47 hours give 2 days and 71
// give 3; from 72 hours on the date itself is shown.
test.each([
  [-2, 'a few seconds ago', 'now'],
  [5, '5 minutes ago', '5 min. ago'],
  [47 * 60, '2 days ago', '2 days ago'],
  [71 * 60, '3 days ago', '3 days ago'],
  [72 * 60, 'Jan 12, 2026', 'Jan 12, 2026'],
])('what happened %i minutes ago: %s, and %s beside a name', (minutes, ...texts) => {
  // Noon in local time: 72 hours earlier is noon on 12 January, far enough from midnight to keep
  // the expected day.
  const now = new Date(2026, 0, 15, 12).getTime()
  const date = new Date(now - minutes * 60_000).toISOString()
  expect([ageText(date, now), briefAgeText(date, now)]).toEqual(texts)
})
