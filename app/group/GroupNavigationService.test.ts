/*
 * Checks that a failed search for the group of an event rejects and gives the user one notice,
 * which depends on the reason.
 */
import { expect, it, vi } from 'vitest'
import { subjects } from '@/shell/subjects'
import { UserService } from '@/shell/session/UserService'
import { NotificationFactory } from '@/ui/modal/NotificationFactory'
import { GroupNavigationService } from './GroupNavigationService'

vi.spyOn(UserService, 'signedIn').mockReturnValue(true)

it.each([
  ['is gone', undefined, 'error'],
  ['could not be looked for', { status: 500 }, 'unexpectedError'],
] as const)('an event that %s', async (_, failure, notice) => {
  const told: string[] = []
  vi.spyOn(NotificationFactory, 'error').mockImplementation(async () => void told.push('error'))
  vi.spyOn(NotificationFactory, 'unexpectedError').mockImplementation(() => void told.push('unexpectedError'))
  // The group is unknown before and after the refresh, so what refreshEvents resolves with decides
  // alone: undefined means that the event is gone, an error that nobody could look.
  subjects.event = { findGroupOfEvent: () => undefined, refreshEvents: async () => failure } as never
  await expect(GroupNavigationService.toEventWithoutGroupId('e1')).rejects.toBeTruthy()
  expect(told).toEqual([notice])
})
