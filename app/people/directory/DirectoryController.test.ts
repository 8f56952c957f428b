/*
 * Runs useDirectoryController against a UserSearchService whose methods are spied on, so that a
 * test decides what an answer holds and when it comes. The controller loads everybody through
 * getAllUsers as soon as it is created, which is why that spy has to stand before it. Answers
 * reach `directory.found` asynchronously: a test either awaits the call that asked or lets
 * flushPromises carry a waiting answer there. Promises made with `later` are settled by hand,
 * which lets answers overtake one another.
 */
import { flushPromises } from '@vue/test-utils'
import { expect, test, vi } from 'vitest'
import { later } from '@/testing/later'
import { softKeyboard } from '@/ui/keyboard/softKeyboard'
import { ZvModalService } from '@/ui/modal/ZvModalService'
import type { UserWrapper } from '@/user/data/User'
import { UserSearchService, type FoundUsers } from '@/user/search/UserSearchService'
import { useDirectoryController } from './DirectoryController'

/**
 * The id serves as the sort name too, so the order of the ids shows how the list was sorted. The
 * cast covers for the fields that are left out.
 */
const person = (id: string) => ({ user: { id }, smallProfile: { userSortName: id } }) as UserWrapper
/**
 * A complete answer: the count equals the people named and nothing more is to be had. Tests spread
 * it and set `moreHitsAvailable` where the server has to hold something back.
 */
const answer = (...ids: string[]): FoundUsers => ({
  allUsersFromServer: ids.map(person),
  fullCount: ids.length,
  moreHitsAvailable: false,
})

test('an old answer never takes the place of a newer one, and whoever is deleted leaves the list', async () => {
  const all = later<FoundUsers>()
  // The two advanced searches take these in the order in which they are called, so `first` belongs
  // to the search that is outdated by the second.
  const [first, second] = [later<FoundUsers>(), later<FoundUsers>()]
  vi.spyOn(UserSearchService, 'getAllUsers').mockReturnValue(all.promise)
  vi.spyOn(UserSearchService, 'serverAdvancedSearch')
    .mockReturnValueOnce(first.promise)
    .mockReturnValueOnce(second.promise)
  const directory = useDirectoryController(() => {})
  const shown = () => directory.found.allUsersFromServer.map(({ user }) => user.id)

  directory.text = 'left from before'
  void directory.toggleMode()
  expect(directory.hasAnswer).toBe(false) // nothing has been asked yet
  void directory.advancedSearch()
  void directory.advancedSearch()
  // The newer search is answered first, with its people out of order. They are shown as a, b
  // because the list is sorted, and the search counts as finished although the older one is still
  // open.
  second.resolve(answer('b', 'a'))
  await flushPromises()
  expect(directory.hasAnswer).toBe(true)
  expect([shown(), directory.isSearching]).toEqual([['a', 'b'], false])
  // Both late answers arrive now, that of the outdated search and that of the first load of
  // everybody. Neither may replace a, b.
  first.resolve(answer('old'))
  all.resolve(answer('everybody'))
  await flushPromises()
  expect(shown()).toEqual(['a', 'b'])

  // Stands in for the dialog, and marks the first person of the list, a, as deleted while the
  // profile is open. When it closes, sortAnew drops a and lowers the count by the difference: 2 -
  // (2 - 1) = 1.
  ZvModalService.showUserProfile = () => {
    directory.found.allUsersFromServer[0]!.smallProfile.deleted = true
    return Promise.resolve(null)
  }
  await directory.openProfile('a')
  expect([shown(), directory.found.fullCount]).toEqual([['b'], 1])
})

test('whoever the app still holds as somebody who was searched for joins only an answer that cannot name all', async () => {
  vi.spyOn(UserSearchService, 'getAllUsers').mockResolvedValue(answer())
  // Somebody whom the app finds without the server, and who is missing from the server's answer.
  vi.spyOn(UserSearchService, 'advancedSearchInOwnGroups').mockReturnValue([person('renamed since')])
  const search = vi.spyOn(UserSearchService, 'serverAdvancedSearch').mockResolvedValueOnce(answer('a'))
  const directory = useDirectoryController(() => {})
  await directory.toggleMode()
  await directory.advancedSearch()
  expect(directory.found.allUsersFromServer).toHaveLength(1)
  // The same answer, but now with more hits than it names. The local find may be among those, so
  // it is added: 1 + 1 = 2.
  search.mockResolvedValueOnce({ ...answer('a'), moreHitsAvailable: true })
  await directory.advancedSearch()
  expect(directory.found.allUsersFromServer).toHaveLength(2)
})

test('a search that goes on by itself leaves whoever types in place, with the keyboard', async () => {
  vi.spyOn(UserSearchService, 'getAllUsers').mockResolvedValue(answer())
  // The first search fails with status 0 and the next one succeeds, so the retry has something to
  // bring.
  vi.spyOn(UserSearchService, 'serverAdvancedSearch')
    .mockRejectedValueOnce({ status: 0 })
    .mockResolvedValue(answer('a'))
  const showResults = vi.fn<() => void>()
  const directory = useDirectoryController(showResults)
  await directory.toggleMode()
  await directory.advancedSearch()
  // Only an element that is part of the document can take the focus.
  const field = document.body.appendChild(document.createElement('input'))
  field.focus()
  // This state belongs to the module and outlives the test, hence the reset at the end.
  softKeyboard.isOpen = true
  await directory.retry()
  // The count of 1 proves that the answer has come. The focus is still in the field, and
  // `showResults` was not called at any time.
  expect([directory.found.fullCount, document.activeElement, showResults.mock.calls]).toEqual([1, field, []])
  softKeyboard.isOpen = false
  field.remove()
})

test('a text that is typed while everybody loads is looked for in the new list', async () => {
  const all = later<FoundUsers>()
  vi.spyOn(UserSearchService, 'getAllUsers').mockReturnValue(all.promise)
  // The first look into the cache finds nobody, as the list is still on its way.
  const inCache = vi.spyOn(UserSearchService, 'findUsersInCache').mockResolvedValueOnce([])
  const directory = useDirectoryController(() => {})
  directory.text = 'new'
  await directory.search()
  // Has to be in place before everybody arrives, since that arrival sets off the second look. Of
  // the two people loaded, the one that this look finds is shown.
  inCache.mockResolvedValueOnce([person('new')])
  all.resolve(answer('new', 'other'))
  await flushPromises()
  expect(directory.found.allUsersFromServer.map(({ user }) => user.id)).toEqual(['new'])
})

test('in an organisation of more people than the list can hold, names beyond it are found too', async () => {
  vi.spyOn(UserSearchService, 'getAllUsers').mockResolvedValue({ ...answer('a'), moreHitsAvailable: true })
  vi.spyOn(UserSearchService, 'findUsersInCache').mockResolvedValue([person('a')])
  const onServer = vi.spyOn(UserSearchService, 'serverBasicSearch').mockResolvedValueOnce(answer('a', 'z'))
  const directory = useDirectoryController(() => {})
  // Lets the first load end, so that the controller knows that its list is not complete before it
  // searches.
  await flushPromises()
  directory.text = 'x'
  await directory.search()
  // The cache has found a, the server a and z. The person named by both counts once, which makes
  // 2.
  expect(directory.found).toMatchObject({ fullCount: 2, moreHitsAvailable: false })
  onServer.mockResolvedValueOnce({ ...answer('a'), moreHitsAvailable: true }) // what it left out is in the list
  await directory.search()
  expect(directory.found).toMatchObject({ fullCount: 1, moreHitsAvailable: false })
  // When the server can't be reached, the find from the cache remains, and `moreHitsAvailable`
  // says that there may be others.
  onServer.mockRejectedValueOnce(new Error('offline'))
  await directory.search()
  expect(directory.found).toMatchObject({ fullCount: 1, moreHitsAvailable: true })
})

test('whoever needs a code gets it, also beyond what the list can hold', async () => {
  vi.spyOn(UserSearchService, 'getAllUsers').mockResolvedValue({ ...answer('a'), moreHitsAvailable: true })
  const search = vi.spyOn(UserSearchService, 'serverAdvancedSearch').mockResolvedValue(answer('a', 'z'))
  let shown: UserWrapper[] = []
  // Keeps the people that the dialog would show.
  ZvModalService.showInviteesSignUpInstructions = ({ invitedUserWrappers }) => {
    shown = invitedUserWrappers
    return Promise.resolve(null)
  }
  const directory = useDirectoryController(() => {})
  await flushPromises()
  await directory.showCodes()
  // The loaded list holds just a, but says that there are more. So loadInvited asks the server,
  // and its answer takes the place of the list.
  expect(shown.map(({ user }) => user.id)).toEqual(['a', 'z'])
  expect(search).toHaveBeenCalledWith({ state: 'INVITED', enabled: true })
})

test('who has come meanwhile joins the list, which stays where it is', async () => {
  const load = vi.spyOn(UserSearchService, 'getAllUsers').mockResolvedValueOnce(answer('a'))
  const directory = useDirectoryController(() => {})
  await flushPromises()
  // Noted before the refresh: a new number would mean a new search, while a refresh has to change
  // the people alone.
  const { searchNumber } = directory
  load.mockResolvedValueOnce(answer('a', 'b'))
  directory.refresh()
  await flushPromises()
  expect(directory.found.fullCount).toBe(2)
  expect(directory.searchNumber).toBe(searchNumber)
})
