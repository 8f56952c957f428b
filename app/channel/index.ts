/*
 * Tells the shell what channels contribute: screens by route name, dialogs, a menu section,
 * favorites and the services of a signed-in user. Screens and menu parts are functions that import
 * their component when called.
 */
import type { Subject } from '@/shell/Subject'
import { isInUse } from '@/tenant/inUse'
import { dialogs } from './dialogs'

export const channel: Subject = {
  screens: {
    'app-admin.main.channels': () => import('./admin/ChannelsAdmin.vue'),
    'home.main.content': () => import('./feed/Channel.vue'),
    'home.main.my-articles': () => import('./my-news/MyNews.vue'),
    content_clean: () => import('./feed/ChannelClean.vue'),
  },
  dialogs,
  menu: { channels: () => import('./menu/ChannelSection.vue') },
  favorites: { channels: () => import('./menu/ChannelList.vue') },
  async servicesWhenSignedIn() {
    // Returning before the imports keeps these four modules from being loaded here where channels
    // aren't in use.
    if (!isInUse('channels')) return []
    const [{ ChannelCacheService }, { commentSending }, { postSending }, { channelNews }] = await Promise.all([
      import('./data/ChannelCacheService'),
      import('./data/commentSending'),
      import('./data/postSending'),
      import('./news'),
    ])
    return [ChannelCacheService, commentSending, postSending, channelNews]
  },
}
