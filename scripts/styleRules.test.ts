// @vitest-environment node
import { readdirSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'

/** The selectors of a sheet, each in its parts; `?` stands for what `:has()` asks. */
function selectorsOf(sheet: string) {
  let text = sheet.replace(/\/\*.*?\*\//gs, '')
  // Each pass resolves only innermost parentheses, so nested ones may take several, until nothing
  // changes: `.a:not(:has(.b))` ends as `.a?`, while a plain `:not(.b)` vanishes.
  for (let before = ''; before !== text;) {
    before = text
    // Joining what `:is()` lists into one part keeps its commas and spaces from splitting the
    // selector further down.
    text = text
      .replace(/:(?:has|not|nth-\w+)\([^()]*\)/g, (asked) => (/^:has|\?/.test(asked) ? '?' : ''))
      .replace(/:[\w-]+\(([^()]*)\)/g, (_, named: string) => named.replace(/[\s,>+~]+/g, ''))
  }
  const rules = text.match(/(?<=^|[{};])[^{};@]+(?=\{)/g) ?? []
  return rules.flatMap((rule) => rule.split(',')).map((selector) => selector.trim().split(/[\s>+~]+/))
}

test('what `:has()` decides has a name: else each new element makes browsers style the whole page anew', () => {
  const files = ['app', 'styles'].flatMap((folder) =>
    readdirSync(folder, { recursive: true, encoding: 'utf8' }).map((name) => `${folder}/${name}`),
  )
  // Pseudo-classes are cut off first, so `*:hover` has no name; a tag, class, id or attribute
  // counts as one.
  const isNamed = (part: string) => /[\w.#[]/.test(part.replace(/:+[\w-]+/g, ''))
  const nameless = files
    .filter((name) => /\.(vue|css)$/.test(name))
    .flatMap((file) => {
      const source = readFileSync(file, 'utf8')
      const sheets = file.endsWith('.css')
        ? [source]
        : [...source.matchAll(/<style[^>]*>(.*?)<\/style>/gs)].map(([, css]) => css!)
      // `.a:has(.b) > *` becomes the parts `.a?` and `*` and is reported; with `.c` at its end it
      // passes.
      return sheets
        .flatMap(selectorsOf)
        .filter((parts) => parts.slice(0, -1).join('').includes('?') && !isNamed(parts.at(-1)!))
        .map((parts) => `${file}: ${parts.join(' ')}`)
    })
  expect(nameless).toEqual([])
})
