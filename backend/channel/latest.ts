/*
 * Walks a channel's posts and comments once and keeps one candidate: the latest moment and a
 * function that builds its client record. Callers that need only the date, as the start page does,
 * never pay for the record.
 */
import type { LatestEntry } from '@/channel/data/Channel'
import type { Id, Iso } from '@/shell/records'
import type { User } from '@/user/data/User'
import type { Tenant } from '../frame/tenant'
import { articleFor, commentFor, postsOfChannel, shownComments } from './posts'

/** The newest post or comment among a channel's published posts, and when it came. */
export function latestOf(tenant: Tenant, user: User, channelId: Id) {
  let newest: { at: Iso; entry: () => LatestEntry } | undefined
  const consider = (at: Iso, entry: () => LatestEntry) => {
    // Only a strictly later moment wins, so on a tie the first one met stays.
    if (!newest || at > newest.at) newest = { at, entry }
  }
  for (const post of postsOfChannel(tenant, channelId)) {
    if (!post.published) continue
    consider(post.publishedAt!, () => ({ article: articleFor(tenant, user, post) }))
    for (const comment of shownComments(post).values())
      consider(comment.createdAt, () => ({ comment: commentFor(user, comment) }))
  }
  return newest
}
