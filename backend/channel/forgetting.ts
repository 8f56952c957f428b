/*
 * Clears up after forgotten users by deleting their unpublished, unscheduled posts in channels
 * where everyone may write, and then those of their uploads to channels that no post there uses.
 */
import { allFiles } from '../document/files'
import { onForgotten } from '../frame/forgotten'
import type { Tenant } from '../frame/tenant'
import { channelsOf } from './channels'
import { dropUnused } from './files'
import { postsOf, type Post } from './posts'
import { deletePost } from './publishing'

/** What somebody has written or uploaded for a post or comment, and nobody else has seen, goes with that person. */
export const forgetUnposted = (tenant: Tenant) =>
  onForgotten(tenant, (gone) => {
    const isPrivate = ({ published, scheduledEnabled, deleted, channelId }: Post) =>
      !published && !scheduledEnabled && !deleted && channelsOf(tenant).get(channelId)?.articleCreateForEveryoneEnabled
    for (const post of postsOf(tenant).values())
      if (gone.has(post.authorUserId) && isPrivate(post)) deletePost(tenant, post)
    const uploads = allFiles(tenant).filter(({ uploadBy, owner }) => gone.has(uploadBy) && owner?.type === 'article')
    // `dropUnused` looks for uses within one channel, so the uploads are handed over channel by
    // channel. A file that stays in somebody else's post or comment there is kept.
    for (const channelId of new Set(uploads.map(({ owner }) => owner!.firstLevelKey))) {
      const ofChannel = uploads.filter(({ owner }) => owner!.firstLevelKey === channelId)
      dropUnused(
        tenant,
        channelId,
        ofChannel.map(({ galleryId }) => galleryId),
      )
    }
  })
