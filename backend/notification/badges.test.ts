// @vitest-environment node
import { expect, test } from 'vitest'
import { startTestServer } from '../testClient'
import { newsOf, noteSeen, raiseBadge, type News } from './badges'

// The first and third call tell different audiences, so raiseBadge can't replace the earlier
// "first". It is together() that drops it on reading and puts the later one behind "second".
test('what happens again after somebody has joined is the newest, and counts once', async () => {
  const server = await startTestServer()
  const tenant = server.tenant()
  const raise = (userIds: string[], id: string) =>
    raiseBadge(tenant, userIds, { topType: 'group', topId: 'new', key: 'eventUpdatedFinalized', id, by: 'u1' })
  raise(['u4'], 'first')
  raise(['u4'], 'second')
  raise(['u4', 'u5'], 'first')
  const { values, lastModified } = newsOf(tenant, 'u4').top('group', 'new').lists.eventUpdatedFinalized!
  expect(values.map(({ id }) => id)).toEqual(['second', 'first'])
  expect(lastModified).toBe(values[1]!.createdAt)
  await server.stop()
})

test('what happens often to one thing is one line by its newest, so that nothing else is pushed out', async () => {
  const server = await startTestServer()
  const tenant = server.tenant()
  const raise = (news: Pick<News, 'key' | 'id' | 'by' | 'parentId'>, topType: 'group' | 'channel' = 'group') =>
    raiseBadge(tenant, ['u4'], { topType, topId: 'new', ...news })
  raise({ key: 'eventNew', id: 'party', by: 'u1' })
  // More rounds than HISTORY_LENGTH, so "eventNew" would fall out if they all took lines of their
  // own. The causers run from u11 to u260 and never are u4, who would get no news of their own
  // deeds.
  for (let number = 1; number <= 250; number++) {
    const by = `u${number + 10}`
    raise({ key: 'articleReactionNew', id: `like${number}`, parentId: `post${number % 2}`, by }, 'channel')
    raise({ key: 'memberNew', id: by, by: 'u1' })
    raise({ key: 'eventUpdatedVotePoll', id: 'party', by })
    raise({ key: `eventUpdatedFinalizedParticipationState${number % 2 ? 'Yes' : 'No'}`, id: 'party', by })
  }
  // The newest member is seen but u260 and those before are not. The line therefore keeps "last"
  // as its entry and still counts as unseen.
  noteSeen(tenant, 'u4', [
    { topType: 'group', topId: 'new', number: raise({ key: 'memberNew', id: 'last', by: 'u2' }) },
  ])
  // Refusing an id in the filter makes history() fall back to the next older entry of the same
  // line, here from "last" to u260.
  const linesWithout = (gone?: string) =>
    newsOf(tenant, 'u4')
      .history(({ topId, id }) => topId === 'new' && id !== gone)
      .map(({ type, id, seen }) => [type, id, seen])
  // Round 250 is even, so "No" is the newest answer, and the two posts keep one line each, by
  // like250 and like249.
  const others = [
    ['eventUpdatedFinalizedParticipationStateNo', 'party', false],
    ['eventUpdatedVotePoll', 'party', false],
    ['articleReactionNew', 'like250', false],
    ['articleReactionNew', 'like249', false],
    ['eventNew', 'party', false],
  ]
  expect(linesWithout()).toEqual([['memberNew', 'last', false], ...others])
  expect(linesWithout('last')).toContainEqual(['memberNew', 'u260', false])
  await server.stop()
})
