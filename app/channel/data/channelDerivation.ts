import { reactive } from 'vue'
import { GroupCacheService } from '@/group/data/GroupCacheService'
import { UserService } from '@/shell/session/UserService'
import { TenantConfigurationService } from '@/tenant/TenantConfigurationService'
import type { ChannelWrapper } from '../ChannelWrapper'
import { createLists } from './articleLists'
import type { Channel } from './Channel'
import { channelTypeOf, colorsOfChannel, nameOf } from './channelRules'
import { channelStore } from './channelStore'

/** Computes what the screens show of a channel from its record, its reader's rights and the organisation's colours. */
function derive({ channel }: Pick<ChannelWrapper, 'channel'>) {
  return {
    channelType: channelTypeOf(channel),
    name: nameOf(channel),
    isCurrentUserChannelOwner: UserService.isChannelOwner(channel.id),
    isCurrentUserChannelAuthor: UserService.isChannelAuthor(channel.id),
    ...colorsOfChannel(channel, TenantConfigurationService.getTenantProperties()),
  }
}

export function createChannelWrapper(channel: Channel): ChannelWrapper {
  GroupCacheService.initRestrictions(channel)
  return reactive({ channel, articlesMetaData: createLists(), ...derive({ channel }) })
}

/** Derives all wrappers anew, after a change of language, colours or rights. */
export function deriveAll() {
  for (const wrapper of channelStore.list()) Object.assign(wrapper, derive(wrapper))
  channelStore.sort()
}

/** Puts a record from the server into the channel's one object. `asked` is given when it was only read. */
export function mergeChannel(channel: Channel, asked?: number): ChannelWrapper {
  if (!channel.id) throw new Error(`ChannelCacheService: Channel without id: ${JSON.stringify(channel)}`)
  channelStore.order.note(channel.id, asked)
  const held = channelStore.find(channel.id)
  if (!held) {
    channelStore.add(createChannelWrapper(channel))
    return channelStore.find(channel.id)!
  }
  GroupCacheService.initRestrictions(channel)
  held.channel = channel
  return Object.assign(held, derive(held))
}
