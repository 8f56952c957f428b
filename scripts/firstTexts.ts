import { readFile } from 'node:fs/promises'
import type { Plugin, Rolldown } from 'vite'
import { screensOfFirstVisit } from './startChunks.ts'

const FIRST_PART = /\/i18n\/first\/(\w+)\.ts$/

/** Where the app's folders name what comes when it is opened: `withTexts` has that wait for all texts. */
const NAMES_WHAT_IS_OPENED = /\/app\/(?!start\/)[^/]+\/(index|dialogs)\.ts$/

/** What looks like the key of a text, or like the beginning of one that is put together. */
const KEY = /['"`]([a-z][\w-]*(?:\.[\w-]+)+)\.?(?=['"`]|\$\{)/gi

/**
 * What visitors can be shown before the rest of the texts has come: in a build `i18n/first` has only those that the code of the
 * first visit names, which is the first script, the first screens, and all that they load by themselves.
 */
export function firstTexts(appFolder: string): Plugin {
  const screens = screensOfFirstVisit.map((path) => `${appFolder}/${path}`)
  const tables = new Map<string, Record<string, string>>()

  function findNamed(modules: Rolldown.PluginContext) {
    const found = new Set<string>()
    const seen = new Set([`${appFolder}/main.ts`, ...screens])
    for (const id of seen) {
      const { code, importedIds, dynamicallyImportedIds } = modules.getModuleInfo(id)!
      if (id.endsWith('.json')) continue
      if (id.startsWith(appFolder)) for (const [, key] of code?.matchAll(KEY) ?? []) found.add(key!)
      for (const imported of importedIds) seen.add(imported)
      if (!NAMES_WHAT_IS_OPENED.test(id)) for (const imported of dynamicallyImportedIds) seen.add(imported)
    }
    return found
  }

  return {
    name: 'first-texts',
    apply: 'build',
    /** What the code names is known when all of it has been read: until then the name of the table stands in its place. */
    async load(id) {
      const name = FIRST_PART.exec(id)?.[1]
      if (!name) return undefined
      tables.set(
        name,
        JSON.parse(await readFile(`${appFolder}/../i18n/json/${name}.json`, 'utf8')) as Record<string, string>,
      )
      return `export default firstTexts("${name}")`
    },
    renderChunk(code) {
      if (!code.includes('firstTexts(')) return undefined
      const named = findNamed(this)
      const isNamed = (key: string) => {
        const parts = key.split('.')
        return parts.some((_, last) => named.has(parts.slice(0, last + 1).join('.')))
      }
      const partOf = (name: string) => Object.entries(tables.get(name)!).filter(([key]) => isNamed(key))
      return code.replace(/\bfirstTexts\(\W(\w+)\W\)/g, (_, name: string) =>
        JSON.stringify(Object.fromEntries(partOf(name))),
      )
    },
    /** `withTexts` has these show at once. */
    transform: (code, id) => (screens.includes(id) ? `${code}\nexport const bringsTexts = true` : undefined),
  }
}
