/*
 * Drives the search controller without a component and checks which hits, tab and state remain
 * when answers come late, fail or overtake each other. Server answers are promises that a test
 * settles by hand, which fixes their order. The clock is faked, so that the 500 ms in which typing
 * is gathered pass at once. Each test opens a controller of its own, while the spy on the service
 * is shared and reset in between.
 */
import { flushPromises } from '@vue/test-utils'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { effectScope } from 'vue'
import { later } from '@/testing/later'
import { appEvents } from '@/shell/events'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import type { UserWrapper } from '@/user/data/User'
import { UserSearchService, type FoundUsers } from '@/user/search/UserSearchService'
import { FullTextSearchService, type FullTextSearchResult } from './data/FullTextSearchService'
import { useFullTextSearchController } from './FullTextSearchController'

const asked = vi.spyOn(FullTextSearchService, 'fullTextSearch')
beforeEach(() => {
  vi.useFakeTimers()
  // Also drops an answer that was queued but never fetched, which would otherwise go to the next
  // test's first search.
  asked.mockReset()
})
afterEach(() => void vi.useRealTimers())

/**
 * The scope owns the controller's computed values and its watcher, as a component would.
 */
const open = () => effectScope().run(() => useFullTextSearchController())!
const messages = (...ids: string[]) => ({ messages: ids.map((id) => ({ id })) }) as FullTextSearchResult
const comments = { comments: [{ commentId: 'c' }] } as FullTextSearchResult

/** Types a text that is searched at once; gives what its answer is waiting for. */
async function search(dialog: ReturnType<typeof open>, text: string) {
  const answer = later<FullTextSearchResult>()
  // Queued before the search starts, so that this text gets this answer.
  asked.mockReturnValueOnce(answer.promise)
  dialog.searchText = text
  // Not awaited, because it ends only when the answer is settled, which the caller does later.
  void dialog.fullTextSearch()
  // The request goes out after these 500 ms, the time in which the controller gathers typing.
  await vi.advanceTimersByTimeAsync(500)
  return {
    async answer(result: FullTextSearchResult) {
      answer.resolve(result)
      await flushPromises()
    },
    async fail() {
      answer.reject(Object.assign(new Error('500'), { status: 500 }))
      await flushPromises()
    },
  }
}
const idsOf = (dialog: ReturnType<typeof open>) => dialog.found?.messages.map(({ id }) => id)

test('the newest text wins when answers overtake each other, and an emptied field stays empty', async () => {
  const dialog = open()
  const first = await search(dialog, 'har')
  const second = await search(dialog, 'harbour')
  await second.answer(messages('new'))
  // "har" was search 1 and "harbour" has made the newest 2, so this late answer is dropped.
  await first.answer(messages('old'))
  expect([idsOf(dialog), dialog.state]).toEqual([['new'], 'loaded'])

  const third = await search(dialog, 'harbour tour')
  dialog.searchText = ''
  // Emptying the field counts as a newer search too, which is why "late" finds no place. It clears
  // at once, without the wait.
  void dialog.fullTextSearch()
  await third.answer(messages('late'))
  expect([dialog.found, dialog.state]).toEqual([undefined, 'idle'])
})

test('the same text is searched once, unless it has failed, and an emptied field forgets the failure', async () => {
  vi.spyOn(zvRemoteLogger, 'error').mockReturnValue()
  const dialog = open()
  const failed = await search(dialog, 'quay')
  await failed.fail()
  expect(dialog.state).toBe('failed')
  dialog.searchText = ''
  void dialog.fullTextSearch()
  expect(dialog.state).toBe('idle')
  const again = await search(dialog, 'quay')
  await again.answer({})
  expect(dialog.noResultsAtAll).toBe(true)
  // Trimmed, this is the text searched last, so no request goes out: the two calls are the failed
  // one and its repetition.
  await search(dialog, ' quay ')
  expect(asked).toHaveBeenCalledTimes(2)
})

test('what the user has renamed or deleted among the hits is searched again', async () => {
  const dialog = open()
  await (await search(dialog, 'rules')).answer({})
  for (const change of ['update:document-changed', 'update:comment-changed'] as const) {
    // The hit bears the name of the event, which shows whose search has filled the list.
    asked.mockResolvedValue(messages(change))
    // The text is still "rules"; the search runs again because events force it.
    appEvents.send(change, undefined)
    await vi.advanceTimersByTimeAsync(500)
    expect(idsOf(dialog)).toEqual([change])
  }
})

test('the open tab stays as long as it has hits, and a cut list says so', async () => {
  vi.spyOn(zvRemoteLogger, 'error').mockReturnValue()
  const dialog = open()
  // Exactly 30 hits is the length at which a list counts as cut, hence ">30" below.
  const many = messages(...Array.from({ length: 30 }, (_, n) => `m${n}`))
  await (await search(dialog, 'a')).answer({ ...many, ...comments })
  expect(dialog.tabs.map(({ name, count }) => [name, count])).toEqual([
    ['messages', '>30'],
    ['article-comments', '1'],
  ])
  expect(dialog.selectedContentType).toBe('messages')
  dialog.selectedContentType = 'article-comments'
  await (await search(dialog, 'b')).answer({ ...many, ...comments })
  expect(dialog.selectedContentType).toBe('article-comments')
  // No comments this time, so the open tab is empty and the first one with hits takes over.
  await (await search(dialog, 'c')).answer(many)
  expect(dialog.selectedContentType).toBe('messages')
})

test('who looks for a person stays among the people when the name is refined', async () => {
  vi.spyOn(TenantConfigurationService, 'getTenantProperties').mockReturnValue({ userDirectoryEnabled: true })
  const found = (...ids: string[]) => {
    const allUsersFromServer = ids.map((id) => ({ user: { id }, smallProfile: { userSortName: id } }) as UserWrapper)
    return { allUsersFromServer, fullCount: ids.length, moreHitsAvailable: false }
  }
  const people = vi.spyOn(UserSearchService, 'serverBasicSearch').mockResolvedValueOnce(found('mara', 'max'))
  const dialog = open()
  await (await search(dialog, 'ma')).answer(messages('m'))
  dialog.selectedContentType = 'users'
  for (const [text, ids, tab] of [
    ['mar', ['mara'], 'users'],
    ['mark', [], 'messages'],
  ] as const) {
    const answer = later<FoundUsers>()
    people.mockReturnValueOnce(answer.promise)
    await (await search(dialog, text)).answer(messages('m'))
    // The messages are there, the people are not. The hits of the text before are already gone,
    // yet the empty tab stays open and shows as loading while its answer can still come.
    expect([dialog.selectedContentType, dialog.isLoading]).toEqual(['users', true])
    answer.resolve(found(...ids))
    await flushPromises()
    // "mar" finds one person and keeps the tab; "mark" finds nobody, so the messages open.
    expect([dialog.selectedContentType, dialog.isLoading]).toEqual([tab, false])
  }
})
