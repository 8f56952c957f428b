import { ref } from 'vue'
import { orderedCache } from '@/content/orderedCache'
import { recordCalls } from '@/content/recordCalls'
import { appEvents } from '@/shell/events'
import { noticeKeys } from '@/shell/languages/popupTexts'
import type { PopupUnder } from '@/shell/languages/texts'
import { orderOf } from '@/shell/orderOf'
import type { Id } from '@/shell/records'
import { UserService } from '@/shell/session/UserService'
import { isListOf } from '@/shell/storage/storedState'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import { isWholePost, type ArticlesMetaData, type ChannelWrapper } from '../ChannelWrapper'
import type { Channel } from './Channel'
import { channelTypeOf, colorsOfChannel, nameOf } from './channelRules'
import { ContentDataService } from './ContentDataService'

/** So many posts are stored: enough for the first screen after a restart. */
export const STORED = 5

/**
 * The posts of a channel. Only the first ones are written to the storage: whoever scrolls through thousands would have all
 * of them written with each change.
 */
export function createLists(lists: ArticlesMetaData = {}): ArticlesMetaData {
  const toJSON = (): ArticlesMetaData => {
    const { articleWrappers: all, moreArticlesAvailable } = lists
    const more = moreArticlesAvailable || (all?.length ?? 0) > STORED
    return { ...lists, articleWrappers: all?.slice(0, STORED), moreArticlesAvailable: more }
  }
  return Object.defineProperty(lists, 'toJSON', { value: toJSON })
}

/** A channel with what the screens show of it, by its reader's rights and the organisation's colours. */
export const wrapChannel = (channel: Channel, held?: ChannelWrapper): ChannelWrapper => ({
  channel,
  articlesMetaData: held?.articlesMetaData ?? createLists(),
  channelType: channelTypeOf(channel),
  name: nameOf(channel),
  isCurrentUserChannelOwner: UserService.isChannelOwner(channel.id),
  isCurrentUserChannelAuthor: UserService.isChannelAuthor(channel.id),
  ...colorsOfChannel(channel, TenantConfigurationService.getTenantProperties()),
})

export const ChannelDataService = {
  ...recordCalls<Channel>('channel'),
  load: () => ContentDataService.loadChannels(),
  loadPublic: async () => [],
}

/** What people read when something has failed, as `reportFailure` wants it. */
export const channelFailure = (name: PopupUnder<'createoreditchannel.notification'>) =>
  noticeKeys('createoreditchannel.notification', name)

/** The channel on screen. */
export const activeChannelId = ref<Id>()

export const channelCache = orderedCache<Channel, ChannelWrapper>({
  name: 'channels',
  key: 'contentMetaData',
  calls: ChannelDataService,
  wrap: wrapChannel,
  recordOf: ({ channel }) => channel,
  isWhole({ channel, articlesMetaData: { articleWrappers = [], articleWrappersDraft = [] } }) {
    return channel.id && isListOf(articleWrappers, isWholePost) && isListOf(articleWrappersDraft, isWholePost)
  },
  displayNameOf: ({ name = '' }) => name,
  isOpen: (id) => activeChannelId.value === id,
  letGo(channelId) {
    appEvents.send('channel:clearcache', { channelId }) // first: an open post may stay on the way home
    if (activeChannelId.value === channelId) activeChannelId.value = undefined
  },
  firstRefresh: 15_000,
  isOwner: UserService.isChannelOwner,
  failures: {
    'creating one': channelFailure('create_channel_error'),
    'changing one': channelFailure('update_channel_error'),
    'deleting one': channelFailure('delete_channel_error'),
  },
  sendOrder: (channels) => ChannelDataService.reorder({ channelOrders: orderOf('channelId', channels) }),
})

/** Gives a channel, loaded with all others when it isn't held; nothing when the user has no such channel. */
export const findOrLoadChannel = async (id: Id) =>
  channelCache.find(id) ?? (await channelCache.refresh(), channelCache.find(id))

/** The same for whoever can't go on without: fails as the server does when the user has no such channel. */
export async function needChannel(id: Id) {
  const channel = await findOrLoadChannel(id)
  if (!channel) throw Object.assign(new Error(`The channel ${id} is gone`), { status: 404 })
  return channel
}

/** Whether the user has a right to the channel by what the server says now. */
export async function hasStill(right: (wrapper: ChannelWrapper) => boolean, { channel }: ChannelWrapper) {
  await channelCache.refresh()
  const now = channelCache.find(channel.id)
  return now && right(now)
}
