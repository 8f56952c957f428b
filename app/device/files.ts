import { Config } from '@/shell/config'
import { pluginsOf } from './plugin'

const use = pluginsOf(() => import('@capacitor/filesystem'))

export const FILE_NOT_FOUND = 1
const PATH_EXISTS = 12

/** A failure of the device's file service; `code` says why where it matters to callers. */
export interface DeviceFileError {
  code?: number
  message: string
}

const codes: Record<string, number> = { 'OS-PLUG-FILE-0008': FILE_NOT_FOUND, 'OS-PLUG-FILE-0010': PATH_EXISTS }

const run: typeof use = (work) =>
  use(work).catch((error: { code?: string; message?: string }) => {
    const { code = '', message } = error
    throw { code: codes[code], message: message ?? String(error) } satisfies DeviceFileError
  })

/** Addresses of folders, ending in a slash. */
export interface DeviceFolders {
  /** Stays until the app is removed. */
  data: string
  /** The device may empty it when it needs space. */
  cache: string
  /** Other apps may read it; Android only. */
  externalCache?: string
}

const folders = () =>
  run(async ({ Directory, Filesystem }): Promise<DeviceFolders> => {
    const addressOf = async (directory: (typeof Directory)[keyof typeof Directory]) =>
      (await Filesystem.getUri({ path: '', directory })).uri.replace(/\/*$/, '/')
    return {
      data: await addressOf(Directory.Data),
      cache: await addressOf(Directory.Cache),
      externalCache: Config.OS.isAndroid ? await addressOf(Directory.ExternalCache) : undefined,
    }
  })

/** The size is a multiple of 3, so that the base64 texts of the parts can follow each other. */
const PART = 3 * 1024 * 1024

function toBase64(bytes: Uint8Array) {
  let text = ''
  for (let at = 0; at < bytes.length; at += 0x8000) text += String.fromCharCode(...bytes.subarray(at, at + 0x8000))
  return btoa(text)
}

/** Writes a file and the folders above it. Until it is whole it lies beside its place. */
const write = (path: string, content: ArrayBuffer) =>
  run(async ({ Filesystem }) => {
    const unfinished = `${path}.part`
    const bytes = new Uint8Array(content)
    await Filesystem.writeFile({ path: unfinished, data: toBase64(bytes.subarray(0, PART)), recursive: true })
    for (let at = PART; at < bytes.length; at += PART)
      await Filesystem.appendFile({ path: unfinished, data: toBase64(bytes.subarray(at, at + PART)) })
    await Filesystem.rename({ from: unfinished, to: path })
  })

/** Makes a folder and those above it. One that is there already is as good. */
const ensureFolder = (path: string) =>
  run(({ Filesystem }) => Filesystem.mkdir({ path, recursive: true })).catch((error: DeviceFileError) => {
    if (error.code !== PATH_EXISTS) throw error
  })

/**
 * Removes the photos that the camera's plugin has left in the app's folders: on Android also as they were taken. Those of the
 * photo library are copies.
 */
async function removePhotos() {
  await run(async ({ Directory, Filesystem }) => {
    const places = Config.OS.isAndroid
      ? [
          { directory: Directory.Cache, path: '' },
          { directory: Directory.External, path: 'Pictures/' },
        ]
      : [{ directory: Directory.Temporary, path: '' }]
    for (const { directory, path } of places) {
      const { files } = await Filesystem.readdir({ directory, path }).catch(() => ({ files: [] })) // none was taken yet
      const photos = files.filter(({ name, type }) => type === 'file' && /\.(jpe?g|gif|png)$/i.test(name))
      for (const { name } of photos) await Filesystem.deleteFile({ directory, path: path + name })
    }
  })
}

/** The bridge of the native app; it turns file addresses into ones that the page can load. */
interface Bridge {
  convertFileSrc?(address: string): string
}
const bridge = () => (globalThis as { Capacitor?: Bridge }).Capacitor

const PAGE_ADDRESS = /^[^?#]*\/_capacitor_(file|content)_/

/** The device's own files, by addresses that begin with "file://". */
export const deviceFiles = {
  folders,
  find: (path: string) =>
    run(async ({ Filesystem }) => {
      const { uri, size } = await Filesystem.stat({ path })
      return { uri, size }
    }),
  /** The content as base64 text. */
  read: (path: string) => run(async ({ Filesystem }) => (await Filesystem.readFile({ path })).data as string),
  write,
  copy: (from: string, to: string) => run(async ({ Filesystem }) => (await Filesystem.copy({ from, to })).uri),
  ensureFolder,
  /** Removes a folder with everything below it. */
  removeFolder: (path: string) => run(({ Filesystem }) => Filesystem.rmdir({ path, recursive: true })),
  removePhotos,

  toPageAddress: (address: string) => bridge()?.convertFileSrc?.(address) ?? address,
  isPageAddress: (address: string) => PAGE_ADDRESS.test(address),
  fromPageAddress: (address: string) =>
    address.replace(PAGE_ADDRESS, (_start, kind: string) => (kind === 'file' ? 'file://' : 'content:/')),
}
