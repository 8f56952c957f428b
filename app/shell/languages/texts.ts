import { shallowRef, triggerRef } from 'vue'
import { forgetLostFiles } from '../lostFiles'
import { zvRemoteLogger } from '../remoteLogger'
import { isolated } from './isolated'
import type english from '../../../i18n/json/en.json'

/** The key of a text. */
export type TextKey = keyof typeof english
type After<Beginning extends string, Key> = Key extends `${Beginning}.${infer Rest}` ? Rest : never
/** What follows `beginning.` in the keys of texts. The condition keeps a beginning that isn't known yet from being looked up. */
export type KeyUnder<Beginning extends string> = Beginning extends unknown ? After<Beginning, TextKey> : never
/** The name of a popup, or of a notice, which has both `beginning.title.name` and `beginning.body.name`. */
export type PopupUnder<Beginning extends string> = Extract<
  KeyUnder<`${Beginning}.title`>,
  KeyUnder<`${Beginning}.body`>
>

const files = import.meta.glob<Record<string, string>>('../../../i18n/json/*.json', { import: 'default' })
/** Of the large tables, what visitors see first. */
const firstParts = import.meta.glob<Record<string, string>>('../../../i18n/first/*.ts', { import: 'default' })
const loaded = new Map<string, Record<string, string>>()
const loading = new Map<string, Promise<void>>()
/** Those that have loaded whole. */
const complete = new Set<string>()

/** The tables in which a text is looked up, the first that has it wins. */
const chain = shallowRef<string[]>([])
/** Those of them that are there for every screen. */
let needed: string[] = []
/** Those in place of them, while something is written for somebody else. */
let chainOfReader: string[] | undefined
/** Some screen shows a key, for want of its text. */
let isMissing = false

const read = (file: () => Promise<Record<string, string>>) => file().catch(() => forgetLostFiles().then(file))

async function load(table: string) {
  const file = files[`../../../i18n/json/${table}.json`]
  if (!file) throw new Error(`There is no table "${table}"`)
  loaded.set(table, await read(file))
  complete.add(table)
  if (isMissing) triggerRef(chain)
  isMissing = false
}

/** Loads a table once; one that didn't arrive is asked for again at the next call. */
function loadTable(table: string) {
  const running = loading.get(table) ?? load(table)
  loading.set(table, running)
  running.catch(() => loading.delete(table))
  return running
}

export const loadTables = (tables: string[]) => Promise.all(tables.map(loadTable))

async function loadFirstPart(table: string) {
  const file = firstParts[`../../../i18n/first/${table}.ts`]
  if (loaded.has(table)) return
  if (!file) return loadTable(table)
  const part = await read(file)
  if (!loaded.has(table)) loaded.set(table, part)
}

/** Enough for what visitors see first. `loadTexts` brings the rest. */
export const loadFirstParts = (tables: string[]) => Promise.all(tables.map(loadFirstPart))

/** All texts of the language in use. */
export const loadTexts = () => loadTables(needed)

/**
 * Loads what is opened, with the texts that it can show. Only the screens that visitors see first bring theirs along, and don't
 * wait for all others.
 */
export async function withTexts<Code>(loadCode: () => Promise<Code>) {
  const code = await loadCode()
  if (!Object.hasOwn(Object(code), 'bringsTexts')) await loadTexts()
  return code
}

/** Puts other tables in use. Those in `onDemand` only load when a text is missing in all the others. */
export function useTables(tables: string[], onDemand: string[] = []) {
  needed = tables
  chain.value = [...tables, ...onDemand]
}

/** Looks up all texts in other tables, which must be there, until `write` returns. */
export function withTables<Written>(tables: string[], write: () => Written) {
  chainOfReader = tables
  try {
    return write()
  } finally {
    chainOfReader = undefined
  }
}

function loadMissing(tables: string[]) {
  const table = tables.find((name) => !complete.has(name))
  if (!table) return
  isMissing = true
  if (loading.has(table)) return
  loadTable(table).catch((error) => zvRemoteLogger.error(`texts: Error loading table '${table}'`, error))
}

function textOf(key: string, values: Record<string, unknown>, show = (value: string) => value): string {
  const text = (chainOfReader ?? chain.value)
    .map((table) => loaded.get(table)?.[key])
    .find((found) => found !== undefined)
  if (text === undefined) {
    loadMissing(chain.value)
    return key
  }
  return text.replace(/{{\s*(\w+)\s*}}/g, (_, name: string) => {
    const value = values[name] ?? ''
    return show(typeof value === 'string' ? isolated(value) : String(value))
  })
}

const escaped = (value: string) => value.replace(/[&<>"']/g, (sign) => `&#${sign.charCodeAt(0)};`)

/**
 * The text in the language in use, for a place that shows plain text. A template or computed value that calls it follows
 * a change of the language. A key without a text is shown itself.
 */
export const t = (key: TextKey, values: Record<string, unknown> = {}) => textOf(key, values)

/** The text for a word that comes with data. One that the app doesn't know is shown itself. */
export function textOfWord(beginning: 'common.language' | 'users.import_error', word: string, values?: object) {
  const key = `${beginning}.${word}`
  const text = textOf(key, { ...values })
  return text === key ? word : text
}

/** As `t`, for a text that is shown as markup: what users wrote stays text in it. */
export const tHtml = (key: TextKey, values: Record<string, unknown> = {}) => textOf(key, values, escaped)

/** As `tHtml`, with the values in bold. */
export const tBold = (key: TextKey, values: Record<string, unknown> = {}) =>
  textOf(key, values, (value) => `<b>${escaped(value)}</b>`)
