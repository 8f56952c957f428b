/*
 * Works out who hears of a new post, comment or like, and hands them to raiseBadge in one call.
 * The key picks a first circle from `concerned`, which tellAbout narrows to members who may see
 * the post. The start page takes its dates from latestOf here, too.
 */
import type { Channel } from '@/channel/data/Channel'
import type { Id } from '@/shell/records'
import { isMember, membersOf } from '../frame/membership'
import { isPresent } from '../frame/rights'
import type { Tenant } from '../frame/tenant'
import { listTops, raiseBadge } from '../notification/badges'
import { channelsOfUser } from './channels'
import { latestOf } from './latest'
import { maySee, type Post } from './posts'

/** Whom what happens to a post concerns. */
const concerned = {
  articleNew: (tenant: Tenant, channel: Channel) => membersOf(tenant, channel),
  // addComment adds the writer to the followers only after telling, so a first comment isn't
  // announced to its own writer.
  articleCommentNew: (_tenant: Tenant, _channel: Channel, { followers }: Post) => followers,
  articleReactionNew: (_tenant: Tenant, _channel: Channel, { authorUserId }: Post) => [authorUserId],
}

/** Tells those concerned who still see the post. */
export function tellAbout(tenant: Tenant, channel: Channel, post: Post, key: keyof typeof concerned, id: Id, by: Id) {
  // A hidden writer is passed on as undefined, so raiseBadge can't tell who it was; the filter
  // below has to leave them out itself.
  const isHidden = key === 'articleNew' && !(post.showAuthorEnabled && isPresent(tenant, by))
  const readers = [...concerned[key](tenant, channel, post)].filter((userId) => {
    const user = tenant.users.get(userId)
    return (
      user && isMember(tenant, channel, user) && maySee(tenant, channel, user, post) && !(isHidden && userId === by)
    )
  })
  const parentId = key === 'articleNew' ? undefined : post.id
  raiseBadge(tenant, readers, {
    topType: 'channel',
    topId: channel.id,
    key,
    id,
    parentId,
    by: isHidden ? undefined : by,
    isReminder: key === 'articleReactionNew',
  })
}

/** Puts every channel that a user reads on the start page, by its newest entry. */
export const listChannels = (tenant: Tenant) =>
  listTops(tenant, 'channel', (user) =>
    channelsOfUser(tenant, user).map(({ id, lastModified }) => [id, latestOf(tenant, user, id)?.at ?? lastModified]),
  )
