// @vitest-environment node
import { useBackend } from '@/testing/useBackend'
import { expect, test, vi } from 'vitest'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import { addMessages, chatOf } from '../../../backend/chat/messages'
import { useShowMessagesController } from './ShowMessagesController'

const backend = useBackend(() => GroupCacheService.start())

const GROUP = 'g3'
const REJECTED = JSON.stringify({ type: 'GROUP_INVITATION_REJECTED', value: {} })

/** A chat in which long runs of lines are hidden; gives the ids of the others. */
function fillChat() {
  const isHidden = (place: number) => (place > 12 && place < 27) || place === 45 || place > 57
  const lines = Array.from({ length: 70 }, (_, place) => ({
    id: `line${place}`,
    userId: 'u1',
    messageType: 'TEXT' as const,
    content: isHidden(place) ? REJECTED : `<p>${place}</p>`,
    systemMessage: isHidden(place),
    creationDate: 1_700_000_000_000 + place * 3_600_000,
  }))
  chatOf(backend.tenant(), GROUP).clear()
  addMessages(backend.tenant(), GROUP, lines)
  return lines.filter((_, place) => !isHidden(place)).map(({ id }) => id)
}

test('from a hit one reads on to both ends of the chat, without gap or repetition', async () => {
  await backend.signInHere('tom')
  await vi.waitFor(() => expect(GroupCacheService.getGroupWrapper(GROUP)).toBeDefined())
  const all = fillChat()
  const around = useShowMessagesController(GROUP, 'line40')
  const shown = () => around.rows.value.map(({ message }) => message.id)
  await vi.waitFor(() => expect(around.state.value).toBe('loaded'))
  // Ten lines on either side of line40 are loaded; line45 is among them but hidden, so 20 of 21
  // show.
  expect(shown()).toEqual(all.slice(all.indexOf('line30'), all.indexOf('line50') + 1))

  await backend.cause('fail', { status: 500, match: '/old' })
  const before = shown()
  // The failed page must change neither the rows nor hasMore, or the user could not try again.
  await around.older.loadMore()
  expect([shown(), around.older.hasMore]).toEqual([before, true])

  // The limit of 20 rounds ends the test if hasMore never turns false. Both ends load at once, as
  // each has its own isLoading.
  for (let page = 0; page < 20 && (around.older.hasMore || around.newer.hasMore); page++)
    await Promise.all([around.older.loadMore(), around.newer.loadMore()])
  expect(shown()).toEqual(all)
  const days = around.rows.value.filter(({ message }) => message.newDay)
  // The lines are an hour apart and span several dates. Equal numbers mean that no date is marked
  // twice, even after older lines have moved the beginning of a day.
  expect(new Set(days.map(({ message }) => new Date(message.creationDate).toDateString())).size).toBe(days.length)
})
