import { appEvents } from '@/shell/events'
import type { Id } from '@/shell/records'
import { t } from '@/shell/languages/texts'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { sameSession } from '@/shell/session/sameSession'
import { UserService } from '@/shell/session/UserService'
import { singleFlight } from '@/shell/singleFlight'
import { createUnwanted } from '@/shell/unwanted'
import { reportFailure } from '@/ui/modal/reportFailure'
import { showToast } from '@/ui/notices/toasts'
import type { ChannelWrapper } from '../ChannelWrapper'
import { articleStore } from './articleStore'
import { articleStream } from './articleStream'
import type { Channel } from './Channel'
import { mergeChannel } from './channelDerivation'
import { channelStore } from './channelStore'
import { ContentDataService } from './ContentDataService'
import { newestPosts } from './newestPosts'

const loads = singleFlight(async (isOver) => {
  const asked = channelStore.order.ask()
  const before = new Set(channelStore.list().map(({ channel }) => channel.id))
  try {
    take(await sameSession(ContentDataService.loadChannels()), asked)
  } catch (error) {
    if (isOver()) throw error
    reportFailure(error, 'ChannelCacheService: Error loading channels')
    channelStore.setMetaData({
      channelsLoadingState: before.size ? 'channels_refreshing_error' : 'channels_loading_error',
    })
    throw error
  }
  channelStore.setMetaData({ channelsLoadingState: 'channels_loaded', userId: UserService.getUserId() ?? undefined })
  const hasNew = channelStore.list().some(({ channel }) => !before.has(channel.id))
  if (hasNew || !channelStore.metaData().alreadyInitializedLatestArticlesOrComments) void newestPosts.refresh()
  appEvents.send('refresh-badges')
})

export const unwantedChannels = createUnwanted()

/** Takes over a list from the server. What has changed since the request left is newer than the answer. */
function take(channels: Channel[], asked: number) {
  if (!Array.isArray(channels)) throw new Error('The answer is no list of channels') // else all of them would be gone
  const ids = new Set(channels.map(({ id }) => id))
  const gone = channelStore
    .list()
    .filter(({ channel }) => !ids.has(channel.id) && channelStore.order.isNews(channel.id, asked))
  for (const { channel, name: groupName } of gone) {
    if (channel.id === channelStore.metaData().activeChannelId && !unwantedChannels.has(channel.id))
      showToast('warning', t('in-app-notification.group_gone', { groupName }))
    removeChannel(channel.id)
  }
  for (const channel of channels) {
    if (!channel.id) zvRemoteLogger.error('ChannelCacheService: Channel without id loaded from server: ', channel)
    else if (channelStore.order.isNews(channel.id, asked)) mergeChannel(channel, asked)
  }
  channelStore.sort()
}

/** Takes a channel off this device, with its posts; whoever is looking at it is led home. */
export function removeChannel(channelId: Id) {
  channelStore.remove(channelId)
  articleStore.removeAllOf(channelId)
  articleStream.forget((article) => article.channelId === channelId)
  appEvents.send('channel:clearcache', { channelId }) // first: an open post may stay on the way home
  if (channelId !== channelStore.metaData().activeChannelId) return
  channelStore.setMetaData({ activeChannelId: undefined })
  appEvents.send('navigate-request:home')
}

/** Loads all channels. Fails when it can't; the loading state tells of it, too. */
async function loadChannels() {
  if (!UserService.signedIn()) return
  channelStore.setMetaData({
    channelsLoadingState: channelStore.list().length ? 'channels_refreshing' : 'channels_loading',
  })
  await loads.joinNext()
}

/** Gives a channel. Fails as the server does when the user has no such channel. */
async function need(channelId: Id) {
  if (!channelStore.find(channelId)) await loadChannels()
  const channel = channelStore.find(channelId)
  if (!channel) throw Object.assign(new Error(`The channel ${channelId} is gone`), { status: 404 })
  return channel
}

/** Whether the user has a right to the channel by what the server says now. */
async function hasStill(right: (wrapper: ChannelWrapper) => boolean, { channel }: ChannelWrapper) {
  await loadChannels()
  const now = channelStore.find(channel.id)
  return now && right(now)
}

export const channelLoading = {
  loadChannels,
  need,
  hasStill,
  /** For callers that don't wait. */
  reload: () => loadChannels().catch(() => undefined),
}
