import { ref, triggerRef } from 'vue'
import { appEvents } from '../events'
import { zvRemoteLogger } from '../remoteLogger'
import { USER_LANGUAGE } from '../storage/keys'
import { localStore, PREFIX } from '../storage/localStore'
import { dayjs } from './dates'
import { loadFirstParts, loadTables, useTables, withTables } from './texts'

/** The language whose tables are in use; none until the first ones have loaded. */
const current = ref<string>()
let newestSwitch = 0
/** That of somebody else, while something is written for them. */
let ofReader: string | undefined

/** What a visitor has chosen on this device. The choice of users is kept with their profile. */
const CHOSEN = 'visitorLanguage'

/** Stands in the storage only for a moment, in which the other windows hear of it. */
const CHOSEN_NOW = 'languageChosenNow'

/** Before an update has moved it, the user's own record lies in local storage, without the language beside it. */
const languageInRecord = () => /"language":("\w+")/.exec(localStore.read('currentUserWrapper') ?? '')?.[1]

/** A signed-in user's is that of the last run: else each start would show another one until the server answers. */
const languageOfUser = () => localStore.read(USER_LANGUAGE) ?? languageInRecord()
/** Of those that the device speaks the first that the app has, too: many whose first is Polish speak German. */
const visitorsLanguage = () =>
  localStore.read(CHOSEN) ??
  [navigator.language, ...navigator.languages].find((name) => /^(de|en)\b/i.test(name)) ??
  'en'
const languageIn = (text: string) => (/^"?de\b/i.test(text) ? 'de' : 'en')
const preferredLanguage = () => languageIn(languageOfUser() ?? visitorsLanguage())

const getLanguage = () => ofReader ?? current.value ?? preferredLanguage()

/** The other language: the second choice for contents that exist in several. */
const getFallbackLanguage = () => (getLanguage() === 'en' ? 'de' : 'en')

/**
 * Switches once the texts are there. Of several switches at a time only the last one counts: the others answer with
 * false.
 */
async function setLanguage(language = getLanguage(), load = loadTables) {
  const mine = ++newestSwitch
  const tables = tablesFor(language)
  await load(tables)
  if (mine !== newestSwitch) return false
  for (const element of [document.documentElement, document.body]) element.lang = language
  document.body.classList.remove('zv-lang-en', 'zv-lang-de')
  document.body.classList.add(`zv-lang-${language}`)
  dayjs.locale(language)
  useTables(tables, language === 'en' ? [] : ['en'])
  current.value = language
  return true
}

/** Without a language, as long as a user has chosen none, that of the browser stays. */
async function setLanguageAndNotify(language = getLanguage()) {
  if (language === current.value) {
    newestSwitch++ // another switch that is still loading is no longer wanted
    return
  }
  if (await setLanguage(language)) appEvents.send('language:changed', language)
}

/** For somebody's choice: the other windows follow. */
async function choose(language: string) {
  await setLanguageAndNotify(language)
  localStore.write(CHOSEN_NOW, JSON.stringify(language))
  localStore.remove(CHOSEN_NOW)
}

async function followOtherWindow({ key, newValue }: StorageEvent) {
  if (key !== PREFIX + CHOSEN_NOW || !newValue) return
  try {
    await setLanguageAndNotify(JSON.parse(newValue) as string)
  } catch (error) {
    zvRemoteLogger.error('ZvLanguageService: Error following another window', error)
  }
}

/** Formal address, for as long as German stays in use: each switch of the language ends it. */
async function activateFormallyLanguage() {
  if (getLanguage() !== 'de') return
  const tables = tablesFor('de', true)
  await loadFirstParts(tables)
  if (current.value === 'de') useTables(tables, ['en'])
}

const tablesFor = (language: string, formally?: boolean) =>
  language === 'de' && formally ? ['de_tenant', 'de_formally', 'de'] : [`${language}_tenant`, language]

/**
 * For what is printed for others: loads the texts of all languages. What it resolves with then writes in the language of a
 * reader, at once: in English, as the app itself, for somebody whose own it doesn't have.
 */
async function loadForReaders(formally?: boolean) {
  await loadTables(['en', 'de'].flatMap((language) => tablesFor(language, formally)))
  return <Written>(language: string | undefined, write: () => Written) => {
    if (!language) return write()
    ofReader = languageIn(language)
    try {
      return withTables(tablesFor(ofReader, formally), write)
    } finally {
      ofReader = undefined
    }
  }
}

/** By how much the device's clock differs from UTC: it changes where phones travel with the app open. */
let offset = new Date().getTimezoneOffset()

/** Dates on screen ask for the language, and so are written anew. */
function followClock() {
  const now = new Date().getTimezoneOffset()
  if (now !== offset) triggerRef(current)
  offset = now
}

/**
 * Start step: the language of the device or browser, for visitors with their first texts only. The app also starts when its
 * texts don't load.
 */
async function start() {
  window.addEventListener('storage', followOtherWindow)
  document.addEventListener('visibilitychange', followClock)
  try {
    await setLanguage(undefined, languageOfUser() ? loadTables : loadFirstParts)
  } catch (error) {
    zvRemoteLogger.error('AppConfig, translationConfig: error: ', error)
  }
}

export const ZvLanguageService = {
  start,
  getLanguage,
  getFallbackLanguage,
  setLanguage,
  setLanguageAndNotify,
  choose,
  /** Once a user has left: the next one can be somebody else, in any of the windows. */
  returnToVisitors: () => choose(languageIn(visitorsLanguage())),
  keepForVisitors: (language: string) => void localStore.write(CHOSEN, JSON.stringify(language)),
  activateFormallyLanguage,
  loadForReaders,
  is24Hour: () => dayjs.Ls[getLanguage()]!.formats.LT === 'HH:mm',
}
