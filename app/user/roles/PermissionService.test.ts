import { beforeEach, expect, it, vi } from 'vitest'
import { ZvLanguageService } from '@/shell/languages/ZvLanguageService'
import { popups } from '@/ui/modal/popups'
import { UserCacheService } from '../data/UserCacheService'
import { PermissionService } from './PermissionService'

await ZvLanguageService.start()
beforeEach(() => void popups.splice(0))

const [PLAIN, LIMITED] = ['Save changes?', 'Hint: Visibility very limited!']
const of = (userIds: string[], userGroupIds: string[] = []) => ({ userIds, userGroupIds })
const [inside, outside] = [{ activeInInternalArea: true }, { activeInPublicArea: true }]

it.each([
  ['nobody', [undefined, undefined], {}, LIMITED],
  ['one person with three roles', [of(['a']), of(['a']), of(['a'])], {}, LIMITED],
  ['two people', [of(['a']), of(['b'])], {}, PLAIN],
  ['a user group', [of([]), of([], ['g'])], {}, PLAIN],
  ['everybody outside', [of([])], outside, PLAIN],
  ['nobody inside, everybody outside', [of([])], { ...inside, ...outside }, LIMITED],
])('what is shown to %s', async (_case, restrictions, areas, title) => {
  const answer = PermissionService.showReallySaveDialogWithRestrictionWarning(restrictions, areas)
  expect(popups.map((popup) => popup.title)).toEqual([title])
  popups[0]!.answer(true)
  expect(await answer).toBe(true)
})

it.each([
  [10, PLAIN],
  [11, 'Hint: Many users are authorized to view the sent documents!'],
])('%i people see what at most 10 should', async (count, title) => {
  vi.spyOn(UserCacheService, 'loadReach').mockResolvedValueOnce(Array(count).fill({}))
  void PermissionService.showReallySaveDialogNotRestrictedEnoughWarning(10, of([], ['g']))
  await vi.waitFor(() => expect(popups.map((popup) => popup.title)).toEqual([title]))
})
