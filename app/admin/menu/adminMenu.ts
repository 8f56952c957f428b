import {
  mdiAccountArrowLeftOutline,
  mdiAccountArrowRightOutline,
  mdiAccountGroupOutline,
  mdiAccountMultipleOutline,
  mdiAccountOutline,
  mdiCalendarMonthOutline,
  mdiCardAccountDetailsOutline,
  mdiChartLine,
  mdiCogOutline,
  mdiFileMoveOutline,
  mdiForumOutline,
  mdiLinkVariant,
  mdiMapOutline,
  mdiMicrosoftWindows,
  mdiNewspaperVariantOutline,
  mdiPaletteOutline,
  mdiScaleBalance,
  mdiViewDashboardOutline,
} from '@quasar/extras/mdi-v7'
import { formIcons } from '@/notification/formIcons'
import type { TextKey } from '@/shell/languages/texts'

interface AdminEntry {
  /** The name of the state without "app-admin.main.". */
  state: string
  /** For the states that show several kinds of a thing. */
  type?: 'form' | 'campaign' | 'survey'
  label: TextKey
  icon: string
}

/** All screens of the console, as its menu shows them. */
export const adminMenu: { title: TextKey; entries: AdminEntry[] }[] = [
  {
    title: 'app-admin-sidemenu.link.label.dashboard',
    entries: [{ state: 'dashboard', label: 'app-admin-sidemenu.link.label.dashboard', icon: mdiViewDashboardOutline }],
  },
  {
    title: 'app-admin-sidemenu.link.label.statistics',
    entries: [
      {
        state: 'statistics-user',
        label: 'app-admin-sidemenu.link.label.statistics-user-engagement',
        icon: mdiChartLine,
      },
      {
        state: 'statistics-communication',
        label: 'app-admin-sidemenu.link.label.statistics-communication',
        icon: mdiNewspaperVariantOutline,
      },
      {
        state: 'statistics-collaboration',
        label: 'app-admin-sidemenu.link.label.statistics-collaboration',
        icon: mdiForumOutline,
      },
    ],
  },
  {
    title: 'app-admin-sidemenu.header.label.content',
    entries: [
      { state: 'channels', label: 'app-admin-sidemenu.link.label.channels', icon: mdiNewspaperVariantOutline },
      {
        state: 'managed-groups',
        label: 'app-admin-sidemenu.link.label.managed_groups',
        icon: mdiAccountGroupOutline,
      },
      ...(['form', 'campaign', 'survey'] as const).map((type) => ({
        state: 'form-templates',
        type,
        label: `common.label.${type}s` as const,
        icon: formIcons[type],
      })),
      {
        state: 'calendar',
        label: 'app-admin-sidemenu.link.label.calendars',
        icon: mdiCalendarMonthOutline,
      },
      { state: 'map', label: 'app-admin-sidemenu.link.label.maps', icon: mdiMapOutline },
      { state: 'links', label: 'app-admin-sidemenu.link.label.links', icon: mdiLinkVariant },
      {
        state: 'document-dispatch',
        label: 'common.label.document-dispatch',
        icon: mdiFileMoveOutline,
      },
    ],
  },
  {
    title: 'app-admin-sidemenu.link.label.users',
    entries: [
      {
        state: 'user-administration',
        label: 'app-admin-sidemenu.link.label.user-administration',
        icon: mdiAccountOutline,
      },
      { state: 'user-groups', label: 'app-admin-sidemenu.link.label.user-groups', icon: mdiAccountMultipleOutline },
      {
        state: 'user-profile-fields',
        label: 'app-admin-sidemenu.link.label.user-profile-custom-fields',
        icon: mdiCardAccountDetailsOutline,
      },
      { state: 'user-import', label: 'app-admin-sidemenu.link.label.user-import', icon: mdiAccountArrowLeftOutline },
      { state: 'user-export', label: 'app-admin-sidemenu.link.label.user-export', icon: mdiAccountArrowRightOutline },
      { state: 'active-directory', label: 'app-admin-sidemenu.link.label.active-directory', icon: mdiMicrosoftWindows },
    ],
  },
  {
    title: 'app-admin-sidemenu.header.label.system',
    entries: [
      {
        state: 'configuration-design',
        label: 'app-admin-sidemenu.link.label.app-configuration-design',
        icon: mdiPaletteOutline,
      },
      {
        state: 'configuration-legal',
        label: 'app-admin-sidemenu.link.label.app-configuration-legal',
        icon: mdiScaleBalance,
      },
      { state: 'configuration', label: 'app-admin-sidemenu.link.label.app-configuration', icon: mdiCogOutline },
    ],
  },
]
