// What a fresh clone needs before it can run anything: only Node's own modules here.
import { exec, execFileSync, spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { accessSync, constants, existsSync, readFileSync, readdirSync, statSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { promisify } from 'node:util'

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
  'scripts/firstTexts.ts',
  'scripts/startChunks.ts',
  'package.json', // the version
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

const mayInstall = () => process.getuid?.() === 0 && existsSync('/usr/bin/apt-get')
const quiet = { DEBIAN_FRONTEND: 'noninteractive' }

/** Finds Chromium, or installs the system's own package where this user may. */
export function provideChromium() {
  const found = findChromium()
  if (found) return found
  if (mayInstall()) {
    console.log('Installing Chromium …')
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

/** The engines in which some journeys run too, where they are installed: what finds them, and Debian's packages. */
const otherEngines = {
  Firefox: ['command -v firefox-esr', 'firefox-esr'],
  WebKit: [
    `command -v WebKitWebDriver && command -v Xvfb && gjs -c "imports.gi.versions.WebKit2 = '4.1'; imports.gi.WebKit2"`,
    'webkit2gtk-driver gir1.2-webkit2-4.1 gjs xvfb',
  ],
}

export function missingEngines() {
  const missing = Object.entries(otherEngines).filter(([, [search]]) => spawnSync('sh', ['-c', search]).status !== 0)
  return { names: missing.map(([name]) => name), packages: missing.map(([, [, packages]]) => packages).join(' ') }
}

/** Installs them where this user may. If that fails the tests go on without. */
export async function provideOtherEngines() {
  const { names, packages } = missingEngines()
  if (!names.length || !mayInstall()) return
  const install = `apt-get install -y -qq --no-install-recommends ${packages}`
  // Only what loads can hang, and it can be ended at any time.
  const load = `timeout 180 sh -c 'apt-get update -qq && ${install} --download-only'`
  const options = { env: { ...process.env, ...quiet }, maxBuffer: Infinity }
  await promisify(exec)(`${load} && ${install}`, options).catch(({ code, stderr }) =>
    console.log(`\nInstalling ${names.join(' and ')} has failed with ${code}.\n…${stderr.slice(-500)}`),
  )
}

/**
 * The path of nginx, where some journeys go through it; empty without it or OpenSSL. It is never installed for them: on many systems it
 * would serve the whole network at once.
 */
export const findNginx = () =>
  spawnSync('sh', ['-c', 'command -v openssl >/dev/null && PATH=$PATH:/usr/sbin command -v nginx'])
    .stdout?.toString()
    .trim() ?? ''
