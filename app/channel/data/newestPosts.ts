import { reactive } from 'vue'
import { appEvents } from '@/shell/events'
import { t } from '@/shell/languages/texts'
import type { Id } from '@/shell/records'
import { sameSession } from '@/shell/session/sameSession'
import { UserService } from '@/shell/session/UserService'
import { singleFlight } from '@/shell/singleFlight'
import { reportFailure } from '@/ui/modal/reportFailure'
import type { NewestEntry } from '../ChannelWrapper'
import { findAuthor } from './articleStore'
import { articleText, beginningOfText } from './articleTexts'
import type { LatestEntry } from './Channel'
import { channelStore } from './channelStore'
import { ContentDataService } from './ContentDataService'

/** The line under a channel, and who it names. */
export function describeNewest(latest: LatestEntry): [entry: NewestEntry, userId?: Id] {
  if ('article' in latest) {
    const { article } = latest
    const text = articleText(article, 'dashboard.newest_entry.label.post_published')
    return [{ text }, article.showAuthorEnabled ? article.authorUserId : undefined]
  }
  if ('comment' in latest) {
    const { text, authorUserId } = latest.comment
    return [{ text: beginningOfText(text) || t('channel.label.post_reported_new_comment') }, authorUserId] // a picture alone
  }
  return [{ text: t('channel.label.post_reported_new_like'), isLike: true }, latest.reaction.userId]
}

async function nameAuthor(entry: NewestEntry, userId: Id) {
  entry.author = await findAuthor(userId)
  channelStore.changed()
}

const loads = singleFlight(async (isOver) => {
  try {
    const { latest } = await sameSession(ContentDataService.listLatestArticleOrCommentForChannels())
    for (const wrapper of channelStore.list()) {
      const newest = latest[wrapper.channel.id]
      const [entry, userId] = newest ? describeNewest(newest) : []
      wrapper.newestEntry = entry && reactive(entry)
      if (wrapper.newestEntry && userId) void nameAuthor(wrapper.newestEntry, userId)
    }
    channelStore.setMetaData({ alreadyInitializedLatestArticlesOrComments: true })
    appEvents.send('channels:latest-article-or-comment-loaded')
  } catch (error) {
    if (isOver()) return
    reportFailure(error, 'ChannelCacheService: Error loading the newest posts and comments')
    channelStore.setMetaData({ alreadyInitializedLatestArticlesOrComments: false })
    // Known lines stay: without a connection they are all that there is.
    for (const wrapper of channelStore.list()) wrapper.newestEntry ??= { text: t('common.label.loading_error') }
  }
})

/** Loads the line under each channel. Never fails. */
export const newestPosts = {
  refresh: async () => {
    if (UserService.signedIn()) await loads.joinNext()
  },
}
