// `npm test`: everything that must hold, from a fresh clone on. Ends with one line that counts.
import { spawn } from 'node:child_process'
import { readFileSync, rmSync } from 'node:fs'
import { findNginx, install, missingEngines, provideChromium, provideOtherEngines } from './setup.mjs'

let passed = 0
let failed = 0
/** What failed, told once more at the end: often only the last lines of a long run are kept. */
const failures = []

/** Runs one of the project's programs to its end, with these settings beside its own. `stdio` as for `spawn`. */
function node(args, stdio = 'inherit', env = {}) {
  const program = spawn(process.execPath, args, { stdio, env: { ...process.env, ...env } })
  const output = []
  for (const stream of [program.stdout, program.stderr]) stream?.on('data', (data) => output.push(data))
  return new Promise((resolve) =>
    program.on('close', (status, signal) => resolve({ status, signal, output: Buffer.concat(output) })),
  )
}

/** Runs a check beside others, so that what it says shows at its end. */
async function check(name, ...args) {
  const start = performance.now()
  const { status, signal, output } = await node(args, ['ignore', 'pipe', 'pipe'])
  console.log(`\n— ${name}, ${((performance.now() - start) / 1000).toFixed(1)} s\n${output}`)
  if (status === 0) return void passed++
  failed++
  failures.push(`${name}: ${signal ?? `exit code ${status}`}\n${output.toString().slice(-2000)}`)
}

/** Runs the tests and counts each of them; a run that breaks off without a result is one failure. */
async function tests(name, args, env) {
  console.log(`\n— ${name}`)
  const result = 'node_modules/.cache/tests.json'
  rmSync(result, { force: true })
  const reporters = ['--reporter=default', '--reporter=json', `--outputFile=${result}`]
  const { status } = await node(['node_modules/vitest/vitest.mjs', 'run', ...args, ...reporters], 'inherit', env)
  let counts = { numPassedTests: 0, numFailedTests: 0, testResults: [] }
  try {
    counts = JSON.parse(readFileSync(result, 'utf8'))
  } catch (error) {
    console.error(`${name}: no result, ${error.message}`)
  }
  passed += counts.numPassedTests
  // A file that cannot even be loaded fails the run without a failed test, an error outside of all tests too.
  failed += counts.numFailedTests || (status === 0 ? 0 : 1)
  if (status !== 0) failures.push(`${name}, exit code ${status}`)
  for (const file of counts.testResults) {
    if (file.status === 'failed' && file.message) failures.push(`${file.name}\n${file.message}`)
    for (const test of file.assertionResults)
      if (test.status === 'failed') failures.push(`${file.name}: ${test.fullName}\n${test.failureMessages.join('\n')}`)
  }
}

install()
process.env.CHROMIUM = provideChromium()

async function checkCode() {
  await check('Lint', 'node_modules/oxlint/bin/oxlint', '--type-aware')
  await check('Unused code', 'node_modules/knip/bin/knip.js', '--cache')
  await check('Format', 'node_modules/oxfmt/bin/oxfmt', '--check', '.')
  await check('Types', 'scripts/typecheck.mjs')
}

// Threads take a quarter less of the processor than processes, but cannot have a time zone of their own.
const unitTests = tests('Unit tests', ['--exclude', 'e2e/**', '--pool=threads'], { TZ: 'Europe/Berlin' })
await Promise.all([checkCode(), check('Build', 'scripts/buildForTests.mjs'), unitTests, provideOtherEngines()])
// Each process has a browser and a back end, which all of its files use: more at once only wait for each other.
await tests('Journeys in the browser', ['e2e', '--maxWorkers=4', '--no-isolate'])

const { names, packages } = missingEngines()
if (names.length)
  console.log(`\nLeft out: journeys in ${names.join(' and ')}, which need ${packages} (Debian's packages)`)
if (!findNginx()) console.log('\nLeft out: journeys through nginx, which need nginx and openssl')
for (const failure of failures) console.log(`\nFailed: ${failure}`)
console.log(`\n${passed} passed, ${failed} failed`)
process.exitCode = failed ? 1 : 0
