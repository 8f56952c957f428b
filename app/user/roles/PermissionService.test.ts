// @vitest-environment node
import { useBackend } from '@/testing/useBackend'
import { beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { additions } from '@/shell/http/additions'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { popups } from '@/ui/modal/popups'
import { UserCacheService } from '../data/UserCacheService'
import { PermissionService } from './PermissionService'

const backend = useBackend(UserCacheService.start)
// Two groups for the edge cases: "empty" names nobody and asks for a profile value that nobody
// has, "single" comes down to u4 alone.
beforeAll(async () => {
  await ZvLanguageService.start()
  const { userGroups } = backend.tenant()
  const group = { title: {}, description: {}, readProtection: [] }
  userGroups.set('empty', { ...group, id: 'empty', additionalUserIds: [], userVisibility: { custom2: ['gone'] } })
  userGroups.set('single', { ...group, id: 'single', additionalUserIds: ['u4'] })
  await backend.signInHere('mara')
})
// The list of popups is shared, and some tests leave theirs unanswered: it would show up among the
// titles of the next test.
beforeEach(() => void popups.splice(0))

const [PLAIN, LIMITED] = ['Save changes?', 'Note: Visibility very limited!']
const of = (userIds: string[], userGroupIds: string[] = []) => ({ userIds, userGroupIds })
const [inside, outside] = [{ activeInInternalArea: true }, { activeInPublicArea: true }]

// Different people count, not entries: "a" in three roles is one person, and so is u4 beside a
// group that holds only u4. With u1 beside that group there are two, which is enough for the plain
// question.
it.each([
  ['nobody', [undefined, undefined], {}, LIMITED],
  ['one person with three roles', [of(['a']), of(['a']), of(['a'])], {}, LIMITED],
  ['two people', [of(['a']), of(['b'])], {}, PLAIN],
  ['a user group', [of([]), of([], ['ug1'])], {}, PLAIN],
  ['the whole organisation', [of([], ['ug4'])], {}, PLAIN],
  ['a user group whose profile values nobody has', [of(['u1']), of([], ['empty'])], {}, LIMITED],
  ['one person, alone in a user group as well', [of(['u4']), of([], ['single'])], {}, LIMITED],
  ['two people, of whom one is in a user group', [of(['u1']), of([], ['single'])], {}, PLAIN],
  ['everybody outside', [of([])], outside, PLAIN],
  ['everybody outside, and so inside as well', [of([])], { ...inside, ...outside }, PLAIN],
])('what is shown to %s', async (_case, restrictions, areas, title) => {
  // Not awaited yet, since the promise settles only with the answer to the popup, which opens
  // after the user groups have loaded.
  const answer = PermissionService.showReallySaveDialogWithRestrictionWarning(restrictions, areas)
  await vi.waitFor(() => expect(popups.map((popup) => popup.title)).toEqual([title]))
  popups[0]!.answer(true)
  expect(await answer).toBe(true)
})

it('where users can see less than visitors, nobody inside is a reason for a warning', async () => {
  // With both areas on, this flag decides whether the public one settles the matter. Without it
  // the people are counted, and 0 is within the limit of one.
  additions.areTaken = false
  void PermissionService.showReallySaveDialogWithRestrictionWarning([of([])], { ...inside, ...outside })
  await vi.waitFor(() => expect(popups.map((popup) => popup.title)).toEqual([LIMITED]))
  additions.areTaken = true
})

// The limit itself is still allowed: 10 of 10 gets the plain question, 11 the warning with the
// number.
it.each([
  [10, PLAIN],
  [11, 'Note: 11 users can see the sent documents!'],
])('%i people see what at most 10 should', async (count, title) => {
  // Only the length of the list is read, so empty objects will do.
  vi.spyOn(UserCacheService, 'loadAllowed').mockResolvedValueOnce(Array(count).fill({}))
  void PermissionService.showReallySaveDialogNotRestrictedEnoughWarning(10, of([], ['g']))
  await vi.waitFor(() => expect(popups.map((popup) => popup.title)).toEqual([title]))
})
