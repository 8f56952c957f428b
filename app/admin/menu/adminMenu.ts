/*
 * Describes the console's side menu as plain data: five titled groups, each with entries that pair
 * a screen's state with a label and an icon. Labels are text keys and not finished texts, so
 * whoever draws the menu translates them at that moment. Forms, campaigns and surveys share the
 * state `form-templates` and are spread into the content group from one small list, which sets
 * their `type`, label and icon. Groups and entries stand in the order of the arrays.
 */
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
import type { KeyUnder, TextKey } from '@/shell/languages/texts'

/**
 * The state alone does not identify an entry: `form-templates` occurs three times, and just `type`
 * tells those entries apart. Keys for lists or the marking of the current entry need both.
 */
interface AdminEntry {
  /** The name of the state without "app-admin.main.". */
  state: string
  /** For the states that show several kinds of a thing. */
  type?: 'form' | 'campaign' | 'survey'
  /**
   * Checked against the known text keys by the type, so a misspelt key fails to compile.
   */
  label: TextKey
  /**
   * The icons imported from mdi-v7 are strings of SVG path data, not names of icons.
   */
  icon: string
}

/**
 * The `as const` keeps the exact key as the type instead of a plain string, which `TextKey` would
 * not accept: `link('maps')` is typed as a key ending in `.maps`. Titles under `header` and labels
 * under `common` lie outside this prefix and are written in full.
 */
const link = (name: KeyUnder<'app-admin-sidemenu.link.label'>) => `app-admin-sidemenu.link.label.${name}` as const

/** All screens of the console, as its menu shows them. */
export const adminMenu: { title: TextKey; entries: AdminEntry[] }[] = [
  {
    title: link('dashboard'),
    entries: [{ state: 'dashboard', label: link('dashboard'), icon: mdiViewDashboardOutline }],
  },
  {
    title: link('statistics'),
    entries: [
      { state: 'statistics-user', label: link('statistics-user-engagement'), icon: mdiChartLine },
      { state: 'statistics-communication', label: link('statistics-communication'), icon: mdiNewspaperVariantOutline },
      { state: 'statistics-collaboration', label: link('statistics-collaboration'), icon: mdiForumOutline },
    ],
  },
  {
    title: 'app-admin-sidemenu.header.label.content',
    entries: [
      { state: 'channels', label: link('channels'), icon: mdiNewspaperVariantOutline },
      { state: 'managed-groups', label: link('managed_groups'), icon: mdiAccountGroupOutline },
      ...(['form', 'campaign', 'survey'] as const).map((type) => ({
        state: 'form-templates',
        type,
        label: `common.label.${type}s` as const,
        icon: formIcons[type],
      })),
      { state: 'calendar', label: link('calendars'), icon: mdiCalendarMonthOutline },
      { state: 'map', label: link('maps'), icon: mdiMapOutline },
      { state: 'links', label: link('links'), icon: mdiLinkVariant },
      { state: 'document-dispatch', label: 'common.label.document-dispatch', icon: mdiFileMoveOutline },
    ],
  },
  {
    title: link('users'),
    entries: [
      { state: 'user-administration', label: link('user-administration'), icon: mdiAccountOutline },
      { state: 'user-groups', label: link('user-groups'), icon: mdiAccountMultipleOutline },
      { state: 'user-profile-fields', label: link('user-profile-custom-fields'), icon: mdiCardAccountDetailsOutline },
      { state: 'user-import', label: link('user-import'), icon: mdiAccountArrowLeftOutline },
      { state: 'user-export', label: link('user-export'), icon: mdiAccountArrowRightOutline },
      { state: 'active-directory', label: link('active-directory'), icon: mdiMicrosoftWindows },
    ],
  },
  {
    title: 'app-admin-sidemenu.header.label.system',
    entries: [
      { state: 'configuration-design', label: link('app-configuration-design'), icon: mdiPaletteOutline },
      { state: 'configuration-legal', label: link('app-configuration-legal'), icon: mdiScaleBalance },
      { state: 'configuration', label: link('app-configuration'), icon: mdiCogOutline },
    ],
  },
]
