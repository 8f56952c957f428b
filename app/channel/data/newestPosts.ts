/*
 * Keeps the line under each channel that tells of its newest post, comment or like. A refresh
 * fetches the newest entries of all channels in one call, turns them into text, writes them into
 * the wrappers of the channel cache and then announces it. Names of authors follow later, one by
 * one, so a line can be on screen before its author is known.
 */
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
import { channelCache } from './channelCache'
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

/**
 * Takes the entry, not its channel: if a refresh has put another entry there meanwhile, a late
 * name can't end up under the wrong line.
 */
async function nameAuthor(entry: NewestEntry, userId: Id) {
  entry.author = await findAuthor(userId)
  channelCache.changed()
}

let areLoaded = false

const loads = singleFlight(async (isOver) => {
  try {
    const { latest } = await sameSession(ContentDataService.listLatestArticleOrCommentForChannels())
    for (const wrapper of channelCache.list()) {
      const newest = latest[wrapper.channel.id]
      const [entry, userId] = newest ? describeNewest(newest) : []
      // Set even when there is nothing new, because `areComplete` looks for the key and not for a
      // value. The entry is reactive so that the author's name, which comes later, still shows.
      wrapper.newestEntry = entry && reactive(entry)
      if (wrapper.newestEntry && userId) void nameAuthor(wrapper.newestEntry, userId)
    }
    channelCache.changed()
    areLoaded = true
    appEvents.send('channels:latest-article-or-comment-loaded')
  } catch (error) {
    if (isOver()) return
    reportFailure(error, 'ChannelCacheService: Error loading the newest posts and comments')
    areLoaded = false
    // Known lines stay: without a connection they are all that there is.
    for (const wrapper of channelCache.list()) wrapper.newestEntry ??= { text: t('common.label.loading_error') }
  }
})

export const newestPosts = {
  /** Loads the line under each channel. Never fails. */
  async refresh() {
    if (UserService.signedIn()) await loads.joinNext()
  },
  /** Whether it has been loaded for all channels. */
  areComplete: () => areLoaded && channelCache.list().every((wrapper) => 'newestEntry' in wrapper),
  // Clears just the mark; the lines in the wrappers stay until the next refresh.
  reset: () => void (areLoaded = false),
}
