import { sameSession } from '@/shell/session/sameSession'
import { UserService } from '@/shell/session/UserService'
import { reportFailure } from '@/ui/modal/reportFailure'
import * as articlePages from './articlePages'
import type { Channel } from './Channel'
import { channelCache, channelFailure, ChannelDataService } from './channelCache'
import { ContentDataService } from './ContentDataService'

/** Creates a channel, as the last one, of which the user is an owner, unless they have left it to others. */
export async function createChannel(channel: Channel) {
  const created = await channelCache.write(ChannelDataService.create(channel), 'creating one')
  const me = UserService.getUserId()!
  try {
    if (channel.ownerRestriction.userIds.includes(me))
      await sameSession(ContentDataService.addOwnerToChannel(created.id, me))
  } catch (error) {
    const tell = !created.ownerRestriction.userIds.includes(me) && channelFailure('add_owner_error')
    reportFailure(error, 'ChannelCacheService: Error adding current user as channel owner', { tell })
  }
  const isCreated = ({ id }: Channel) => Number(id === created.id)
  await channelCache
    .loadAll()
    .then((all) => channelCache.reorder(all.toSorted((a, b) => isCreated(a) - isCreated(b))))
    .catch(() => undefined) // it is there all the same
  return created
}

/** Nothing when the user leaves it to somebody else's text. */
export async function updateChannel(edited: Channel, before: Channel) {
  const updated = await channelCache.update(edited, before)
  const wrapper = channelCache.find(edited.id)
  // Its type and rights can be different now, and with them the posts and their order.
  if (updated && wrapper) void articlePages.followChange(wrapper)
  return updated
}
