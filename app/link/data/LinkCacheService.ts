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

/** The link that the app shows inside of itself. */
const activeLinkId = ref<Id>()
const setActiveLinkId = (id?: Id) => void (activeLinkId.value = id)

const cache = orderedCache<QuickLink, LinkWrapper>({
  name: 'links',
  key: 'linkMetaData',
  calls: LinkDataService,
  wrap: (link) => ({
    link,
    linkDisplayName: shortName(nameOf(link.names)),
    linkDisplayUrl: nameOf(link.urls),
  }),
  recordOf: ({ link }) => link,
  displayNameOf: ({ linkDisplayName }) => linkDisplayName,
  isOpen: (id) => activeLinkId.value === id,
  sendOrder: (links) => LinkDataService.reorder({ linkOrders: orderOf('linkId', links) }),
})

/**
 * The organisation's quick links, by their positions; visitors have those of the public area. What changes something tells the
 * user when it fails, and fails then.
 */
export const LinkCacheService = {
  ...cache,
  start() {
    cache.start()
    caches.LinkCacheService = { clearCache: cache.clearCache }
    subjects.link = { setActive: setActiveLinkId }
  },
  getActiveLinkId: () => activeLinkId.value,
  setActiveLinkId,
}
