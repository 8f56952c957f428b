import { readdirSync, readFileSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { PurgeCSS } from 'purgecss'
import type { Plugin } from 'vite'

const QUASAR = 'node_modules/quasar'
const IMPORT = /@import '(quasar\/dist\/quasar\.css)' layer\((\w+)\);/

const filesIn = (folder: string) =>
  readdirSync(folder, { recursive: true, encoding: 'utf8' }).map((name) => join(folder, name))
const read = (file: string) => readFileSync(file, 'utf8')
const wordsOf = (text: string) => new Set(text.match(/[\w-]+/g))

/** What the app says itself, with the code of the parts of Quasar that it names and of all that these import. */
function codeInUse() {
  const app = filesIn('app').filter((name) => /(?<!\.test)\.(vue|ts)$/.test(name))
  const own = [...app, 'index.html', 'i18n/json/en.json'].map(read).join('\n')
  const words = wordsOf(own)
  const parts = filesIn(`${QUASAR}/src`).filter((name) => /^[A-Z]\w+\.js$/.test(basename(name)))
  const used = new Set(parts.filter((name) => words.has(basename(name, '.js'))))
  used.add(`${QUASAR}/src/install-quasar.js`)
  /* It grows meanwhile. */
  for (const name of used)
    for (const [, path] of read(name).matchAll(/from '(\.[^']+\.js)'/g)) used.add(join(dirname(name), path!))
  return [own, ...[...used].map(read)].join('\n')
}

/** Quasar has rules for all that one could do with it, of which the app needs a fifth. All pages wait for that sheet. */
export const usedRules = (): Plugin => ({
  name: 'used-rules',
  apply: 'build',
  enforce: 'pre',
  transform: {
    filter: { id: /\/styles\/all\.css$/, code: IMPORT },
    async handler(code) {
      const [line, path, layer] = IMPORT.exec(code)!
      const raw = read(`node_modules/${path}`)
      const words = wordsOf(codeInUse())
      /** Code puts many together: what a part is like, as "q-btn--flat", and a beginning with a word, as "text-primary". */
      const isUsed = (name: string) => {
        const [part = ''] = name.split(/(?<=--)|__/)
        return [name, part, part.replace(/--$/, '')].some((each) => words.has(each)) || isJoined(name)
      }
      const isJoined = (name: string) =>
        [...name.matchAll(/-+/g)]
          .map(({ index, 0: { length } }) => index + length)
          .some((at) => words.has(name.slice(0, at)) && words.has(name.slice(at)))
      const names = [...new Set(raw.match(/(?<=\.)[a-z][\w-]*/gi))].filter(isUsed)
      const [sheet] = await new PurgeCSS().purge({
        content: [{ raw: [...words, ...names].join(' '), extension: 'js' }],
        css: [{ raw }],
        defaultExtractor: (text) => text.split(' '),
      })
      return code.replace(line, () => `@layer ${layer} {\n${sheet!.css}\n}`)
    },
  },
})
