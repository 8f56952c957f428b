// The one way to check types. A check needs some GB of memory, so calls wait for each other.
import { spawnSync } from 'node:child_process'
import { mkdirSync } from 'node:fs'
import Database from 'libsql'

const HOUR = 3_600_000

mkdirSync('node_modules/.cache', { recursive: true })
// The system holds this lock for as long as the process lives.
new Database('node_modules/.cache/typecheck.sqlite', { timeout: HOUR }).exec('BEGIN EXCLUSIVE')

const { status } = spawnSync(
  process.execPath,
  [
    'node_modules/vue-tsc/bin/vue-tsc.js',
    '--incremental',
    '--tsBuildInfoFile',
    'node_modules/.cache/types',
    ...process.argv.slice(2),
  ],
  { stdio: 'inherit' },
)
process.exitCode = status ?? 1
