import type { Id } from '@/shell/records'

export interface PostInfo {
  name: string
  showAuthor: boolean
}

/**
 * What the notification list asks of the features that its entries tell of. Each puts its part in when it starts; entries
 * of a feature that isn't there are left out, since they could neither be named nor opened.
 */
export const notificationSources: {
  /** The name of an event; nothing when it is gone. */
  eventName?(groupId: Id, eventId: Id): string | undefined
  channels?: {
    /** Nothing when the user no longer has the channel. */
    nameOf(channelId: Id): string | undefined
    /** A post that is held. */
    findPost(postId: Id): PostInfo | undefined
    /** Loads posts in one call. Those that are gone are missing in the answer. */
    loadPosts(postIds: Id[]): Promise<Map<Id, PostInfo>>
  }
  forms?: {
    /** Nothing when there is no such template any more. */
    templateOf(templateId: Id): { name: string; type: 'form' | 'campaign' | 'survey' } | undefined
    showForm(templateId: Id, formId: Id): unknown
  }
} = {}
