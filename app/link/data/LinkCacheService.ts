import { ref } from 'vue'
import { caches } from '@/shell/caches'
import { orderOf } from '@/shell/orderOf'
import type { Id } from '@/shell/records'
import { subjects } from '@/shell/subjects'
import { nameOf } from '@/user/custom-fields/customFields'
import { recordCache } from '@/content/recordCache'
import { recordCalls } from '@/content/recordCalls'
import { shortName } from '@/ui/utilities/shortened'
import type { LinkWrapper, NewQuickLink, QuickLink } from './Link'

const LinkDataService = recordCalls<QuickLink>('link')

const wrapLink = (link: QuickLink): LinkWrapper => ({
  link,
  linkDisplayName: shortName(nameOf(link.names)),
  linkDisplayUrl: nameOf(link.urls),
})

/** The link that the app shows inside of itself. */
const activeLinkId = ref<Id>()
const setActiveLinkId = (id?: Id) => void (activeLinkId.value = id)

const cache = recordCache<QuickLink, LinkWrapper>({
  name: 'links',
  key: 'linkMetaData',
  calls: LinkDataService,
  wrap: wrapLink,
  recordOf: ({ link }) => link,
  displayNameOf: ({ linkDisplayName }) => linkDisplayName,
  isOpen: (id) => activeLinkId.value === id,
})

/** Compares two links by their positions; those without one stand last. */
const inOrder = (a: QuickLink, b: QuickLink) => (a.position ?? Infinity) - (b.position ?? Infinity) || 0

/** Gives the links the order of the list. */
function reorderLinks(links: QuickLink[]) {
  links.forEach((link, index) => (link.position = index + 1))
  return cache.write(LinkDataService.reorder({ linkOrders: orderOf('linkId', links) }), 'reordering them')
}

const loadLinksForAdminRealm = async (tell = false) => (await cache.loadAll(tell)).toSorted(inOrder)

/** Creates a link, as the last one. */
async function createLink(link: NewQuickLink) {
  const others = await loadLinksForAdminRealm(true)
  return cache.create({ ...link, position: others.length + 1 })
}

async function deleteLink({ id }: Pick<QuickLink, 'id'>) {
  await cache.remove(id)
  // It is deleted all the same, also when the others can't be numbered anew.
  await loadLinksForAdminRealm()
    .then(reorderLinks)
    .catch(() => undefined)
}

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
  getCachedLinks: () => cache.list().toSorted((a, b) => inOrder(a.link, b.link)),
  getCachedLink: cache.find,
  getActiveLinkId: () => activeLinkId.value,
  setActiveLinkId,
  /** For `listState`. */
  getLinksLoadingState: cache.loadingState,
  /** Visitors get those of the public area. */
  refreshLinks: cache.refresh,
  markLinkAsFavorite: cache.markAsFavorite,

  /* For administrators: */
  createLink,
  updateLink: cache.update,
  deleteLink,
  reorderLinks,
  loadLinksForAdminRealm,
  initLinkForAppAdminRealm: wrapLink,
}
