// What an `XCacheService` offers is taken from there by everybody outside of its folder, and not from the modules behind it.
import { readdirSync, readFileSync } from 'node:fs'
import { dirname, join, relative } from 'node:path'
import { isTest, pathOf, root } from './folders.mjs'

const offers = new Map()

/** The text of the cache services' operations in a folder. */
function offerOf(folder) {
  if (!offers.has(folder)) {
    const services = readdirSync(join(root, folder)).filter((name) => name.endsWith('CacheService.ts'))
    const texts = services.map((name) => readFileSync(join(root, folder, name), 'utf8'))
    offers.set(folder, texts.map((text) => text.slice(text.lastIndexOf('\nexport const'))).join(''))
  }
  return offers.get(folder)
}

function check(context, { source, specifiers }) {
  const file = relative(root, context.filename).replaceAll('\\', '/')
  const target = pathOf(file, source.value)
  if (!target || isTest(file) || dirname(target) === dirname(file) || target.endsWith('CacheService')) return
  const offer = offerOf(dirname(target))
  if (!offer) return
  const text = readFileSync(context.filename, 'utf8') // templates too
  for (const { local, importKind } of specifiers) {
    if (importKind === 'type') continue
    const uses = text.match(new RegExp(`\\b${local.name}\\.\\w+`, 'g')) ?? []
    const forms = [`  ${local.name},`, `...${local.name},`, ...uses.map((use) => `: ${use},`)]
    if (forms.some((form) => offer.includes(form)))
      context.report({
        node: source,
        message: `The cache service beside this module offers what ${local.name} is used for.`,
      })
  }
}

const caches = {
  create: (context) => ({ ImportDeclaration: (node) => node.importKind === 'type' || check(context, node) }),
}

export default { meta: { name: 'doors' }, rules: { caches } }
