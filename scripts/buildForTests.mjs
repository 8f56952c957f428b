// What the journeys in the browser run against: as a program all of it, for Vitest what the chosen journeys open.
import { readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { buildApp, buildBackend } from './setup.mjs'

const apps = [
  { folder: 'dist', openedBy: 'useApp()' },
  { folder: 'dist-test/multi', env: { PROFILE: 'multi' } },
  { folder: 'dist-test/device', env: { TARGET: 'device', BACKEND: 'same-origin' } },
]

/** Vitest calls this before the first test. */
export function setup(project) {
  buildFor([...project.vitest.state.getPaths()])
  project.onTestsRerun((files) => buildFor(files.map((file) => file.moduleId)))
}

function buildFor(paths) {
  const tests = paths.map((path) => readFileSync(path, 'utf8'))
  for (const { folder, env, openedBy = folder } of apps)
    if (tests.some((text) => text.includes(openedBy))) buildApp(folder, env)
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  buildBackend()
  for (const { folder, env } of apps) buildApp(folder, env)
}
