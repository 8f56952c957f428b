// The order of the folders, lowest first: a file imports from its own folder and from those before it, so that no circle
// can arise. What lies at app/ or backend/ itself stands on everything. Tests may look anywhere.
import { dirname, join, relative, resolve } from 'node:path'

export const root = resolve(import.meta.dirname, '../..')
const orders = {
  app: `shell device tenant ui user navigation document account group notification chat
    content link place calendar dispatch form channel event people search entrance home admin visitor routes start`,
  backend:
    'frame notification document user tenant chat group content link place calendar dispatch form channel event search report account',
}
/**
 * Maps 'app/shell' to 0, 'app/device' to 1 and so on. Each tree counts from 0, so places compare
 * only within one tree.
 */
const places = new Map(
  Object.entries(orders).flatMap(([tree, names]) =>
    names.split(/\s+/).map((name, place) => [`${tree}/${name}`, place]),
  ),
)

const folderOf = (path) => path.split('/').slice(0, 2).join('/')
export const isTest = (path) => /\.test\.ts$|\/testdata\/|^app\/testing\//.test(path)
/**
 * Gives a path from the root: '@/user/x' becomes 'app/user/x', and a name with a leading dot is
 * joined to the file's folder. A package's name gives false, which ends the check.
 */
export const pathOf = (file, name) =>
  name.startsWith('@/') ? `app/${name.slice(2)}` : name.startsWith('.') && join(dirname(file), name)

function check(context, node) {
  const file = relative(root, context.filename).replaceAll('\\', '/')
  const name = node?.value
  // An export without a source has a null node, and a computed import() has no string to judge.
  if (typeof name !== 'string' || !/^(app|backend)\//.test(file) || isTest(file)) return
  const target = pathOf(file, name)
  if (!target) return
  const [from, to] = [folderOf(file), folderOf(target)]
  // Files directly in app/ or backend/ have two parts and may import anything; imports between the
  // two trees aren't judged.
  if (from === to || file.split('/').length < 3 || from.split('/')[0] !== to.split('/')[0]) return
  // A target directly in app/, such as 'app/main', has no place either, so importing it from a
  // folder is reported here.
  const unknown = [from, to].find((folder) => !places.has(folder))
  if (unknown) return context.report({ node, message: `${unknown} has no place yet in scripts/lint/folders.mjs.` })
  if (places.get(to) < places.get(from)) return
  context.report({ node, message: `${from} may not import ${to}, which stands above it (scripts/lint/folders.mjs).` })
}

const downwards = {
  create: (context) => ({
    ImportDeclaration: ({ source }) => check(context, source),
    ExportNamedDeclaration: ({ source }) => check(context, source),
    ExportAllDeclaration: ({ source }) => check(context, source),
    ImportExpression: ({ source }) => check(context, source),
    // The name of an imported type can sit in different fields of the syntax tree, so the first
    // one present counts.
    TSImportType: ({ source, argument }) => check(context, source ?? argument?.literal ?? argument),
  }),
}

export default { meta: { name: 'folders' }, rules: { downwards } }
