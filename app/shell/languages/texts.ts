import { createInstance } from 'i18next'
import { shallowRef, triggerRef } from 'vue'
import { zvRemoteLogger } from '../remoteLogger'
import { isolated } from './isolated'

const files = import.meta.glob<Record<string, string>>('../../../i18n/json/*.json', { import: 'default' })
const loading = new Map<string, Promise<void>>()

/** The tables in which a text is looked up, the first that has it wins. */
const chain = shallowRef<string[]>([])

const lookup = createInstance()
void lookup.init({
  resources: {},
  initAsync: false,
  lng: 'en',
  fallbackLng: false,
  keySeparator: false,
  nsSeparator: false,
  returnEmptyString: true,
})

async function load(table: string) {
  const file = files[`../../../i18n/json/${table}.json`]
  if (!file) throw new Error(`There is no table "${table}"`)
  // Copying thousands of texts would hold up every start.
  lookup.addResourceBundle(table, 'translation', await file(), false, false, { silent: true, skipCopy: true })
}

/** Loads a table once; one that didn't arrive is asked for again at the next call. */
function loadTable(table: string) {
  const running = loading.get(table) ?? load(table)
  loading.set(table, running)
  running.catch(() => loading.delete(table))
  return running
}

export const loadTables = (tables: string[]) => Promise.all(tables.map(loadTable))

/** Puts other tables in use. Those in `onDemand` only load when a text is missing in all the others. */
export function useTables(tables: string[], onDemand: string[] = []) {
  chain.value = [...tables, ...onDemand]
}

function loadMissing(tables: string[]) {
  const table = tables.find((name) => !loading.has(name))
  if (!table) return
  loadTable(table).then(
    () => triggerRef(chain),
    (error) => zvRemoteLogger.error(`texts: Error loading table '${table}'`, error),
  )
}

function textOf(key: string, values: Record<string, unknown>, escapeValue: boolean): string {
  const replace = Object.fromEntries(
    Object.entries(values).map(([name, value]) => [name, typeof value === 'string' ? isolated(value) : value]),
  )
  const text = lookup.t(key, { lngs: chain.value, replace, interpolation: { escapeValue } })
  if (text === key) loadMissing(chain.value)
  return text
}

/**
 * The text in the language in use, for a place that shows plain text. A template or computed value that calls it follows
 * a change of the language. A key without a text is shown itself.
 */
export const t = (key: string, values: Record<string, unknown> = {}) => textOf(key, values, false)

/** As `t`, for a text that is shown as markup: what users wrote stays text in it. */
export const tHtml = (key: string, values: Record<string, unknown> = {}) => textOf(key, values, true)
