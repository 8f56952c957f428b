// Each operation of an exported object is named by somebody: `XService.operation`, `const { operation } = XService` or
// 'operation'. Tests count, too.
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { root } from './folders.mjs'

const USES = /\.\w+|'\w+'|(?:const |\()\{[^{}]*\}/g

let named
function namedWords() {
  const files = ['app', 'backend', 'e2e', 'scripts'].flatMap((folder) =>
    readdirSync(join(root, folder), { recursive: true }).map((file) => join(root, folder, file)),
  )
  const uses = files
    .filter((file) => /\.(ts|vue|mjs)$/.test(file))
    .flatMap((file) => readFileSync(file, 'utf8').match(USES) ?? [])
  return new Set(uses.join().match(/\w+/g))
}

/** Other values can be settings for a library. */
const isOperation = ({ value }) => /Function|Identifier|MemberExpression/.test(value?.type)

function check(context, { id, init }) {
  // Whoever uses an object by its type names what the type has.
  if (init?.type !== 'ObjectExpression' || id.typeAnnotation) return
  named ??= namedWords()
  for (const property of init.properties.filter(isOperation))
    if (!named.has(property.key.name))
      context.report({ node: property.key, message: `Nobody uses ${property.key.name} of ${id.name}: it can go.` })
}

const used = {
  create: (context) => ({
    ExportNamedDeclaration: ({ declaration }) =>
      declaration?.type === 'VariableDeclaration' && declaration.declarations.forEach((node) => check(context, node)),
  }),
}

export default { meta: { name: 'operations' }, rules: { used } }
