import { nextTick, shallowRef } from 'vue'
import { menuSectionNames, type MenuSectionName } from '@/shell/Subject'
import { zvStorage } from '@/shell/storage/zvStorage'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'

const STORED = 'leftSidemenuShowModules'
export const TOP = 'sidemenu_left_top_scroller'

/** The mark above each section that the menu scrolls to. */
export const anchors: Record<MenuSectionName, string> = {
  favorites: 'sidemenu_left_favorites_scroller',
  channels: 'sidemenu_left_channels_scroller',
  groups: 'sidemenu_left_groups_scroller',
  rapidGroups: 'sidemenu_left_chats_scroller',
  myDocuments: 'sidemenu_left_my_documents_scroller',
  forms: 'sidemenu_left_forms_scroller',
  campaigns: 'sidemenu_left_campaigns_scroller',
  surveys: 'sidemenu_left_surveys_scroller',
  calendars: 'sidemenu_left_calendars_scroller',
  maps: 'sidemenu_left_maps_scroller',
  quickLinks: 'sidemenu_left_quick_links_scroller',
}

declare module '@/shell/events' {
  interface AppEvents {
    /** Everything in the menu shall be up to date. */
    'menu:refresh': undefined
  }
}

/** One section at most is open; the next start opens it again. */
const open = shallowRef<MenuSectionName>()

export function restore() {
  const stored = (zvStorage.p[STORED] ?? {}) as Partial<Record<MenuSectionName, boolean>>
  const names = menuSectionNames.filter((name) => stored[name])
  open.value = names.length === 1 ? names[0] : undefined
  ZvUpdateService.onSignInAndSignOut('sidemenu-left', undefined, forget, true)
}

function forget() {
  open.value = undefined
  zvStorage.set(STORED, undefined)
}

function setOpen(name?: MenuSectionName) {
  open.value = name
  zvStorage.set(STORED, name ? { [name]: true } : {})
}

const scrollTo = (id: string) => document.getElementById(id)?.scrollIntoView({ behavior: 'smooth', block: 'start' })
/** Only those sections stand in the menu whose subject is there. */
const isInMenu = (name: MenuSectionName) => document.getElementById(anchors[name]) !== null

/** Opens a section, with the one before it still in sight, or closes it. */
export async function toggle(name: MenuSectionName) {
  const opens = open.value !== name
  setOpen(opens ? name : undefined)
  await nextTick()
  const before = menuSectionNames.slice(0, menuSectionNames.indexOf(name)).findLast(isInMenu)
  scrollTo(opens && before ? anchors[before] : TOP)
}

export function closeAll() {
  setOpen()
  scrollTo(TOP)
}

export const isOpen = (name: MenuSectionName) => open.value === name
