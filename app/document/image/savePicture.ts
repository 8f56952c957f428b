import { http } from '@/shell/http/http'
import { dayjs } from '@/shell/languages/dates'
import type { Iso } from '@/shell/records'
import { reportFailure } from '@/ui/modal/reportFailure'
import { withSpinner } from '@/ui/modal/withSpinner'
import { saveInBrowser } from '@/ui/utilities/blobs'

/**
 * Lets the browser save a picture, by its date when it has no name. It is fetched here, since the address of a download stays
 * in the browser's list.
 */
export async function savePicture(url: string, filename?: string, date?: Iso) {
  try {
    const { data } = await withSpinner(() => http.get<Blob>(url, { responseType: 'blob' }))
    const name = date ? dayjs(date).format('YYYY-MM-DD HH.mm.ss') : 'image'
    saveInBrowser(data, filename ?? `${name}.${data.type.replace(/^image\/|[+;].*/g, '') || 'jpeg'}`)
  } catch (error) {
    reportFailure(error, 'savePicture: Error loading a picture', {
      tell: ['documents.notification.body.save_file_error', 'documents.notification.title.save_file_error'],
    })
  }
}
