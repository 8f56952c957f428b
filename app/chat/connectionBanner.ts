/*
 * Turns the states of the socket and of the loading into the look of one banner.
 */
import type { MessagesLoadingStatus } from './data/CachedMessage'
import type { ConnectionStatus } from './data/MessagesWebsocketService'

/** What the banner says, its colour, and whether it leaves. */
export function connectionBanner(connection?: ConnectionStatus, loading?: MessagesLoadingStatus) {
  // Connected with 'messages_loading_error' isn't live: `shown` becomes 'connecting', while
  // `statusClass` stays 'connected'.
  const isLive = connection === 'connected' && (loading === 'messages_loaded' || loading === 'messages_refreshing')
  return {
    shown: connection === 'connected' && !isLive ? 'connecting' : connection,
    statusClass: connection === 'connected' && loading === 'messages_loading' ? 'connecting' : connection,
    movesUp: isLive,
  }
}
