// Each operation of an exported object, or of a file that is imported as a whole, is named by somebody: `XService.operation`,
// `const { operation } = XService` or 'operation'. Tests count, too.
import { readdirSync, readFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { root } from './folders.mjs'

const USES = /\.\w+|'\w+'|(?:const |import |\()\{[^{}]*\}|\* as \w+/g

let named
function namedWords() {
  const files = ['app', 'backend', 'e2e', 'scripts'].flatMap((folder) =>
    readdirSync(join(root, folder), { recursive: true }).map((file) => join(root, folder, file)),
  )
  const uses = files
    .filter((file) => /\.(ts|vue|mjs)$/.test(file))
    .flatMap((file) => readFileSync(file, 'utf8').match(USES) ?? [])
  return new Set(uses.join().match(/\* as \w+|\w+/g))
}

/** Other values can be settings for a library. */
const isOperation = ({ value }) => /Function|Identifier|MemberExpression/.test(value?.type)

function check(context, { id, init }) {
  named ??= namedWords()
  if (named.has(`* as ${basename(context.filename, '.ts')}`) && !named.has(id.name))
    context.report({ node: id, message: `Nobody uses ${id.name}: it can go.` })
  // Whoever uses an object by its type names what the type has.
  if (init?.type !== 'ObjectExpression' || id.typeAnnotation) return
  for (const property of init.properties.filter(isOperation))
    if (!named.has(property.key.name))
      context.report({ node: property.key, message: `Nobody uses ${property.key.name} of ${id.name}: it can go.` })
}

const used = {
  create: (context) => ({
    ExportNamedDeclaration({ declaration }) {
      if (declaration?.type === 'FunctionDeclaration') check(context, declaration)
      else if (declaration?.type === 'VariableDeclaration')
        for (const node of declaration.declarations) check(context, node)
    },
  }),
}

export default { meta: { name: 'operations' }, rules: { used } }
