import { t, type TextKey } from '@/shell/languages/texts'
import type { Article } from '../data/Channel'

const counted = (count: number, one: TextKey, several: TextKey) =>
  count ? [`${count} ${t(count === 1 ? one : several)}`] : []

export const likesText = ({ userReactionTypesDetails }: Article) =>
  counted(userReactionTypesDetails?.LIKE?.length ?? 0, 'common.label.like', 'common.label.likes')
export const commentsText = ({ countComments }: Article) =>
  counted(countComments, 'channel.label.comment', 'channel.label.comments')

/** "3 Likes" and "1 Comment"; nothing for what nobody has done. */
export const reactionCounts = (article: Article) => [...likesText(article), ...commentsText(article)]
