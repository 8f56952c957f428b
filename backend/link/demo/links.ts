/*
 * Puts five sample links into a tenant's link records. The entries name just what sets them apart,
 * and the loop at the end lays them over shared defaults. Ids and positions follow from the place
 * in the list, so moving an entry changes both.
 */
import { mdiFilePdfBox, mdiLifebuoy, mdiSilverwareForkKnife, mdiThumbUp, mdiTrain } from '@quasar/extras/mdi-v7'
import type { QuickLink } from '@/link/data/Link'
import { both, people } from '../../frame/people'
import type { Tenant } from '../../frame/tenant'
import { linksOf } from '../linkService'

/** A white drawing on a coloured tile. */
const icon = (drawing: string, color: string) =>
  `data:image/svg+xml,${encodeURIComponent(
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="-6 -6 36 36"><rect x="-6" y="-6" width="36" height="36" fill="${color}"/><path fill="#fff" d="${drawing}"/></svg>`,
  )}`

/**
 * Writes past the checks in linkService's read(), so entries must already have the stored form:
 * own pages without the server's name, and images that begin with "data:image/", as icon() makes
 * them.
 */
export function addLinks(tenant: Tenant) {
  const links: (Partial<QuickLink> & Pick<QuickLink, 'names' | 'urls' | 'imageBase64'>)[] = [
    {
      names: both('Hilfe zur App', 'Help with the app'),
      urls: both('/pages/tellimora/help', '/pages/tellimora/help'),
      imageBase64: icon(mdiLifebuoy, '#0b7a75'),
      embedded: true,
      activeInPublicArea: true,
    },
    {
      names: both('Wegweiser im Hafen (PDF)', 'Guide to the port (PDF)'),
      urls: both('/pages/tellimora/hafen.pdf', '/pages/tellimora/port.pdf'),
      imageBase64: icon(mdiFilePdfBox, '#a02323'),
    },
    {
      names: both('Wir in den sozialen Medien', 'Our social page'),
      urls: both('https://www.facebook.com/tellimora.demo', 'https://www.facebook.com/tellimora.demo'),
      imageBase64: icon(mdiThumbUp, '#3b5998'),
      embedded: true,
    },
    {
      names: both('Fahrplan', 'Timetable'),
      urls: both('/pages/tellimora/timetable', '/pages/tellimora/timetable'),
      imageBase64: icon(mdiTrain, '#4b4fa8'),
      webOnly: true,
      activeInPublicArea: true,
    },
    {
      names: both('Speiseplan', 'Menu of the day'),
      urls: both('/pages/tellimora/canteen', '/pages/tellimora/canteen'),
      imageBase64: icon(mdiSilverwareForkKnife, '#b4481e'),
      readerRestriction: people('u4'),
    },
  ]
  // The entry is spread last so that its own values win: the fifth becomes l5 at position 5 with
  // people('u4') in place of people('ug4'), while the others keep the default restriction.
  links.forEach((link, index) =>
    linksOf(tenant).set(`l${index + 1}`, {
      id: `l${index + 1}`,
      position: index + 1,
      embedded: false,
      activeInInternalArea: true,
      activeInPublicArea: false,
      favorite: false,
      readerRestriction: people('ug4'),
      ...link,
    }),
  )
}
