import type { Id } from '@/shell/records'
import type { ChannelWrapper, CommentWrapper } from '../ChannelWrapper'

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
    /** The lines under the channels are up to date. */
    'channels:latest-article-or-comment-loaded': undefined
    /** There were new badges, and the channel's posts are loaded now. */
    'channel:newarticles': { channelWrapper: ChannelWrapper }
  }
}
