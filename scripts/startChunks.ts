import type { Rolldown } from 'vite'

/**
 * The screens of each step into the app. What a step needs beyond the first script comes in a few files: one by one, the
 * hundred small pieces that the screens share would wait for each other on a phone's connection.
 */
const STEPS = {
  /** What visitors see first, and the way to sign in from there: one file, whatever of it the later steps need as well. */
  visitor: [
    'visitor/frame/PublicHome.vue',
    'visitor/start/PublicStart.vue',
    'account/switch/Switch.vue',
    'account/switch/SwitchDialog.vue',
    'account/signin/SignIn.vue',
    'calendar/data/calendarCache.ts',
    'form/data/formTemplateUpdates.ts',
    'link/data/LinkCacheService.ts',
    'place/data/mapCache.ts',
  ],
  home: ['home/Home.vue', 'home/dashboard/Dashboard.vue'],
  menu: [
    'home/dashboard/later.ts',
    'home/sidemenu/FavoriteSection.vue',
    'calendar/data/CalendarCacheService.ts',
    'channel/CreatePostButton.vue',
    'channel/data/ChannelCacheService.ts',
    'channel/data/commentSending.ts',
    'channel/data/postSending.ts',
    'channel/menu/ChannelSection.vue',
    'channel/news.ts',
    'chat/composer/lostDrafts.ts',
    'chat/data/MessagesCacheService.ts',
    'chat/menu/GroupSection.vue',
    'chat/menu/ChatSection.vue',
    'dispatch/data/DocumentDispatchCacheService.ts',
    'dispatch/menu/DocumentSection.vue',
    'dispatch/news.ts',
    'document/data/ZvDocumentCacheService.ts',
    'event/data/EventCacheService.ts',
    'event/menu/CalendarSection.vue',
    'event/news.ts',
    'form/data/FormCacheService.ts',
    'form/fill/formPhotos.ts',
    'form/fill/formSending.ts',
    'form/menu/sections.ts',
    'form/news.ts',
    'group/gallery/GalleryCacheService.ts',
    'group/news.ts',
    'link/menu/LinkSection.vue',
    'place/data/MapCacheService.ts',
    'place/menu/MapSection.vue',
  ],
  documents: ['document/list/DocumentList.vue'],
  chat: ['group/Group.vue', 'chat/Messages.vue'],
  /** What people do with records, `whenUsed`. */
  operations: [
    'calendar/data/entryChanges.ts',
    'dispatch/data/dispatchBatches.ts',
    'document/data/documentChanges.ts',
    'form/data/formDialogs.ts',
    'form/data/formSteps.ts',
    'form/data/formTemplateEditing.ts',
    'group/data/groupChanges.ts',
    'group/data/groupOperations.ts',
    'group/members/memberChoice.ts',
    'place/data/locationChanges.ts',
    'user/data/userAdministration.ts',
  ],
}

export const screensOfFirstVisit = STEPS.visitor

interface Modules {
  getModuleInfo(id: string): { importedIds: string[] } | null
}

/** The modules that are loaded with `id`, itself included. */
function withImports(id: string, modules: Modules, found = new Set<string>()) {
  if (found.has(id)) return found
  found.add(id)
  const module = modules.getModuleInfo(id)
  if (!module) throw new Error(`The first screens no longer use ${id}`)
  for (const imported of module.importedIds) withImports(imported, modules, found)
  return found
}

/** Each of the first steps takes along what later ones need as well: they follow it on every way. */
const FIRST_STEPS = ['visitor', 'home', 'menu']

/** A language's own wording comes with its first texts. */
const FIRST_TEXTS = /\/i18n\/(?:first\/(\w+)\.ts|json\/(\w+)_tenant\.json)$/

export function startChunks(appFolder: string): Rolldown.CodeSplittingGroup[] {
  let steps: [name: string, modules: Set<string>][] | undefined
  const stepsOf = (id: string, modules: Modules) => {
    steps ??= Object.entries(STEPS).map(([name, screens]) => {
      const found = new Set<string>()
      for (const screen of screens) withImports(`${appFolder}/${screen}`, modules, found)
      return [name, found]
    })
    const using = steps.filter(([, found]) => found.has(id)).map(([name]) => name)
    const first = FIRST_STEPS.findIndex((name) => using.includes(name))
    return first < 0
      ? { names: using, rank: using.length }
      : { names: [FIRST_STEPS[first]], rank: steps.length - first }
  }
  const ranks = Object.keys(STEPS).map((_, index) => index + 1)
  return [
    { name: 'index', tags: ['$initial'], priority: ranks.length + 1 },
    {
      name(id: string) {
        const [, ofFirst, ofTenant] = FIRST_TEXTS.exec(id) ?? []
        return (ofFirst ?? ofTenant) ? `${ofFirst ?? ofTenant}_first` : null
      },
      priority: ranks.length + 1,
    },
    // Pieces of the same steps lie together, so that no step loads what it doesn't need. A chunk takes along what its pieces
    // import: what most steps share has to be taken first.
    ...ranks.map((priority) => ({
      name(id: string, modules: Modules) {
        const { names, rank } = stepsOf(id, modules)
        return rank === priority ? names.join('-') : null
      },
      priority,
    })),
  ]
}

/** What visitors need before they can sign in, as paths: the screens with their styles, and the texts of each language. */
export function filesOfFirstVisit(bundle: Rolldown.OutputBundle) {
  const filesOf = (name: string) =>
    Object.values(bundle)
      .filter((file) => file.type === 'chunk')
      .filter((chunk) => chunk.name === name)
      .flatMap(({ fileName, viteMetadata }) => [fileName, ...(viteMetadata?.importedCss ?? [])])
  return { screens: filesOf('visitor'), texts: { en: filesOf('en_first'), de: filesOf('de_first') } }
}
