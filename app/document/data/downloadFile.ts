import { deviceFiles, type DeviceFileError } from '@/device/files'
import { http } from '@/shell/http/http'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { zvRemoteLogger } from '@/shell/remoteLogger'
import { watchSession } from '@/shell/session/sameSession'

const RETRIES = 2
const RETRY_AFTER = 1000

const reasons: Record<number, string> = {
  [-1]: 'Abort error',
  0: 'Connection error',
  304: 'Not modified error',
}

const NOT_FOUND = 404

/** The code of the failure when the server has the file, but the device has no room for it. */
export const NOT_KEPT = 'NOT_KEPT'

const writes = new Set<Promise<void>>()

/** Whoever removes files for good waits for this: one that is being written would come back. */
export const writesAreOver = () => Promise.allSettled(writes)

/**
 * Fetches a file onto the device, after a failure up to two times more. A missing one fails with `status` 404. What comes
 * after its user has left isn't written.
 */
export async function downloadFile(url: string, target: string, { isPicture = false, forPublicArea = false }) {
  const isOver = watchSession()
  const isPage = /\.html?$/i.test(target)
  const content = await load(url, isPicture, isPage)
  if (isOver() && !forPublicArea) throw new Error('The user has signed out')
  const writing = deviceFiles.write(target, content)
  writes.add(writing)
  try {
    await writing
  } catch (error) {
    // A phone without room has none at the next try either.
    throw Object.assign(new Error((error as DeviceFileError).message), { code: NOT_KEPT })
  } finally {
    writes.delete(writing)
  }
}

async function load(url: string, isPicture: boolean, zvTakesPage: boolean): Promise<ArrayBuffer> {
  const isOver = watchSession()
  for (let retry = 0; ; retry++) {
    try {
      const { data, headers } = await http.get<ArrayBuffer>(url, { responseType: 'arraybuffer', zvTakesPage })
      const isNone = isPicture && (!data.byteLength || String(headers['content-type']).startsWith('application/json'))
      if (isNone) throw { status: NOT_FOUND } // it would be shown for good
      return data
    } catch (error) {
      const status = ServerErrorService.getStatusCode(error)
      if (status === NOT_FOUND) throw { status, description: 'Error during download: File not found' }
      const reason = status === undefined ? String((error as Error).message) : reasons[status]
      const text = `Error during download: ${reason ?? `Unknown error code ${status}`}`
      zvRemoteLogger.error(`ZvFileCacheService: ${text.replace('download:', `download (retry: ${retry}):`)}`)
      if (retry === RETRIES) {
        zvRemoteLogger.error(`ZvFileCacheService: ${text}`)
        throw text
      }
      await new Promise((resolve) => setTimeout(resolve, RETRY_AFTER * (retry + 1)))
      // Without the user's token it would be refused, and the next one led back to the start page.
      if (isOver()) throw error
    }
  }
}
