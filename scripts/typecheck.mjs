// The one way to check types. A check needs some GB of memory, so calls wait for each other.
import { spawnSync } from 'node:child_process'
import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'

const lock = 'node_modules/.cache/typecheck.lock'
const owner = `${lock}/pid`

function alive() {
  try {
    process.kill(Number(readFileSync(owner, 'utf8')), 0)
    return true
  } catch (error) {
    return error.code === 'EPERM'
  }
}

function take() {
  try {
    mkdirSync(lock)
    writeFileSync(owner, String(process.pid))
    return true
  } catch {
    return false
  }
}

mkdirSync('node_modules/.cache', { recursive: true })
let waits = 0
while (!take()) {
  // The owner's first moment has no pid file yet; one that has ended without cleaning up loses the lock.
  if (++waits % 4 === 0 && !alive()) rmSync(lock, { recursive: true, force: true })
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 500)
}
const release = () => rmSync(lock, { recursive: true, force: true })
process.on('exit', release)
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => process.exit(1))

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
