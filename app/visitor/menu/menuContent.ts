/*
 * Builds the sections of the visitors' left menu from the public articles, forms, calendars, maps
 * and links. Every call reads the content, the texts and the current route afresh and returns
 * plain objects, so a caller has to call again, for instance in a computed value, to see changes.
 * Most entries lead to a screen with an id in its address; links open through openLink.
 */
import {
  mdiCalendarMonthOutline,
  mdiClipboardTextOutline,
  mdiLinkVariant,
  mdiMapOutline,
  mdiNewspaperVariantOutline,
} from '@quasar/extras/mdi-v7'
import type { LinkWrapper } from '@/link/data/Link'
import { LinkCacheService } from '@/link/data/LinkCacheService'
import { NavigationService } from '@/navigation/NavigationService'
import { formIcons } from '@/notification/formIcons'
import { t } from '@/shell/languages/texts'
import { router } from '@/shell/router'
import type { MenuSectionName } from '@/shell/Subject'
import { ZvOpenUrlService } from '@/ui/open-url/ZvOpenUrlService'
import { publicContent } from '../publicContent'
import { PublicOverviewCacheService } from '../posts/PublicOverviewCacheService'
import { publicChannels } from './publicChannels'

interface Entry {
  id: string
  name: string
  /** That of its section, if it has none of its own. */
  icon?: string
  /** A picture in place of the icon. */
  image?: string
  /**
   * Fixed when the entry is built; it doesn't change on the object when the visitor moves on.
   */
  isOpen: boolean
  open(): unknown
}
export interface Section {
  name: MenuSectionName
  title: string
  icon: string
  entries: Entry[]
}

/** A screen with an id in its address. */
function screen(state: string, param: string, id: string, name: string): Entry {
  const { name: current, params } = router.currentRoute.value
  // Both the state and the id have to match: at public.main.map with mapId 'm1' only the map 'm1'
  // is open, not 'm2', nor a calendar that happens to have the id 'm1'.
  const isOpen = current === `public.main.${state}` && params[param] === id
  // The state and the parameter are the same ones that isOpen compares, so an entry counts as open
  // once its own navigation has arrived.
  return { id, name, isOpen, open: () => NavigationService.toPublicState(`public.main.${state}`, { [param]: id }) }
}

function openLink({ link, linkDisplayUrl }: LinkWrapper) {
  // An embedded link is shown inside the public area and is found there by its id. Any other goes
  // to the in-app browser, which needs the display address instead.
  if (link.embedded) NavigationService.navigateToExternalContentInPublicArea(link.id)
  else void ZvOpenUrlService.openUrlInAppBrowser(linkDisplayUrl)
}

/** What visitors find in the left menu, by its kind; kinds of which there is nothing are left out. Live. */
export function menuSectionsOfVisitors(): Section[] {
  // The order here is the order in the menu. All five sections are built first, and the empty ones
  // drop out at the end.
  const sections: Section[] = [
    {
      name: 'channels',
      title: t('sidemenu.label.channels'),
      icon: mdiNewspaperVariantOutline,
      entries: publicChannels(PublicOverviewCacheService.getPublicArticles()).map(({ id, name }) =>
        screen('overview', 'channelId', id, name),
      ),
    },
    {
      name: 'forms',
      title: t('sidemenu.label.forms'),
      icon: mdiClipboardTextOutline,
      entries: publicContent.forms().map(({ formTemplate, formDisplayName }) => ({
        ...screen('form', 'formTemplateId', formTemplate.id, formDisplayName),
        icon: formIcons[formTemplate.type],
      })),
    },
    {
      name: 'calendars',
      title: t('sidemenu.label.calendars'),
      icon: mdiCalendarMonthOutline,
      entries: publicContent
        .calendars()
        .map(({ calendar, calendarDisplayName }) => screen('calendar', 'calendarId', calendar.id, calendarDisplayName)),
    },
    {
      name: 'maps',
      title: t('sidemenu.label.maps'),
      icon: mdiMapOutline,
      entries: publicContent.maps().map(({ map, mapDisplayName }) => screen('map', 'mapId', map.id, mapDisplayName)),
    },
    {
      name: 'quickLinks',
      title: t('sidemenu.label.quick_links'),
      icon: mdiLinkVariant,
      entries: publicContent.links().map((wrapper) => ({
        id: wrapper.link.id,
        name: wrapper.linkDisplayName,
        image: wrapper.link.imageBase64,
        isOpen: LinkCacheService.getActiveLinkId() === wrapper.link.id,
        // Passes the whole wrapper, since openLink needs the display address as well as the link.
        open: () => openLink(wrapper),
      })),
    },
  ]
  // A length of 0 counts as false, so a section without entries goes, title and all.
  return sections.filter(({ entries }) => entries.length)
}
