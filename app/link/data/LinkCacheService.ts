import { ref } from 'vue'
import { caches } from '@/shell/caches'
import { orderOf } from '@/shell/orderOf'
import type { Id } from '@/shell/records'
import { subjects } from '@/shell/subjects'
import { nameOf } from '@/user/custom-fields/customFields'
import { orderedCache } from '@/content/orderedCache'
import { recordCalls } from '@/content/recordCalls'
import { shortName } from '@/ui/utilities/shortened'
import type { LinkWrapper, QuickLink } from './Link'

const LinkDataService = recordCalls<QuickLink>('link')

const wrapLink = (link: QuickLink): LinkWrapper => ({
  link,
  linkDisplayName: shortName(nameOf(link.names)),
  linkDisplayUrl: nameOf(link.urls),
})

/** The link that the app shows inside of itself. */
const activeLinkId = ref<Id>()
const setActiveLinkId = (id?: Id) => void (activeLinkId.value = id)

const cache = orderedCache<QuickLink, LinkWrapper>({
  name: 'links',
  key: 'linkMetaData',
  calls: LinkDataService,
  wrap: wrapLink,
  recordOf: ({ link }) => link,
  displayNameOf: ({ linkDisplayName }) => linkDisplayName,
  isOpen: (id) => activeLinkId.value === id,
  sendOrder: (links) => LinkDataService.reorder({ linkOrders: orderOf('linkId', links) }),
})

/**
 * The organisation's quick links. Everything that begins with "get" is live: templates and computed values follow it. What
 * changes something tells the user when it fails, and fails then.
 */
export const LinkCacheService = {
  start() {
    cache.start()
    caches.LinkCacheService = { clearCache: cache.clearCache }
    subjects.link = { setActive: setActiveLinkId }
  },
  clearCache: cache.clearCache,

  /** By their positions. */
  getCachedLinks: cache.list,
  getCachedLink: cache.find,
  getActiveLinkId: () => activeLinkId.value,
  setActiveLinkId,
  /** For `listState`. */
  getLinksLoadingState: cache.loadingState,
  /** Visitors get those of the public area. */
  refreshLinks: cache.refresh,
  markLinkAsFavorite: cache.markAsFavorite,

  /* For administrators: */
  createLink: cache.create,
  updateLink: cache.update,
  deleteLink: cache.remove,
  reorderLinks: cache.reorder,
  loadLinksForAdminRealm: cache.loadAll,
  initLinkForAppAdminRealm: wrapLink,
}
