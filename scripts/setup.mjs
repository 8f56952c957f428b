// What a fresh clone needs before it can run anything: only Node's own modules here.
import { execFileSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { accessSync, constants, existsSync, readFileSync, readdirSync, statSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'

export const run = (command, args, env = {}) =>
  execFileSync(command, args, {
    stdio: 'inherit',
    shell: process.platform === 'win32',
    env: { ...process.env, ...env },
  })
const read = (file) => (existsSync(file) ? readFileSync(file, 'utf8') : '')
const lockHash = () => createHash('sha1').update(read('package-lock.json')).digest('hex')

/** Installs the packages of the lock file, unless they are there already. */
export function install() {
  const lock = lockHash()
  if (read('node_modules/.installed') === lock) return
  run('npm', ['ci', '--include=dev', '--no-audit', '--no-fund', '--prefer-offline'])
  writeFileSync('node_modules/.installed', lock)
}

const files = (path) =>
  statSync(path).isDirectory() ? readdirSync(path).flatMap((name) => files(join(path, name))) : [path]
const sources = [
  'app',
  'backend',
  'i18n',
  'styles',
  'public',
  'index.html',
  'vite.config.ts',
  'scripts/startChunks.ts',
  'package-lock.json',
]
/** Tests that build it have an environment of their own, by which it would become a slower one for developers. */
const vite = (args, env) =>
  run(process.execPath, ['node_modules/vite/bin/vite.js', 'build', '--logLevel', 'warn', '--bypass-lock', ...args], {
    ...env,
    NODE_ENV: 'production',
  })

/** Builds one app into a folder, unless its sources and settings are those of the last build. */
export function buildApp(outDir = 'dist', env = {}) {
  const { PROFILE, TARGET, BACKEND } = { ...process.env, ...env }
  const state = hashOf([PROFILE, TARGET, BACKEND])
  if (read(`${outDir}/.built`) === state) return
  console.log(`Building the app into ${outDir} …`)
  vite(['--outDir', outDir, '--emptyOutDir'], env)
  writeFileSync(`${outDir}/.built`, state)
}

export function buildBackend() {
  const state = hashOf([read('docs/back-end.md')]) // which it can play
  if (read('dist-backend/.built') === state) return
  vite(['--ssr', 'backend/main.ts', '--outDir', 'dist-backend'])
  writeFileSync('dist-backend/.built', state)
}

function hashOf(settings) {
  const hash = createHash('sha1').update(JSON.stringify(settings))
  const built = sources.filter(existsSync).flatMap(files)
  for (const file of built.filter((name) => !name.includes('.test.')).sort())
    hash.update(file).update(readFileSync(file))
  return hash.digest('hex')
}

/** The first one has no window of its own, which costs the others most of a short test. */
const browserNames = [
  'chromium-headless-shell',
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
]

/** The path of the machine's Chromium: the setting CHROMIUM, else the first one on the PATH. */
export function findChromium() {
  const places = (process.env.PATH ?? '').split(delimiter)
  const candidates = browserNames.flatMap((name) => places.map((place) => join(place, name)))
  return [process.env.CHROMIUM, ...candidates].find((path) => path && isProgram(path))
}

function isProgram(path) {
  try {
    accessSync(path, constants.X_OK)
    return statSync(path).isFile()
  } catch {
    return false
  }
}

/** Finds Chromium, or installs the system's own package where this user may. */
export function provideChromium() {
  const found = findChromium()
  if (found) return found
  if (process.getuid?.() === 0 && existsSync('/usr/bin/apt-get')) {
    console.log('Installing Chromium …')
    const quiet = { DEBIAN_FRONTEND: 'noninteractive' }
    run('apt-get', ['update', '-qq'], quiet)
    const installPackage = (name) => run('apt-get', ['install', '-y', '-qq', '--no-install-recommends', name], quiet)
    try {
      installPackage(browserNames[0])
    } catch {
      installPackage('chromium') // older systems have only this one
    }
  }
  const installed = findChromium()
  if (!installed) throw new Error('No Chromium found. Install it, or name its path in the setting CHROMIUM.')
  return installed
}
