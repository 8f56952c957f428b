import { http } from '@/shell/http/http'
import { ServerErrorService } from '@/shell/http/ServerErrorService'
import { toDataUrl } from '../utilities/blobs'

/** Loads a picture as a data URL; nothing when there is none. */
export async function downloadImage(url: string) {
  try {
    const { data } = await http.get<Blob>(url, { responseType: 'blob' })
    const isPicture = data.size > 0 && !data.type.startsWith('application/json')
    return isPicture ? await toDataUrl(data) : undefined
  } catch (error) {
    if (ServerErrorService.getStatusCode(error) === 404) return undefined
    throw error
  }
}
