// @vitest-environment node
import { useBackend } from '@/testing/useBackend'
import { later } from '@/testing/later'
import { flushPromises } from '@vue/test-utils'
import { afterEach, beforeEach, expect, it, onTestFinished, vi, type MockInstance } from 'vitest'
import { addLine, type NewMessage } from '../../../backend/chat/messages'
import { clearAllBadges, newsOf, noteOpened, raiseBadge, raiseGroupBadge } from '../../../backend/notification/badges'
import { ChannelCacheService } from '@/channel/data/ChannelCacheService'
import { channelNews } from '@/channel/news'
import { formTemplates } from '@/form/data/formTemplates'
import { formNews } from '@/form/news'
import { NavigationService } from '@/navigation/NavigationService'
import { InAppNotificationService } from '../InAppNotificationService'
import { appEvents, type AppEvents } from '@/shell/events'
import { router } from '@/shell/router'
import { pageTitle } from '@/shell/pageTitle'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { subjects, userServices } from '@/shell/subjects'
import { UserService } from '@/shell/session/UserService'
import { toasts } from '@/ui/notices/toasts'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import * as groupLoading from '@/group/data/groupLoading'
import type { BadgeChange, BadgedChannel, BadgeKey, GroupBadgeSummary } from '@/shell/Badge'
import { UserNotificationDataService } from '@/user/data/UserNotificationDataService'
import { BadgeCacheService } from './BadgeCacheService'
import { BadgeDataService } from './BadgeDataService'
import * as badgeLoading from './badgeLoading'

const backend = useBackend(() => {
  GroupCacheService.start()
  vi.useFakeTimers()
  BadgeCacheService.start()
  vi.advanceTimersByTime(5000) // notices don't come before
  vi.useRealTimers()
})
let logged: MockInstance
const tenant = () => backend.tenant()
const group = (id: string) => GroupCacheService.getGroupWrapper(id)!
const badges = (id: string) => group(id).badges as GroupBadgeSummary
const onServer = (id: string, key: BadgeKey = 'messageNew') =>
  newsOf(tenant(), 'u4').top('group', id).lists[key]?.values.length ?? 0
const write = (groupId: string, id: string) => raiseGroupBadge(tenant(), groupId, 'messageNew', id, 'u1')
const totals = () => BadgeCacheService.getBadgeTotals()

/** Holds the next answer with badges back. */
const holdNextLoad = () => backend.hold('GET /service/badge/v1/user')

beforeEach(async () => {
  vi.spyOn(router, 'replace').mockResolvedValue(undefined)
  logged = vi.spyOn(zvRemoteLogger, 'error').mockReturnValue()
  await backend.signInHere('tom')
  await vi.waitUntil(() => totals() && group('g1')?.badges)
  await groupLoading.settled()
  await badgeLoading.settled()
})
afterEach(async () => {
  await backend.signOutHere()
  vi.restoreAllMocks()
})

it('shows the numbers of the server after the sign-in, and a message in another chat after the next load', async () => {
  await vi.waitFor(() => expect(totals()?.groupBadgeCount).toBeGreaterThan(0))
  expect(badges('g1')).toMatchObject({ messageSum: onServer('g1'), eventSum: onServer('g1', 'eventNew') })
  expect(badges('r1').sum).toBe(onServer('r1'))
  const before = totals()!
  expect(before.dispatchMappingBadgeCount).toBe(1)
  expect(pageTitle.titleBadgeCount).toBe(before.allBadgeCount)

  const changes: BadgeChange[] = []
  const stop = appEvents.on('badges:groups', (change) => void changes.push(change))
  write('r1', 'new1')
  window.dispatchEvent(new window.Event('blur'))
  window.dispatchEvent(new window.Event('focus'))
  await vi.waitFor(() => expect(pageTitle.titleBadgeCount).toBe(before.allBadgeCount + 1))
  expect(totals()).toMatchObject({ rapidGroupBadgeCount: before.rapidGroupBadgeCount + 1 })
  expect(changes.map(({ topId, rose }) => [topId, rose('messageSum'), rose('memberNewList')])).toEqual([
    ['r1', true, false],
  ])
  stop()
})

it('a message that has waited for a line puts its chat under the time at which it went out', async () => {
  const outdated = await BadgeDataService.loadBadgesForUser()
  const answer = later<typeof outdated>()
  vi.spyOn(BadgeDataService, 'loadBadgesForUser').mockReturnValueOnce(answer.promise)
  const loaded = badgeLoading.load()
  const newSentMessage = addLine(tenant(), 'g1', { userId: 'u4', messageType: 'TEXT', content: 'Late' } as NewMessage)
  appEvents.send('message:new-message-sent', { activeGroupWrapper: group('g1'), newSentMessage })
  const shown = () => Date.parse(group('g1').newestBadgeDate!)
  expect(shown()).toBe(newSentMessage.creationDate)
  answer.resolve(outdated)
  await loaded
  expect(shown()).toBe(newSentMessage.creationDate)
})

it('no longer counts the news of a chat that its user hides', async () => {
  const before = totals()!.allBadgeCount
  write('r3', 'new1')
  await badgeLoading.loadAnew()
  await vi.waitFor(() => expect(pageTitle.titleBadgeCount).toBe(before + 1))
  const nextLoad = await holdNextLoad()
  await GroupCacheService.hideGroup(group('r3'))
  await vi.waitFor(() => expect(pageTitle.titleBadgeCount).toBe(before))
  await nextLoad.release()
})

it('takes what was seen away, here at once and on the server, also what was not loaded yet', async () => {
  BadgeCacheService.resetBadgeMessageNew(group('g1'))
  await vi.waitFor(() => expect(badges('g1').messageSum).toBe(0))
  await vi.waitFor(() => expect(onServer('g1')).toBe(0))
  expect(badges('g1').eventSum).toBeGreaterThan(0)

  const request = vi.spyOn(BadgeDataService, 'reset')
  write('g1', 'read-at-once')
  BadgeCacheService.resetBadgeMessageNew(group('g1'))
  await flushPromises()
  expect(request).not.toHaveBeenCalled()
  BadgeCacheService.resetBadgeMessageNew(group('g1'), true)
  await vi.waitFor(() => expect(onServer('g1')).toBe(0))
  // What comes before the client knows the end of the reset still counts as seen.
  await request.mock.results[0]!.value
  await flushPromises()
  expect(request).toHaveBeenCalledTimes(1) // the first of the two had nothing to tell

  await Promise.all(request.mock.results.map(({ value }) => value as unknown))
  await flushPromises() // the reset is over here, too
  write('g1', 'unseen')
  await badgeLoading.loadAnew()
  const cleared: AppEvents['badges:seen'][] = [] // the device's notifications
  onTestFinished(appEvents.on('badges:seen', (seen) => void cleared.push(seen)))
  window.dispatchEvent(new window.Event('blur'))
  BadgeCacheService.resetBadgeMessageNew(group('g1'), true)
  await flushPromises()
  window.dispatchEvent(new window.Event('focus'))
  expect([badges('g1').messageSum, onServer('g1'), cleared]).toEqual([1, 1, []])
  BadgeCacheService.resetBadgeMessageNew(group('g1'))
  expect(cleared).toEqual([{ kind: 'group-message', id: 'g1' }])
})

it.each([
  ['after', false],
  ['before', true],
])('badges that were seen are no news when an old answer comes %s the end of the reset', async (_when, isEarly) => {
  const news: BadgeChange[] = []
  const stop = appEvents.on('badges:groups', (change) => void news.push(change))
  const { release, asked } = await holdNextLoad()
  const { reset } = BadgeDataService
  const ended = later()
  vi.spyOn(BadgeDataService, 'reset').mockImplementationOnce(async (...target) => {
    write('g1', `read-${isEarly}`)
    const load = badgeLoading.load()
    await asked()
    if (isEarly) {
      await release()
      await load
    }
    return reset(...target).finally(ended.resolve)
  })
  BadgeCacheService.resetBadgeMessageNew(group('g1'), true)
  await vi.waitFor(() => expect(onServer('g1')).toBe(0))
  await ended.promise
  await flushPromises()
  await release()
  await badgeLoading.settled()
  expect(badges('g1').messageSum).toBe(0)
  expect(news.filter(({ rose }) => rose('messageSum'))).toEqual([])
  stop()
})

it('a failed reset keeps the list away until the next load, and the next reset tries again', async () => {
  write('g1', 'm')
  await badgeLoading.loadAnew()
  vi.spyOn(BadgeDataService, 'reset').mockRejectedValueOnce({ status: 500 })
  BadgeCacheService.resetBadgeMessageNew(group('g1'))
  await vi.waitFor(() => expect(logged).toHaveBeenCalledTimes(1))
  expect([badges('g1').messageSum, onServer('g1')]).toEqual([0, 1])
  BadgeCacheService.resetBadgeMessageNew(group('g1'))
  await vi.waitFor(() => expect(onServer('g1')).toBe(0))
})

it('an event that was read without a line counts as seen when there is one, unless more has happened to it', async () => {
  const raise = (key: 'eventNew' | 'eventCanceled', id: string) => raiseGroupBadge(tenant(), 'g1', key, id, 'u1')
  for (const id of ['e2', 'e3']) raise('eventNew', id)
  await badgeLoading.loadAnew()
  vi.spyOn(BadgeDataService, 'reset').mockRejectedValueOnce({ status: 0 }).mockRejectedValueOnce({ status: 0 })
  for (const id of ['e2', 'e3']) BadgeCacheService.resetBadgeGroupEventBadgeForOneEvent('g1', id)
  await vi.waitFor(() => expect(logged).toHaveBeenCalledTimes(2))
  raise('eventCanceled', 'e3')
  const left = () => badges('g1').eventNewList.map(({ id }) => id)
  await badgeLoading.loadAnew()
  await vi.waitFor(() => expect(left()).not.toContain('e2'))
  expect(left()).toContain('e3')
})

it('a personal document that came after the others were read without a line stays new', async () => {
  const reset = vi.spyOn(BadgeDataService, 'reset').mockRejectedValueOnce({ status: 0 })
  BadgeCacheService.resetOtherBadges('dispatch')
  await vi.waitFor(() => expect(logged).toHaveBeenCalled())
  await badgeLoading.loadAnew()
  expect(reset).toHaveBeenCalledOnce()
})

it('tells of a personal document only when one came, not when one was read', async () => {
  const told = vi.fn<() => void>()
  const stop = appEvents.on('badges:new-document-dispatch-entries', told)
  const deliver = (id: string) =>
    raiseBadge(tenant(), ['u4'], { topType: 'dispatch', topId: 'dm1', key: 'dispatchMappingEntryNew', id })
  deliver('de8')
  await badgeLoading.loadAnew()
  expect(told).toHaveBeenCalledTimes(1)
  const read = { type: 'dispatch_mapping', secondLevelKey: 'dm1', thirdLevelKey: 'de8', currentUserRead: true }
  appEvents.send('update:document-updated', read)
  await vi.waitFor(() => expect(BadgeCacheService.getDispatchMappingBadges()).toEqual(['de2']))
  expect(told).toHaveBeenCalledTimes(1)
  stop()
})

it('marks a new group as seen when it opens', async () => {
  noteOpened(tenant(), 'u4', 'g6', false)
  await badgeLoading.loadAnew()
  expect(badges('g6').newGroup).toBe(true)
  await GroupCacheService.setActiveGroup('g6')
  await vi.waitFor(() => expect(newsOf(tenant(), 'u4').top('group', 'g6').groupSeen).toBe(true))
  await vi.waitFor(() => expect(badges('g6').newGroup).toBe(false))
})

it('gives channels their badges once their cache is there', async () => {
  const channels: BadgedChannel[] = [{ channel: { id: 'c1' } }]
  const source = {
    wrappers: () => channels,
    wrappersChanged: () => undefined,
    getBadgeCountSum: () => channels[0]!.badges?.sum ?? 0,
  }
  const services = later()
  userServices.started = services.promise
  write('g1', 'seen-early')
  const { release, asked } = await holdNextLoad()
  const loaded = badgeLoading.loadAnew()
  await asked()
  await release()
  await vi.waitFor(() => expect(badges('g1').messageSum).toBeGreaterThan(0))
  const reset = vi.spyOn(BadgeDataService, 'reset')
  BadgeCacheService.resetBadgeMessageNew(group('g1')) // whoever opens a chat meanwhile has seen it
  await vi.waitFor(() => expect(reset).toHaveResolved())
  await flushPromises()
  subjects.channel = { badges: source, nameOf: () => undefined } as unknown as typeof subjects.channel
  services.resolve()
  await loaded
  expect(badges('g1').messageSum).toBe(0)
  expect(channels[0]!.badges).toMatchObject({ articleSum: 1, articleCommentSum: 1 })
  await vi.waitFor(() => expect(totals()!.channelBadgeCount).toBe(2))

  BadgeCacheService.resetBadgeChannelArticleNewForOneArticle(channels[0], { article: { id: 'c1a26' } })
  await vi.waitFor(() => expect(channels[0]!.badges).toMatchObject({ articleSum: 0, articleCommentSum: 1 }))
})

it('asks only once more for all that comes while the badges are on their way', async () => {
  await badgeLoading.settled()
  const { release, asked } = await holdNextLoad()
  const load = vi.spyOn(BadgeDataService, 'loadBadgesForUser')
  const loaded = badgeLoading.load()
  await asked()
  for (let n = 0; n < 40; n++) BadgeCacheService.increaseBadgeMessage(group('g1'), `burst-${n}`)
  await release()
  await loaded
  expect(load).toHaveBeenCalledTimes(2)
})

it('keeps nothing for the next user, also when an answer comes late', async () => {
  const { release, asked } = await holdNextLoad()
  const late = badgeLoading.load()
  await asked()
  await UserService.signOut()
  appEvents.send('user:signout')
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  await release()
  await late
  await vi.advanceTimersByTimeAsync(700)
  vi.useRealTimers()
  expect([totals(), pageTitle.titleBadgeCount, BadgeCacheService.getDispatchMappingBadges()]).toEqual([
    undefined,
    0,
    [],
  ])
  await expect(BadgeCacheService.getLoadingBadgePromise()).rejects.toThrow('No badges')
  await expect(BadgeDataService.resetAllBadges()).rejects.toBe('user_already_signed_out')
})

it('marks everything as read, and the history tells it', async () => {
  await BadgeCacheService.resetAllBadges()
  await vi.waitFor(() => expect(totals()!.allBadgeCount).toBe(0))
  const { badges: history = [] } = await BadgeCacheService.loadBadgeHistoryForUser()
  expect(history.length).toBeGreaterThan(10)
  expect(history.every(({ seen }) => seen)).toBe(true)
})

it('raises one notice for a group that is not on screen, until its news was seen', async () => {
  const navigate = vi.spyOn(NavigationService, 'navigateToGroup').mockReturnValue(undefined)
  const shown = vi.spyOn(InAppNotificationService, 'showInAppNotification')
  await GroupCacheService.setActiveGroup('g1')
  await badgeLoading.settled()
  write('g1', 'on-screen')
  write('r1', 'elsewhere')
  raiseGroupBadge(tenant(), 'r1', 'memberNew', 'u9', 'u1')
  await badgeLoading.loadAnew()
  expect(shown.mock.calls.map(([text]) => text)).toEqual([`New message in chat ${group('r1').displayName}`])
  shown.mock.calls[0]![1]!()
  expect(navigate).toHaveBeenCalledWith('r1')
  const isShown = () => toasts.some(({ text }) => text === shown.mock.calls[0]![0])
  expect(isShown()).toBe(true)
  BadgeCacheService.resetBadgeMessageNew(group('r1'))
  expect(isShown()).toBe(false)
})

it.each([
  ['eventUpdatedVote', 'e13', 'Event changes in group Volunteers'],
  ['eventVoteReminder', 'e13', 'Event reminder in group Volunteers'],
  ['memberAdminNew', 'u3', 'New admin in group Volunteers'],
  ['galleryDocumentNew', 'file', 'Document to open in group Volunteers'],
] as const)('tells of %s as what it is', async (key, id, text) => {
  const shown = vi.spyOn(InAppNotificationService, 'showInAppNotification').mockReturnValue()
  raiseBadge(tenant(), ['u4'], { topType: 'group', topId: 'g3', key, id })
  await badgeLoading.loadAnew()
  expect(shown.mock.calls.map(([told]) => told)).toEqual([text])
})

it('tells of news in channels that are not on screen and in forms, and leads there', async () => {
  const toChannel = vi.spyOn(NavigationService, 'navigateToChannel').mockReturnValue(undefined)
  const toTemplate = vi.spyOn(NavigationService, 'navigateToFormTemplate').mockReturnValue(undefined)
  const shown = vi.spyOn(InAppNotificationService, 'showInAppNotification').mockReturnValue()
  const holding = (...wrappers: object[]) => ({ wrappers: () => wrappers, wrappersChanged() {}, getBadgeCountSum() {} })
  onTestFinished(() => void Object.assign(subjects, { channel: undefined, form: undefined }))
  Object.assign(subjects, {
    channel: { badges: holding({ channel: { id: 'c1' } }, { channel: { id: 'c2' } }) },
    form: { badges: holding({ formTemplate: { id: 't1' } }) },
  })
  vi.spyOn(ChannelCacheService, 'getChannelWrapper').mockImplementation((id) => ({ name: id }) as never)
  vi.spyOn(ChannelCacheService, 'getActiveChannelId').mockReturnValue('c2')
  vi.spyOn(formTemplates, 'find').mockReturnValue({
    formDisplayName: 'Leave',
    formTemplate: { type: 'form' },
  } as never)
  for (const news of [channelNews, formNews]) news.start()
  await badgeLoading.loadAnew() // what has waited before is no news
  for (const [topType, topId, key] of [
    ['channel', 'c1', 'articleNew'],
    ['channel', 'c1', 'articleCommentNew'],
    ['channel', 'c1', 'articleReactionNew'],
    ['channel', 'c2', 'articleNew'],
    ['form', 't1', 'templateFormAssignment'],
    ['form', 't1', 'templateFormConfirm'],
    ['form', 't1', 'templateFormCancel'],
  ] as const)
    raiseBadge(tenant(), ['u4'], { topType, topId, key, id: key, by: 'u1' })
  await badgeLoading.loadAnew()
  expect(shown.mock.calls.map(([text]) => text)).toEqual([
    'New post in channel c1',
    'New comment in channel c1',
    'New like in channel c1',
    'New form Leave assigned – please process',
    'Form submission Leave marked as completed',
    'Form submission Leave rejected',
  ])
  shown.mock.calls[0]![1]!()
  shown.mock.calls[3]![1]!()
  expect([toChannel.mock.calls, toTemplate.mock.calls]).toEqual([[['c1']], [['t1']]])
  const withdraw = vi.spyOn(InAppNotificationService, 'withdraw')
  clearAllBadges(tenant(), 'u4') // on another device
  await badgeLoading.loadAnew()
  expect(withdraw.mock.calls.flat()).toEqual(expect.arrayContaining(['c1', 't1']))
})

it('whoever wants no push notifications of a group or of channels gets no notice of the browser either', async () => {
  const told = vi.spyOn(InAppNotificationService, 'sendWebappNotification').mockResolvedValue()
  vi.spyOn(ChannelCacheService, 'getChannelWrapper').mockReturnValue({ name: 'News' } as never)
  vi.spyOn(ChannelCacheService, 'getActiveChannelId').mockReturnValue(undefined)
  channelNews.start()
  await UserNotificationDataService.setForGroup('r1', 'push', false)
  for (const id of ['r1', 'g3']) write(id, 'new')
  await badgeLoading.loadAnew()
  const tellOfPost = () => appEvents.send('badges:news', { topId: 'c1', keys: ['articleNew'], sum: 1 })
  const areMuted = () =>
    Promise.all(told.mock.calls.splice(0).map(async ([, , place]) => [place!.about, await place!.isMuted()]))
  tellOfPost()
  expect(Object.fromEntries(await areMuted())).toEqual({ r1: true, g3: false, c1: false })
  await UserNotificationDataService.set('channelArticlePushEnabled', false)
  tellOfPost()
  expect(await areMuted()).toEqual([['c1', true]])
})

it('tells whoever looks at another window of a message in the open chat, and counts it at once', async () => {
  const shown = vi.spyOn(InAppNotificationService, 'showInAppNotification').mockReturnValue()
  await BadgeCacheService.resetAllBadges()
  await GroupCacheService.setActiveGroup('g1')
  await badgeLoading.settled()
  window.dispatchEvent(new window.Event('blur'))
  BadgeCacheService.increaseBadgeMessage(group('g1'), 'in the background')
  window.dispatchEvent(new window.Event('focus'))
  expect(badges('g1').messageSum).toBe(1)
  expect(shown.mock.calls.map(([text]) => text)).toEqual(['New message in group Project Harbour'])
})

it('tells of a group that the user was added to, not of those that come with the sign-in', async () => {
  const shown = vi.spyOn(InAppNotificationService, 'showInAppNotification').mockReturnValue()
  const add = (id: string, name: string) => {
    tenant().groups.set(id, { ...tenant().groups.get('g1')!, id, name })
    noteOpened(tenant(), 'u4', id, false)
  }
  const texts = () => shown.mock.calls.map(([text]) => text)
  add('added', 'Added')
  await badgeLoading.loadAnew()
  await vi.waitFor(() => expect(texts()).toEqual(['New group Added']))
  add('listed', 'Listed')
  await groupLoading.loadGroupList() // before its badges
  await vi.waitFor(() => expect(texts()).toEqual(['New group Added', 'New group Listed']))

  await backend.signOutHere()
  await backend.signInHere('tom')
  await vi.waitUntil(() => group('added')?.badges)
  expect(shown).toHaveBeenCalledTimes(2)
})

it('finds a group each time that it is given back, also when nothing has happened in it', async () => {
  const { readerRestriction } = tenant().groups.get('g4')!
  const { userGroupIds } = readerRestriction
  for (const isMember of [false, true, false, true]) {
    readerRestriction.userGroupIds = isMember ? userGroupIds : []
    await badgeLoading.loadAnew()
    await vi.waitFor(() => expect(Boolean(group('g4'))).toBe(isMember))
    await groupLoading.settled()
    await badgeLoading.settled()
  }
})

it('lets go of a group that the user has lost while its chat was closed, and of the news from there', async () => {
  write('g1', 'unread')
  await badgeLoading.loadAnew()
  const lost = badges('g1').sum
  expect(lost).toBeGreaterThan(0)
  await vi.waitFor(() =>
    expect(totals()!.groupBadgeCount).toBe(GroupCacheService.getBadgeCountSum().newBadgeCountGroups),
  )
  const before = totals()!.groupBadgeCount
  const { readerRestriction } = tenant().groups.get('g1')!
  readerRestriction.userIds = readerRestriction.userIds.filter((id) => id !== 'u4')
  await badgeLoading.loadAnew()
  await vi.waitFor(() => expect(group('g1')).toBeUndefined())
  await vi.waitFor(() => expect(totals()!.groupBadgeCount).toBe(before - lost))
  const { badges: history } = await BadgeCacheService.loadBadgeHistoryForUser()
  expect(history!.map(({ topId }) => topId)).not.toContain('g1')
  expect(history).not.toEqual([])
})
