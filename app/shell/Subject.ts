/** Loads a component on its first visit. */
export type LoadScreen = () => Promise<unknown>

/** The sections of the left menu, from top to bottom. */
export const menuSectionNames = [
  'favorites',
  'channels',
  'groups',
  'rapidGroups',
  'myDocuments',
  'forms',
  'campaigns',
  'surveys',
  'calendars',
  'maps',
  'quickLinks',
] as const
export type MenuSectionName = (typeof menuSectionNames)[number]

interface Startable {
  start(): void
}
export type LoadServices = () => Promise<Startable[]>

/**
 * What a folder brings into the app. It stands in the folder's index.ts and is light: everybody loads it on the way to the
 * sign-in form, so that screens, dialogs and sections are named by `import()`.
 */
export interface Subject {
  /** Screens by their state; `app/routes/states.ts` gives the addresses. */
  screens?: Record<string, LoadScreen>
  /** The operations that the folder adds to `ZvModalService`. */
  dialogs?: object
  menu?: Partial<Record<MenuSectionName, LoadScreen>>
  /** Its favourites as entries for the left menu, by the section that gives them their place among the others. */
  favorites?: Partial<Record<MenuSectionName, LoadScreen>>
  /** Services that the first screens need. */
  services?: Startable[]
  /** Services that only somebody who is signed in needs. They start as the others do, a moment later. */
  servicesWhenSignedIn?: LoadServices
  /** Services that also hold what visitors see. They start with the public area, or else with those of users. */
  servicesOfPublicArea?: LoadServices
  /** Other subjects rely on what this one holds for users: their services of users start after its own. */
  startsFirst?: boolean
}

/** What this app consists of, in the order in which it starts; `app/start/subjects.ts` fills it. */
export const installed: Subject[] = []
