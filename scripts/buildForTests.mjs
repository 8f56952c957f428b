// What the journeys in the browser run against: as a program all of it, for Vitest what the chosen tests open.
import { readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { buildApp, buildBackend } from './setup.mjs'

/** Each build, with the words of the tests that open it. */
const builds = [
  [/use(Plain)?App\(\)|dist-backend/, () => buildApp()],
  [/dist-backend/, buildBackend],
  [/dist-test\/multi/, () => buildApp('dist-test/multi', { PROFILE: 'multi' })],
  [/dist-test\/device/, () => buildApp('dist-test/device', { TARGET: 'device', BACKEND: 'same-origin' })],
]

/** Vitest calls this before the first test. */
export function setup(project) {
  buildFor([...project.vitest.state.getPaths()])
  project.onTestsRerun((files) => buildFor(files.map((file) => file.moduleId)))
}

function buildFor(paths) {
  const tests = paths.map((path) => readFileSync(path, 'utf8'))
  for (const [words, build] of builds) if (tests.some((text) => words.test(text))) build()
}

if (process.argv[1] === fileURLToPath(import.meta.url)) for (const [, build] of builds) build()
