// Finds texts that the code asks for and a table lacks, and parameters that differ between the languages.
// `node scripts/checkTexts.mjs [folder of the project]` prints them and fails when there are any.
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'

/** Every language has every text. */
const LANGUAGES = ['en', 'de']
/** These replace some texts of their language. */
const LAYERS = ['de_formally', 'en_tenant', 'de_tenant']
/** Texts that name a value in one language only, on purpose. */
const DIFFERENT_PARAMETERS = ['common.label.visibility_not_restricted_enough']

/** A quoted text with dots, and whether the code goes on building it: 'common.language.' + code, `common.language.${code}` */
const DOTTED = /(\bt(?:Html)?\(\s*)?(['"`])([a-z][\w-]*(?:\.[\w:-]*)+)(\2(?:\s*\+)?|\$\{)/gi

export function checkTexts(root) {
  const tables = Object.fromEntries([...LANGUAGES, ...LAYERS].map((name) => [name, readTable(root, name)]))
  return [...missingInCode(root, tables), ...missingInOneLanguage(tables), ...differentParameters(tables)]
}

const readTable = (root, name) => JSON.parse(readFileSync(join(root, 'i18n/json', `${name}.json`), 'utf8'))

function missingInCode(root, tables) {
  const keys = LANGUAGES.flatMap((language) => Object.keys(tables[language]))
  const known = new Set(keys)
  // "common.button." begins texts, "home.main." only names of states: other quoted words with dots are no keys.
  const areas = new Set(keys.map(areaOf))
  const begins = (beginning) => keys.some((key) => key.startsWith(beginning))
  const exists = ({ call, key, isBeginning }) =>
    known.has(key) || (isBeginning ? begins(key) : !call && begins(`${key}.`))

  return sourceFiles(root).flatMap((file) =>
    [...readFileSync(join(root, file), 'utf8').matchAll(DOTTED)]
      .map(([, call, , key, end]) => ({ call, key, isBeginning: /[+{]$/.test(end) || /[._]$/.test(key) }))
      .filter((found) => (found.call || areas.has(areaOf(found.key))) && !exists(found))
      .map(({ key }) => `${file}: no text for "${key}"`),
  )
}

const areaOf = (key) => key.split('.').slice(0, 2).join('.')

const sourceFiles = (root) =>
  readdirSync(join(root, 'app'), { recursive: true })
    .filter((file) => /\.(ts|vue)$/.test(file) && !file.endsWith('.test.ts'))
    .map((file) => join('app', file))

function missingInOneLanguage(tables) {
  const all = new Set(Object.values(tables).flatMap(Object.keys))
  return LANGUAGES.flatMap((language) =>
    [...all].filter((key) => !(key in tables[language])).map((key) => `${language}.json: "${key}" is missing`),
  )
}

function differentParameters(tables) {
  const parameters = (text) =>
    [...new Set(Array.from(text.matchAll(/{{\s*(\w+)\s*}}/g), ([, name]) => name))]
      .toSorted((a, b) => a.localeCompare(b))
      .join(', ')
  const [reference, ...others] = [...LANGUAGES, ...LAYERS]
  return others.flatMap((name) =>
    Object.entries(tables[name])
      .filter(([key, text]) => key in tables[reference] && parameters(text) !== parameters(tables[reference][key]))
      .filter(([key]) => !DIFFERENT_PARAMETERS.includes(key))
      .map(
        ([key, text]) =>
          `${name}.json: "${key}" takes (${parameters(text)}), in ${reference}.json (${parameters(tables[reference][key])})`,
      ),
  )
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  const problems = checkTexts(process.argv[2] ?? '.')
  for (const problem of problems) console.error(problem)
  process.exitCode = problems.length ? 1 : 0
}
