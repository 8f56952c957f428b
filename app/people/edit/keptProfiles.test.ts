/*
 * Checks that the event about a deleted person removes the edits kept of that person's profile,
 * and leaves those of somebody else.
 */
import { expect, it } from 'vitest'
import { appEvents } from '@/shell/events'
import { zvStorage } from '@/shell/storage/zvStorage'
import { isFormKept } from '@/ui/modal/keptForm'
import { keptProfiles } from './keptProfiles'

it('nothing is left of the profile of a deleted person that somebody has begun to edit', () => {
  keptProfiles.start()
  // The second name is that of the same profile in another tab and has to go too. `u55` merely
  // begins with the same characters, so a plain comparison of beginnings would wrongly remove it.
  const kept = ['u5', 'u5|another-tab', 'u55']
  for (const name of kept) zvStorage.set(`writtenForm/${keptProfiles.nameOf(name)}`, { edited: { firstname: 'Nino' } })
  const areKept = () => kept.map((name) => isFormKept(keptProfiles.nameOf(name)))
  expect(areKept()).toEqual([true, true, true])
  appEvents.send('user:gone', { userId: 'u5' })
  expect(areKept()).toEqual([false, false, true])
})
