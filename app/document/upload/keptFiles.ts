/** Files that wait with what somebody writes until the server has them. They outlive the page, and go with the words. */
import { shallowReactive } from 'vue'
import { Database } from '@/shell/storage/Database'
import { isOfWords, WRITTEN_FILES } from '@/shell/storage/keys'
import { localStore } from '@/shell/storage/localStore'
import { zvStorage } from '@/shell/storage/zvStorage'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { singleFlight } from '@/shell/singleFlight'
import { ZvUpdateService } from '@/shell/update/ZvUpdateService'
import type { DocumentMetadata } from '../data/DocumentMetadata'
import { showUnknownFailure, UnfitFile } from './uploadFailures'

/** Each user's lie by themselves. The names are for the words; everything here goes by these keys. */
const keyOf = (name: string) => WRITTEN_FILES + zvStorage.owner() + name
const nameIn = (key: string) => key.slice(key.lastIndexOf('/') + 1)

/** The files of this run: without room in the database they last as long as the page. Those of a device are read first. */
const held = new Map<string, File | Promise<File | undefined>>()
const addresses = shallowReactive(new Map<string, string>())

/** Gives the name under which the file lies here. Whoever keeps it stores that at once with what the user has written. */
export function keep(file: File | Promise<File>): string {
  const name = `${Date.now()}${Math.random()}`
  const key = keyOf(name)
  if (file instanceof File) store(key, file)
  else held.set(key, read(key, file))
  return name
}

function store(key: string, file: File) {
  hold(key, file)
  Database.put({ key, value: file }).catch(() => undefined)
}

async function read(key: string, content: Promise<File>) {
  try {
    const file = await content
    if (held.has(key)) store(key, file)
    return file
  } catch (error) {
    return void zvRemoteLogger.error('keptFiles: Error reading a file of the device', error)
  }
}

/** The file has a better form by now. It can have been dropped meanwhile. */
export const replace = (name: string, file: File) => void (held.has(keyOf(name)) && store(keyOf(name), file))

function hold(key: string, file: File) {
  URL.revokeObjectURL(addresses.get(key) ?? '')
  held.set(key, file)
  addresses.set(key, URL.createObjectURL(file))
}

const loads = singleFlight(async (_isOver, key: string) => {
  const load = (from: string) => Database.get(from).catch(() => undefined)
  const record = (await load(key)) ?? (await load(WRITTEN_FILES + nameIn(key))) // older versions know no owners
  if (record) hold(key, record.value as File)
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
export async function find(name: string): Promise<File | undefined> {
  const key = keyOf(name)
  const file = await readable(await held.get(key))
  if (file) return file
  held.delete(key)
  await loads.join(key) // the database has a copy, but for that of a private window
  return readable(await held.get(key))
}

/** Fails when the browser has lost the file; the user has been told. */
export async function get({ keptAs = '', filename }: Pick<DocumentMetadata, 'keptAs' | 'filename'>): Promise<File> {
  const file = await find(keptAs)
  if (file) return file
  void showUnknownFailure(filename)
  throw new UnfitFile(`The kept file ${keptAs} is gone`)
}

/** Where an image element finds the file; it can follow in a moment. */
export function addressOf(name: string): string | undefined {
  const key = keyOf(name)
  if (!held.has(key)) void loads.join(key)
  return addresses.get(key)
}

/** Drops the files that no draft and no waiting message names any more, whoever has written it. */
export async function dropForgotten() {
  const stored = await Database.getKeys(WRITTEN_FILES).catch(() => [])
  // Other tabs have written into local storage what this one hears of a moment later.
  const entries = [...Object.entries(zvStorage.p), ...localStore.entries()]
  const written = JSON.stringify(entries.filter(([name]) => isOfWords(name)))
  for (const key of new Set([...stored, ...held.keys()])) if (!written.includes(nameIn(key))) drop(key)
}

function drop(key: string) {
  URL.revokeObjectURL(addresses.get(key) ?? '')
  addresses.delete(key)
  held.delete(key)
  Database.remove(key).catch(() => undefined) // the next start tries it again
}

export function start() {
  ZvUpdateService.afterStartup('kept-files', dropForgotten)
  ZvUpdateService.onSignInAndSignOut('kept-files', dropForgotten, dropForgotten)
}
