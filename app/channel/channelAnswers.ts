/*
 * Fills the channel part of `subjects` with answers from the channel cache, so that other areas
 * can ask about channels without importing them; `start` has to run before anyone asks.
 */
import { subjects } from '@/shell/subjects'
import { ChannelCacheService } from './data/ChannelCacheService'
import { showArticle } from './showArticle'

/**
 * Taken off the service and called without it, so these two must not rely on `this`.
 */
const { getCachedChannels, getChannelWrapper } = ChannelCacheService

/** What others ask of the channels. */
export const channelAnswers = {
  start() {
    // Sets the whole object at once, so a second start replaces the answers and adds nothing
    // twice.
    subjects.channel = {
      setActive: ChannelCacheService.setActiveChannel,
      find: getChannelWrapper,
      // An unknown channel, one without badges and one with a sum of 0 all count as read.
      isUnread: (channelId) => Boolean(getChannelWrapper(channelId)?.badges?.sum),
      // Undefined both for an unknown channel and for one without a name.
      nameOf: (channelId) => getChannelWrapper(channelId)?.name,
      showArticle: (channelId, articleId, scrolltoLastComment) =>
        showArticle(channelId, articleId, {
          scrolltoLastComment,
          showChannelNameInHeader: true,
        }),
      badges: {
        wrappers: getCachedChannels,
        wrappersChanged: ChannelCacheService.wrappersChanged,
        getBadgeCountSum: ChannelCacheService.getBadgeCountSum,
      },
    }
  },
}
