/*
 * Takes a signed-in user to a channel, and tells anybody else that they aren't signed in.
 */
import { appEvents } from '@/shell/events'
import { UserService } from '@/shell/session/UserService'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import type { Id } from '@/shell/records'
import { goTo } from './goTo'
import { sayNotSignedIn } from './signedOut'

/** The last step of every way to a channel. */
async function toChannel(channelId: Id) {
  if (!UserService.signedIn()) return sayNotSignedIn()
  appEvents.send('close-fullscreen-view')
  await goTo('home.main.content', { channelId })
  // Called without an id, and only after the move has settled, so the mark of a coming switch
  // lasts until then.
  ZvUpdateService.setSwitchingVerySoonToAnotherEntity()
}

export const ChannelNavigationService = { toChannel }
