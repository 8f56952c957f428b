/*
 * Switches a channel's favourite mark on the server and on screen, where both ways of showing it
 * end in one function that changes the channel's record in place.
 */
import type { Id } from '@/shell/records'
import { createSavedMarks } from '@/shell/savedMarks'
import { reportFailure } from '@/ui/modal/reportFailure'
import type { ChannelWrapper } from '../ChannelWrapper'
import { mergeChannel } from './channelDerivation'
import { channelStore } from './channelStore'
import { ContentDataService } from './ContentDataService'

const favorites = createSavedMarks({
  name: 'channel',
  send: (favorite: boolean, id: Id) => ContentDataService.markChannelAsFavorite(id, favorite),
  take: (channel) => mergeChannel(channel),
  show(favorite, id) {
    const held = channelStore.find(id)
    // A channel that is no longer held is passed over.
    if (held) showFavorite(held, favorite)
  },
})

function showFavorite({ channel }: ChannelWrapper, favorite: boolean) {
  // Without this note, a channel list requested earlier could still be merged and bring the former
  // mark back.
  channelStore.order.note(channel.id)
  channel.favorite = favorite
  channelStore.changed()
}

/** Makes a channel a favourite, or takes it off. The screens show it at once; it goes back when the server refuses. */
async function markChannelAsFavorite(wrapper: ChannelWrapper) {
  const { id, favorite: isOn } = wrapper.channel
  try {
    await favorites.toggle(id, isOn, (favorite) => showFavorite(wrapper, favorite))
  } catch (error) {
    // The failure ends here, so callers can't tell from the promise that the mark was refused.
    reportFailure(error, 'ChannelCacheService: Error marking channel as favorite', { tell: true })
  }
}

export const channelFavorites = { start: favorites.start, markChannelAsFavorite }
