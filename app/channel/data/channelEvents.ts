import type { Id } from '@/shell/records'
import type { ArticleWrapper, ChannelWrapper, CommentWrapper } from '../ChannelWrapper'
import type { UnsentPost } from './unsentPosts'

declare module '@/shell/events' {
  interface AppEvents {
    /** The server has accepted it; who shows posts of several channels loads them anew. */
    'update:article-unpublished': { channelWrapper: ChannelWrapper }
    'update:article-deleted': { channelWrapper: ChannelWrapper }
    'update:article-changed': undefined
    /** The user has written a comment anew, or deleted it. */
    'update:comment-changed': undefined
    /** One that had to wait for its files. */
    'channel:comment-sent': { articleId: Id; comment: CommentWrapper }
    /** The server has all of it. */
    'channel:post-sent': { post: UnsentPost; articleWrapper: ArticleWrapper }
    /** The lines under the channels are up to date. */
    'channels:latest-article-or-comment-loaded': undefined
    /** There were new badges, and the channel's posts are loaded now. */
    'channel:newarticles': { channelWrapper: ChannelWrapper }
  }
}
