import { shallowReactive } from 'vue'
import { Database } from '@/shell/storage/Database'
import { isWritten, WRITTEN_FILES as IN_DATABASE } from '@/shell/storage/keys'
import { localStore } from '@/shell/storage/localStore'
import { zvStorage } from '@/shell/storage/zvStorage'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { singleFlight } from '@/shell/singleFlight'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import type { DocumentMetadata } from '../data/DocumentMetadata'
import { showUnknownFailure, UnfitFile } from './uploadFailures'

/** The files of this run: without room in the database they last as long as the page. Those of a device are read first. */
const held = new Map<string, File | Promise<File | undefined>>()
const addresses = shallowReactive(new Map<string, string>())

/** Gives the name under which the file lies here. Whoever keeps it stores that at once with what the user has written. */
function keep(file: File | Promise<File>): string {
  const name = `${Date.now()}${Math.random()}`
  if (file instanceof File) store(name, file)
  else held.set(name, read(name, file))
  return name
}

function store(name: string, file: File) {
  hold(name, file)
  Database.put({ key: IN_DATABASE + name, value: file }).catch(() => undefined)
}

async function read(name: string, content: Promise<File>) {
  try {
    const file = await content
    replace(name, file)
    return file
  } catch (error) {
    return void zvRemoteLogger.error('keptFiles: Error reading a file of the device', error)
  }
}

/** The file has a better form by now. It can have been dropped meanwhile. */
const replace = (name: string, file: File) => void (held.has(name) && store(name, file))

function hold(name: string, file: File) {
  URL.revokeObjectURL(addresses.get(name) ?? '')
  held.set(name, file)
  addresses.set(name, URL.createObjectURL(file))
}

const loads = singleFlight(async (_isOver, name: string) => {
  const record = await Database.get(IN_DATABASE + name).catch(() => undefined)
  if (record) hold(name, record.value as File)
})

/** Browsers read a picked file no more once its owner has moved, changed or deleted it. */
async function readable(file?: File) {
  const isThere = file?.slice(0, 1).arrayBuffer()
  return isThere?.then(
    () => file,
    () => undefined,
  )
}

/** Gives nothing when the browser has lost the file. */
async function find(name: string): Promise<File | undefined> {
  const file = await readable(await held.get(name))
  if (file) return file
  held.delete(name)
  await loads.join(name) // the database has a copy, but for that of a private window
  return readable(await held.get(name))
}

/** Fails when the browser has lost the file; the user has been told. */
async function get({ keptAs = '', filename }: Pick<DocumentMetadata, 'keptAs' | 'filename'>): Promise<File> {
  const file = await find(keptAs)
  if (file) return file
  void showUnknownFailure(filename)
  throw new UnfitFile(`The kept file ${keptAs} is gone`)
}

/** Where an image element finds the file; it can follow in a moment. */
function addressOf(name: string): string | undefined {
  if (!held.has(name)) void loads.join(name)
  return addresses.get(name)
}

/** Drops the files that no draft and no waiting message names any more. */
async function dropForgotten() {
  const stored = await Database.getKeys(IN_DATABASE).catch(() => [])
  const names = new Set([...stored.map((key) => key.slice(IN_DATABASE.length)), ...held.keys()])
  // Other tabs have written into local storage what this one hears of a moment later.
  const entries = [...Object.entries(zvStorage.p), ...localStore.entries()]
  const written = JSON.stringify(entries.filter(([key]) => isWritten(key)))
  for (const name of names) if (!written.includes(name)) drop(name)
}

function drop(name: string) {
  URL.revokeObjectURL(addresses.get(name) ?? '')
  addresses.delete(name)
  held.delete(name)
  Database.remove(IN_DATABASE + name).catch(() => undefined) // the next start tries it again
}

/** Files that wait with what somebody writes until the server has them. They outlive the page, and go with the words. */
export const keptFiles = {
  start() {
    ZvUpdateService.afterStartup('kept-files', dropForgotten)
    ZvUpdateService.onSignInAndSignOut('kept-files', dropForgotten, dropForgotten)
  },
  keep,
  replace,
  find,
  get,
  addressOf,
  dropForgotten,
}
