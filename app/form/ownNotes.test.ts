/*
 * Runs ownNotes over a table of users and form changes, with UserService.getUserId mocked to say
 * who is reading. The change of each row is spread over one common form, so it replaces fields
 * such as histories or stateMessages whole.
 */
import { expect, test, vi } from 'vitest'
import { UserService } from '@/shell/session/UserService'
import type { FormInstance } from './data/Form'
import { ownNotes } from './ownNotes'

const text = (en: string) => ({ en })
/**
 * The last step has no userId, so it counts as the reader's only where config.multiple is set. The
 * first one goes by createdByMe, and the one in between by comparing u2 with the reader.
 */
const histories = [
  { from: 'INIT', to: 'L1', userId: 'u4', createdAt: '' },
  { from: 'L1', to: 'L2', userId: 'u2', createdAt: '' },
  { from: 'L2', to: 'CONFIRM', createdAt: '' },
]
const stateMessages = { L1: text('Print it.'), L2: text('Call Mara.'), CONFIRM: text('File it.'), CANCEL: {} }

test.each([
  ['who sent it', 'u4', {}, ['Print it.']],
  ['who passed it on', 'u2', { createdByMe: false }, ['Call Mara.']],
  ['whose form was rejected', 'u4', { flowState: 'CANCEL' }, []],
  ['who only sees it', 'u1', { createdByMe: false }, []],
  ['who answered an anonymous survey', 'u1', { createdByMe: false, config: { multiple: true } }, ['File it.']],
  [
    'who sent one by mail',
    'u4',
    { flowType: 'LEVEL_ZERO', histories: [{ ...histories[0], to: 'CONFIRM' }] },
    ['Print it.'],
  ],
  ['who was told the usual', 'u4', { stateMessages: { L1: {}, L2: {}, CONFIRM: {}, CANCEL: {} } }, []],
])('%s reads again what they were told after their own step', (_who, userId, change, expected) => {
  vi.spyOn(UserService, 'getUserId').mockReturnValue(userId)
  const form = {
    type: 'form',
    flowType: 'LEVEL_TWO',
    config: {},
    createdByMe: true,
    histories,
    stateMessages,
    ...change,
  }
  expect(ownNotes(form as unknown as FormInstance)).toEqual(expected)
})
