import type { ChannelWrapper } from '../ChannelWrapper'

declare module '@/shell/events' {
  interface AppEvents {
    /** The server has accepted it; who shows posts of several channels loads them anew. */
    'update:article-unpublished': { channelWrapper: ChannelWrapper }
    'update:article-deleted': { channelWrapper: ChannelWrapper }
    'update:article-changed': undefined
    /** The user has written a comment anew, or deleted it. */
    'update:comment-changed': undefined
    /** The lines under the channels are up to date. */
    'channels:latest-article-or-comment-loaded': undefined
    /** There were new badges, and the channel's posts are loaded now. */
    'channel:newarticles': { channelWrapper: ChannelWrapper }
  }
}
