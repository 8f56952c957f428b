/*
 * Describes news about posts for createNews: the texts, names and icon of an entry, what opening
 * it does, and the notice for a channel. Names of posts come from postNames, which is also what
 * load and forget pass on, and names of channels from the channel cache. An entry leads to its
 * post, a notice only to its channel.
 */
import { mdiNewspaperVariantOutline } from '@quasar/extras/mdi-v7'
import { NavigationService } from '@/navigation/NavigationService'
import { NotificationListService } from '@/notification/list/NotificationListService'
import type { ChannelBadgeKey, NotificationHistoryEntry } from '@/shell/Badge'
import { t, type KeyUnder } from '@/shell/languages/texts'
import { createNews } from '@/shell/News'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import { ChannelCacheService } from './data/ChannelCacheService'
import { postIdOf, postNames } from './data/postNames'
import { showArticle } from './showArticle'

/**
 * Keyed by every badge kind, so a further kind doesn't compile without its text.
 */
const notices: Record<ChannelBadgeKey, KeyUnder<'in-app-notification'>> = {
  articleNew: 'new_post_in_channel',
  articleCommentNew: 'new_comment_in_channel',
  articleReactionNew: 'new_like_in_channel',
}

async function openPost(entry: NotificationHistoryEntry) {
  const postId = postIdOf(entry)
  if (!postId) return zvRemoteLogger.error(`NotificationListService: No post in an entry of channel ${entry.topId}`)
  await showArticle(entry.topId, postId, {
    scrolltoLastComment: entry.type === 'articleCommentNew',
    showChannelNameInHeader: true,
  })
  // Runs once showArticle has finished, and only for an entry that was still unseen when it was
  // opened.
  if (!entry.seen) await NotificationListService.refresh()
}

/** What is new about posts. */
export const channelNews = createNews<ChannelBadgeKey>({
  texts: {
    // Gives a text key, not a text: a signed entry yields new_post_published_with_author.
    articleNew: (_entry, isSigned) => `new_post_published_${isSigned ? 'with' : 'without'}_author`,
    articleCommentNew: 'new_post_comment',
    articleReactionNew: 'new_post_like',
  },
  names: (entry) => ({
    articleName: postNames.nameOf(entry),
    channelName: ChannelCacheService.getChannelWrapper(entry.topId)?.name ?? '',
  }),
  icon: () => mdiNewspaperVariantOutline,
  open: openPost,
  isUnsigned: (entry) => entry.type === 'articlePublished' && !postNames.showsAuthor(entry),
  load: postNames.load,
  forget: postNames.forget,
  push: 'channelArticlePushEnabled',
  notice(key, channelId) {
    const channelName = ChannelCacheService.getChannelWrapper(channelId)?.name
    const isOnScreen = ChannelCacheService.getActiveChannelId() === channelId
    // A channel without a name in the cache gets no notice, nor does the one on screen, unless
    // updates are paused.
    if (!channelName || (isOnScreen && !ZvUpdateService.isPaused())) return undefined
    return {
      text: t(`in-app-notification.${notices[key]}`, { channelName }),
      open: () => NavigationService.navigateToChannel(channelId),
    }
  },
})
