// `npm test`: everything that must hold, from a fresh clone on. Ends with one line that counts.
import { spawnSync } from 'node:child_process'
import { readFileSync, rmSync } from 'node:fs'
import { buildApp, buildBackend, install, provideChromium } from './setup.mjs'

let passed = 0
let failed = 0

function check(name, work) {
  const start = performance.now()
  console.log(`\n— ${name}`)
  try {
    work()
    passed++
  } catch (error) {
    failed++
    console.error(`${name} failed: ${error.message}`)
  }
  console.log(`  ${((performance.now() - start) / 1000).toFixed(1)} s`)
}

function node(script, ...args) {
  const { status, signal } = spawnSync(process.execPath, [script, ...args], { stdio: 'inherit' })
  if (status !== 0) throw new Error(signal ?? `exit code ${status}`)
}

/** Runs the tests and counts each of them; a run that breaks off without a result is one failure. */
function tests(name, ...args) {
  console.log(`\n— ${name}`)
  const result = 'node_modules/.cache/tests.json'
  rmSync(result, { force: true })
  const reporters = ['--reporter=default', '--reporter=json', `--outputFile=${result}`]
  const { status } = spawnSync(process.execPath, ['node_modules/vitest/vitest.mjs', 'run', ...args, ...reporters], {
    stdio: 'inherit',
  })
  let counts = { numPassedTests: 0, numFailedTests: 0 }
  try {
    counts = JSON.parse(readFileSync(result, 'utf8'))
  } catch (error) {
    console.error(`${name}: no result, ${error.message}`)
  }
  passed += counts.numPassedTests
  // A file that cannot even be loaded fails the run without a failed test.
  failed += counts.numFailedTests || (status === 0 ? 0 : 1)
}

install()
process.env.CHROMIUM = provideChromium()

check('Lint', () => node('node_modules/oxlint/bin/oxlint', '--type-aware'))
check('Format', () => node('node_modules/oxfmt/bin/oxfmt', '--check', '.'))
check('Types', () => node('scripts/typecheck.mjs'))
tests('Unit tests', '--exclude', 'e2e/**')
check('Build', () => {
  buildApp()
  buildBackend()
  buildApp('dist-test/multi', { PROFILE: 'multi' })
  buildApp('dist-test/device', { TARGET: 'device', BACKEND: 'same-origin' })
})
// Each file has a browser and a back end of its own: more at once only wait for each other.
tests('Journeys in the browser', 'e2e', '--maxWorkers=4')

console.log(`\n${passed} passed, ${failed} failed`)
process.exitCode = failed ? 1 : 0
