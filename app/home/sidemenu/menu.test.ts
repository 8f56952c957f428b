/*
 * Checks which menu section is open after a start, after toggling and after sign-out, and how
 * groups and chats are sorted. Storage and the open section outlast a single test, so the section
 * tests first set what is stored and then call restore before they look.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { appEvents } from '@/shell/events'
import { zvStorage } from '@/shell/storage/zvStorage'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import type { GroupWrapper } from '@/group/GroupWrapper'
import { groupLists } from '@/chat/menu/groupLists'
import type { MenuSectionName } from '@/shell/Subject'
import * as menuSections from '@/ui/menu/menuSections'

const KEY = 'leftSidemenuShowModules'
const names: MenuSectionName[] = ['favorites', 'groups', 'rapidGroups']
const open = () => names.filter(menuSections.isOpen)

beforeEach(() => {
  document.body.innerHTML = [menuSections.TOP, ...names.map((name) => menuSections.anchors[name])]
    .map((id) => `<div id="${id}"></div>`)
    .join('')
})

// Two sections stored as open open neither, since only one may be open at a time.
test.each([
  [undefined, []],
  [{ groups: true, favorites: false }, ['groups']],
  [{ groups: true, favorites: true }, []],
])('a start with %o stored opens %o', (stored, expected) => {
  zvStorage.set(KEY, stored)
  menuSections.restore()
  expect(open()).toEqual(expected)
})

test('one section is open at a time, with the one before it in sight, and none after sign-out', async () => {
  const scrolledTo: string[] = []
  // A plain function and not an arrow, because `this` has to be the element that is scrolled to.
  vi.spyOn(Element.prototype, 'scrollIntoView').mockImplementation(function (this: Element) {
    scrolledTo.push(this.id)
  })
  ZvUpdateService.start()
  zvStorage.set(KEY, undefined)
  menuSections.restore()
  // Groups scrolls to the mark of favorites, rapidGroups to that of groups. The second rapidGroups
  // closes it and favorites has nothing before it, so both end at the top.
  for (const name of ['groups', 'rapidGroups', 'rapidGroups', 'favorites'] as const) await menuSections.toggle(name)
  expect(scrolledTo).toEqual([
    menuSections.anchors.favorites,
    menuSections.anchors.groups,
    menuSections.TOP,
    menuSections.TOP,
  ])
  expect([open(), zvStorage.p[KEY]]).toEqual([['favorites'], { favorites: true }])

  appEvents.send('user:signout')
  menuSections.restore()
  expect([open(), zvStorage.p[KEY]]).toEqual([[], undefined])
})

test('groups by name, chats by their size, favourites of both', () => {
  // A member count above 0 makes the wrapper a chat; without one it is a group.
  const wrapper = (displayName: string, rapidGroupMemberCount = 0, favorite = false) =>
    ({
      displayName,
      rapidGroupMemberCount,
      group: { rapid: rapidGroupMemberCount > 0, favorite },
    }) as unknown as GroupWrapper
  const lists = groupLists([
    wrapper('Team 10', 0, true),
    wrapper('Mara & Lea', 3, true),
    wrapper('zebra'),
    wrapper('Tom', 2),
    wrapper('Team 9', 0, true),
    wrapper('Öl'),
    wrapper('Anna', 2, true),
  ])
  const namesOf = (list: GroupWrapper[]) => list.map(({ displayName }) => displayName)
  expect(namesOf(lists.groups)).toEqual(['Öl', 'Team 9', 'Team 10', 'zebra'])
  // Anna and Tom both have 2 members and stay in order of name, before the chat with 3.
  expect(namesOf(lists.chats)).toEqual(['Anna', 'Tom', 'Mara & Lea'])
  expect(namesOf(lists.favorites)).toEqual(['Team 9', 'Team 10', 'Anna', 'Mara & Lea'])
})
