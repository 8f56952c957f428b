/*
 * Checks two things about answers: that the numbers shown for a sending match the people listed
 * behind them, and who may delete a form. The first test runs one made-up statistic through
 * `initMultipleIdValue` and `sendingCounts`; the second feeds `mayDeleteForm` partial wrappers,
 * with the user's id fixed.
 */
import { expect, test, vi } from 'vitest'
import { UserService } from '@/shell/session/UserService'
import type { FormWrapper, MultipleIdValue, SendingStatistic } from '../data/Form'
import { FormCacheService } from '../data/FormCacheService'
import { mayDeleteForm } from './deleteAnswers'
import { peopleIn, sendingCounts } from './sendingCounts'

const people = (...ids: string[]) => ids.map((userId) => ({ userId }))
/**
 * Each letter stands in one list only, so sums over several lists count nobody twice.
 */
const statistic: SendingStatistic = {
  unread: people('a', 'b'),
  read: people('c'),
  inWork: people('d'),
  confirm: people('e', 'f', 'g'),
  cancel: people('h'),
  unregistered: people('i', 'j'),
}
const { statistic: counts } = FormCacheService.initMultipleIdValue({
  statistic,
  items: [],
} as unknown as MultipleIdValue)

// Opened is 1 read + 1 in work + 3 confirmed = 5; contacted adds 2 unread, 1 cancelled and 2
// unregistered, which makes 10.
test.each([
  [
    'survey',
    { contacted: 10, opened: 5, 'survey.inWork': 4, 'survey.confirm': 3 },
    { unopened: 2, 'survey.not_confirm': 4, canceled: 1, unregistered: 2 },
  ],
  [
    'campaign',
    { contacted: 10, opened: 5, 'campaign.confirm': 3 },
    { unopened: 2, 'campaign.not_confirm': 4, unregistered: 2 },
  ],
] as const)('each count of a %s is the number of people behind it', (type, bars, figures) => {
  const shown = sendingCounts(type, counts!)
  const read = (list: typeof shown.bars) => Object.fromEntries(list.map(({ name, of }) => [name, counts![of]]))
  expect([read(shown.bars), read(shown.figures)]).toEqual([bars, figures])
  for (const { of, lists } of [...shown.bars, ...shown.figures])
    expect(peopleIn(statistic, lists)).toHaveLength(counts![of])
  // `toEqual` ignores the order of keys, so this also pins the second bar's place: its people
  // start with the one who has only read.
  expect(peopleIn(statistic, shown.bars[1]!.lists)[0]).toEqual({ userId: 'c' })
})

const mine = { createdByMe: true }
// Each row gives the form's fields, then the wrapper's, then the expected answer. The server's
// word comes first, then a preview, then the once-only rule, which is why a once-only preview can
// still go.
test.each([
  ['of others', {}, {}, true],
  ['of others that I have only passed on', {}, { formL1UserId: 'me', formDoneUserId: 'boss' }, false],
  ['of others that I have passed on and completed', {}, { formL1UserId: 'me', formDoneUserId: 'me' }, true],
  ['of others that the server keeps', { currentUserHasPermissionToDelete: false }, {}, false],
  ['of my own that the server lets me delete', { ...mine, currentUserHasPermissionToDelete: true }, {}, true],
  ['of my own', mine, {}, false],
  ['of my own that I have completed', mine, { formDoneUserId: 'me' }, true],
  ['of my own that I have rejected', mine, { formCancelUserId: 'me' }, true],
  ['that can be sent once', { config: { oncePerUser: true } }, {}, false],
  ['that can be sent once, a preview', { ...mine, preview: true, config: { oncePerUser: true } }, {}, true],
])('a form %s can be deleted', (_, form, people, expected) => {
  vi.spyOn(UserService, 'getUserId').mockReturnValue('me')
  // The empty `config` comes before the spread so that a row can replace it; without one, reading
  // `oncePerUser` would throw.
  expect(mayDeleteForm({ form: { config: {}, ...form }, ...people } as unknown as FormWrapper)).toBe(expected)
})
