/*
 * Gives the counts of likes and comments as lists of one text or none, so that they can be joined
 * without gaps.
 */
import { counted } from '@/shell/languages/counted'
import type { Article } from '../data/Channel'

export function likesText({ userReactionTypesDetails }: Article) {
  // A missing list of likes counts as none, just like an empty one.
  const count = userReactionTypesDetails?.LIKE?.length
  return count ? [counted('common.label.count_likes', count)] : []
}
export const commentsText = ({ countComments: count }: Article) =>
  count ? [counted('channel.label.count_comments', count)] : []

/** "3 likes" and "1 comment"; nothing for what nobody has done. */
export const reactionCounts = (article: Article) => [...likesText(article), ...commentsText(article)]
