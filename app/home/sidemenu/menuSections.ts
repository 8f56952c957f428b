import { nextTick, shallowRef } from 'vue'
import { zvStorage } from '@/shell/storage/zvStorage'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'

const STORED = 'leftSidemenuShowModules'
const TOP = 'sidemenu_left_top_scroller'

/** As they stand in the menu, with the mark above each that the menu scrolls to. */
const anchors = {
  favorites: 'sidemenu_left_favorites_scroller',
  groups: 'sidemenu_left_groups_scroller',
  rapidGroups: 'sidemenu_left_chats_scroller',
}
export type SectionName = keyof typeof anchors
const order = Object.keys(anchors) as SectionName[]

/** One section at most is open; the next start opens it again. */
const open = shallowRef<SectionName>()

function restore() {
  const stored = (zvStorage.p[STORED] ?? {}) as Partial<Record<SectionName, boolean>>
  const names = order.filter((name) => stored[name])
  open.value = names.length === 1 ? names[0] : undefined
  ZvUpdateService.onSignInAndSignOut('sidemenu-left', undefined, forget, true)
}

function forget() {
  open.value = undefined
  zvStorage.set(STORED, undefined)
}

function setOpen(name?: SectionName) {
  open.value = name
  zvStorage.set(STORED, name ? { [name]: true } : {})
}

const scrollTo = (id: string) => document.getElementById(id)?.scrollIntoView({ behavior: 'smooth', block: 'start' })

/** Opens a section, with the one before it still in sight, or closes it. */
async function toggle(name: SectionName) {
  const opens = open.value !== name
  setOpen(opens ? name : undefined)
  await nextTick()
  const before = order[order.indexOf(name) - 1]
  scrollTo(opens && before ? anchors[before] : TOP)
}

export const menuSections = { restore, toggle, isOpen: (name: SectionName) => open.value === name, anchors, TOP }
